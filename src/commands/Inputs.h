#pragma once

#include <algorithm>

#include "base/Result.h"
#include "commands/Call.h"

// The parameters of commands that come from a header of the call, from the window, or are the file that the page sends.

template<std::size_t size>
struct HeaderName {
    char name[size];

    consteval HeaderName(char const (&text)[size]) { std::ranges::copy(text, name); }
};

// Which opening of a workspace the page shows, as the opening answered it. workspace_changed unless the header is absent
// or holds one identifier.
struct WorkspaceEpoch {
    std::optional<std::string> text;

    static Result<WorkspaceEpoch> take_from(Call const&);
};

// The same for commands that need an open workspace.
struct RequiredWorkspaceEpoch {
    std::string text;

    static Result<RequiredWorkspaceEpoch> take_from(Call const&);
};

// The code with which the roster in a backup is opened; only its form is checked here.
struct TransferCodeHeader {
    std::string text;

    static Result<TransferCodeHeader> take_from(Call const&);
};

// The report that the calling page shows. report_writing_failed when no window shows it.
struct ShownReport {
    std::function<Result<Bytes>()> print;

    static Result<ShownReport> take_from(Call const&);
};

// The first value of the header, if it has 1 to 128 visible ASCII characters, blanks and tabs included.
Result<std::string> read_text_header(Call const&, std::string_view name, ErrorCode refusal);

template<HeaderName name, ErrorCode refusal>
struct TextHeader {
    std::string text;

    static Result<TextHeader> take_from(Call const& call)
    {
        return TextHeader { TRY(read_text_header(call, name.name, refusal)) };
    }
};

// A file that is neither empty nor larger than this many MiB.
template<std::size_t most_mebibytes, ErrorCode refusal>
struct FileBody {
    Bytes bytes;

    static Result<FileBody> take_from(Call& call)
    {
        if (!call.body || call.body->empty() || call.body->size() > most_mebibytes << 20)
            return fail(refusal);
        return FileBody { std::move(*call.body) };
    }
};

using BackupFile = FileBody<64, ErrorCode::backup_invalid>;

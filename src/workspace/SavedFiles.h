#pragma once

#include "json/Record.h"
#include "platform/Files.h"

// Files that the program writes for its user to take away: backups, reports, exchange files. Each kind has a folder of its
// own beside the workspace's database. A file is there whole or not at all, and none is ever replaced:
//
//     constexpr SavedFileFolder backup_files { "backups", ErrorCode::backup_writing_failed };
//
//     auto file = TRY(backup_files.create_file(workspace_folder, "trevalon-backup-", ".trevalon-backup"));
//     TRY(file.append(content));
//     return file.publish();

struct SavedFileLocation {
    std::string filename;
    std::string directory;

    bool operator==(SavedFileLocation const&) const = default;
    static json::Table const fields;
};

// A file on its way. It vanishes with this object, and with the program, unless it is published.
class NewSavedFile {
public:
    Result<> append(ByteView);
    Result<> flush();

    Result<SavedFileLocation> publish();

private:
    friend struct SavedFileFolder;

    NewSavedFile(PendingFile file, std::string name, ErrorCode failure)
        : m_file(std::move(file))
        , m_name(std::move(name))
        , m_failure(failure)
    {
    }

    PendingFile m_file;
    std::string m_name;
    ErrorCode m_failure;
};

struct SavedFileFolder {
    std::string_view name;
    // Whatever goes wrong with the folder or a file in it.
    ErrorCode failure;

    // The file's name is the prefix, an identifier of its own, and the extension.
    Result<NewSavedFile> create_file(std::filesystem::path const& workspace_folder, std::string_view prefix, std::string_view extension) const;

    // In the file manager.
    Result<> show(std::filesystem::path const& workspace_folder) const;

private:
    Result<std::filesystem::path> ensure_in(std::filesystem::path const& workspace_folder) const;
};

// The file saved last, of all with this extension that lie in the program's data folder. Opens none.
std::optional<std::filesystem::path> find_latest_saved_file(std::filesystem::path const& data_folder, std::string_view extension);

// Printed and exported documents, start orders for the web service included.
constexpr SavedFileFolder report_files { "reports", ErrorCode::report_writing_failed };

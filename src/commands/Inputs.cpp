/*
 * Turns headers and the window's report function into checked command parameters, or into the
 * refusal that fits each. The header readers share one search that ignores the case of names; the
 * stricter types build on the looser ones and add their own condition.
 */
#include "commands/Inputs.h"

#include <vector>

#include "base/Uuid.h"

namespace {

// Gives the values in the order of the headers, as views without copies; what is kept beyond the
// call must be copied, as the callers do.
std::vector<std::string_view> header_values(Call const& call, std::string_view name)
{
    // The parameters are unsigned char because std::tolower is undefined for negative values other
    // than EOF.
    auto same_letter = [](unsigned char one, unsigned char other) { return std::tolower(one) == std::tolower(other); };
    std::vector<std::string_view> values;
    for (auto const& [header, value] : call.headers) {
        if (std::ranges::equal(header, name, same_letter))
            values.push_back(value);
    }
    return values;
}

bool is_visible_text(std::string_view text)
{
    // Space to tilde is 32 to 126 in ASCII, so a line break or any byte of a multi-byte UTF-8
    // letter is refused.
    return std::ranges::all_of(text, [](char character) { return character == '\t' || (character >= ' ' && character <= '~'); });
}

}

Result<WorkspaceEpoch> WorkspaceEpoch::take_from(Call const& call)
{
    auto values = header_values(call, "x-trevalon-workspace-epoch");
    if (values.empty())
        return WorkspaceEpoch {};
    // Two headers are refused even when their values are equal; an empty value is present and so
    // must parse as well.
    if (values.size() > 1 || !Uuid::parse_hyphenated(values.front()))
        return fail(ErrorCode::workspace_changed);
    return WorkspaceEpoch { std::string(values.front()) };
}

Result<RequiredWorkspaceEpoch> RequiredWorkspaceEpoch::take_from(Call const& call)
{
    auto epoch = TRY(WorkspaceEpoch::take_from(call));
    // An absent header, which WorkspaceEpoch lets pass, is refused here.
    if (!epoch.text)
        return fail(ErrorCode::workspace_changed);
    return RequiredWorkspaceEpoch { std::move(*epoch.text) };
}

Result<TransferCodeHeader> TransferCodeHeader::take_from(Call const& call)
{
    auto code = TRY(read_text_header(call, "x-trevalon-transfer-code", ErrorCode::invalid_transfer_code));
    // The reader has let 1 to 128 characters pass; of these only a length of exactly 43 remains.
    if (code.size() != 43)
        return fail(ErrorCode::invalid_transfer_code);
    return TransferCodeHeader { std::move(code) };
}

Result<ShownReport> ShownReport::take_from(Call const& call)
{
    if (!call.print_report)
        return fail(ErrorCode::report_writing_failed);
    return ShownReport { call.print_report };
}

Result<std::string> read_text_header(Call const& call, std::string_view name, ErrorCode refusal)
{
    auto values = header_values(call, name);
    if (values.empty() || values.front().empty() || values.front().size() > 128 || !is_visible_text(values.front()))
        return fail(refusal);
    return std::string(values.front());
}

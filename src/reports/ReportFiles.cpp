/*
 * Creates report files, checks finished workbooks and printed documents before they are accepted,
 * and publishes a file only while its preview token still fits the data. The checks look at size,
 * beginning and end, not at the content between.
 */
#include "reports/ReportFiles.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/Base64Url.h"
#include "reports/ReportPreparation.h"

static constexpr std::size_t greatest_workbook = 16 << 20;
// Base64 takes 4 characters for every 3 bytes begun: 16777216 bytes need 22369624 characters.
static constexpr std::size_t greatest_workbook_text = (greatest_workbook + 2) / 3 * 4;
static constexpr std::size_t greatest_printed_document = 64 << 20;

Result<NewSavedFile> create_report_file(std::filesystem::path const& workspace_folder, DesktopReportKind kind, std::string_view extension)
{
    std::string name(name_of(kind));
    std::ranges::replace(name, '_', '-');
    return report_files.create_file(workspace_folder, fmt::format("trevalon-{}-", name), extension);
}

// An archive begins with a file and ends with its directory, whose last record has 22 bytes and a comment. The length of
// the comment stands in the last two of them.
static bool is_whole_archive(std::string_view file)
{
    constexpr std::size_t record_size = 22;
    if (!file.starts_with("PK\3\4"))
        return false;
    // Tries each comment length from none upwards. In a file of 1000 bytes with a comment of 8,
    // the record starts at 970 and its bytes 20 and 21 hold the 8.
    for (std::size_t comment = 0; comment <= UINT16_MAX && comment + record_size <= file.size(); ++comment) {
        auto const record = file.substr(file.size() - comment - record_size);
        auto const length = static_cast<std::uint8_t>(record[20]) | static_cast<std::uint8_t>(record[21]) << 8;
        if (record.starts_with("PK\5\6") && static_cast<std::size_t>(length) == comment)
            return true;
    }
    return false;
}

Result<Bytes> decode_workbook(std::string_view base64)
{
    // Measured before decoding, so that an oversized text costs no memory. The result is measured
    // again, as the longest text allowed can hold 2 bytes more than the limit.
    auto workbook = base64.size() <= greatest_workbook_text ? decode_base64(base64) : std::nullopt;
    if (!workbook || workbook->size() > greatest_workbook || !is_whole_archive(text_of(*workbook)))
        return fail(ErrorCode::report_writing_failed);
    return std::move(*workbook);
}

Result<> check_printed_document(ByteView document)
{
    auto text = text_of(document);
    bool const is_begun = text.size() <= greatest_printed_document && text.starts_with("%PDF-");
    text = text.substr(text.size() - std::min<std::size_t>(text.size(), 1024));
    // If nothing but white space is left, the search finds nothing, adding 1 gives 0, and the
    // empty text fails below.
    text = text.substr(0, text.find_last_not_of("\t\n\f\r ") + 1);
    if (!is_begun || !text.ends_with("%%EOF"))
        return fail(ErrorCode::report_writing_failed);
    return {};
}

Result<SavedFileLocation> write_report_if_current(OpenCompetition& competition, DesktopReportSelection const& selection, std::string_view token, NewSavedFile file)
{
    // Held until the function returns, so the token is checked and the file published within one
    // transaction.
    auto const transaction = TRY(Transaction::begin(competition.database));
    TRY(check_desktop_report_token(competition, selection, token));
    return file.publish();
}

/*
 * Feeds small handmade files to the checks for workbooks and printed documents and tries both
 * sides of each size limit. Neither kind needs real content: the checks are met by the right marks
 * at the start and the end.
 */
#include <gtest/gtest.h>

#include "reports/ReportFiles.h"
#include "support/Base64.h"

using namespace std::string_literals;

// An empty archive with so many bytes between its first mark and its last record, and a comment behind that.
static std::string archive(std::size_t content, std::string const& comment = "", std::size_t comment_length = 0)
{
    // Zero stands for the true length of the comment; another value lets the record declare a
    // length that does not fit.
    auto const length = comment_length ? comment_length : comment.size();
    // The marks, the zeros and the two length bytes, low byte first, come to 4 + 4 + 16 + 2 = 26
    // bytes.
    return "PK\3\4" + std::string(content, '\0') + "PK\5\6" + std::string(16, '\0') + static_cast<char>(length & 0xff) + static_cast<char>(length >> 8) + comment;
}

TEST(ReportFiles, TakeWholeWorkbooksOnly)
{
    auto accepts = [](std::string const& workbook) { return decode_workbook(encode_base64(bytes_of(workbook))).has_value(); };
    constexpr std::size_t most = 16 << 20;
    EXPECT_TRUE(accepts(archive(0)));
    // With those 26 bytes this is exactly 16 MiB, and the next line is one byte more.
    EXPECT_TRUE(accepts(archive(most - 26)));
    EXPECT_FALSE(accepts(archive(most - 25)));
    EXPECT_TRUE(accepts(archive(5, std::string(0xffff, 'x'))));
    EXPECT_FALSE(accepts(archive(5, "x", 2)));
    EXPECT_FALSE(accepts(archive(5) + "x"));
    EXPECT_FALSE(accepts(archive(5).substr(1)));
    EXPECT_FALSE(accepts("PK\3\4"));
    EXPECT_FALSE(accepts(""));

    // The archive has 28 bytes, one more than a multiple of 3, hence the two padding signs that
    // must not be left out.
    auto const text = encode_base64(bytes_of(archive(2)));
    ASSERT_TRUE(text.ends_with("=="));
    EXPECT_TRUE(decode_workbook(text));
    EXPECT_FALSE(decode_workbook(text.substr(0, text.size() - 2)));
    EXPECT_FALSE(decode_workbook(text.substr(0, 4) + "\n" + text.substr(4)));
}

TEST(ReportFiles, TakeWholePrintsOnly)
{
    auto accepts = [](std::string const& document) { return check_printed_document(bytes_of(document)).has_value(); };
    EXPECT_TRUE(accepts("%PDF-1.4 … %%EOF"));
    EXPECT_TRUE(accepts("%PDF-1.4 … %%EOF\r\n \t\f"));
    // The suffix s keeps the final zero byte, which a plain literal would lose in the conversion.
    for (auto const& document : { ""s, "%PDF-"s, "%PDF-1.4 … %%EO"s, "PDF-1.4 … %%EOF"s, "%PDF-1.4 %%EOF" + std::string(1024, ' '), "%PDF-1.4 %%EOF\0"s })
        EXPECT_FALSE(accepts(document)) << document;
    // The two marks take 10 bytes, which makes exactly 64 MiB.
    EXPECT_TRUE(accepts("%PDF-" + std::string((64 << 20) - 10, ' ') + "%%EOF"));
    EXPECT_FALSE(accepts("%PDF-" + std::string((64 << 20) - 9, ' ') + "%%EOF"));
}

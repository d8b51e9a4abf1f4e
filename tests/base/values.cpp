/*
 * Tests small value types: the strict and lenient ways to read a Uuid, both alphabets of Base64,
 * and results that carry either a value or an error. For the last, two small functions pass
 * failures on through TRY.
 */
#include <gtest/gtest.h>

#include "base/Result.h"
#include "base/Uuid.h"
#include "support/Base64.h"

TEST(Uuid, ReadsHexadecimalDigitsWithHyphensAnywhere)
{
    Uuid const expected { 0x0123456789abcdef, 0x0123456789abcdef };
    for (auto text : { "0123456789ABCDEF0123456789abcdef", "01234567-89ab-cdef-0123-456789abcdef", "0-1-23456789abcdef0123456789abcdef-" })
        EXPECT_EQ(Uuid::parse(text), expected) << text;
    // Hyphens are skipped, but there must be exactly 32 digits: these have none, 31, 33, and 31
    // between braces.
    for (auto text : { "", "0123456789abcdef0123456789abcde", "0123456789abcdef0123456789abcdef0", "{123456789abcdef0123456789abcdef}" })
        EXPECT_EQ(Uuid::parse(text), std::nullopt) << text;
    EXPECT_EQ(expected.to_string(), "01234567-89ab-cdef-0123-456789abcdef");
    EXPECT_EQ((Uuid { 0, 1 }.to_string()), "00000000-0000-0000-0000-000000000001");
    EXPECT_FALSE(Uuid::parse_hyphenated("0123456789abcdef0123456789abcdef"));
    EXPECT_TRUE(Uuid::parse_canonical("01234567-89ab-cdef-0123-456789abcdef"));
    EXPECT_FALSE(Uuid::parse_canonical("01234567-89AB-cdef-0123-456789abcdef"));
}

TEST(Base64, RoundTripsAndRefusesForeignForms)
{
    for (std::string text : { "", "f", "fo", "foo", "foob", "\xff\xfe\xfb" }) {
        auto bytes = bytes_of(text);
        EXPECT_EQ(decode_base64url(encode_base64url(bytes)), Bytes(bytes.begin(), bytes.end()));
        EXPECT_EQ(decode_base64(encode_base64(bytes)), Bytes(bytes.begin(), bytes.end()));
    }
    // The three bytes split into the 6-bit values 63, 63, 59 and 59. The value 63 is "_" here and
    // "/" in the ordinary alphabet.
    EXPECT_EQ(encode_base64url(bytes_of("\xff\xfe\xfb")), "__77");
    EXPECT_EQ(encode_base64(bytes_of("f")), "Zg==");
    // "Zh" is refused because one byte uses only two bits of the second character; h is 100001, so
    // its unused low bits are not zero, while g is 100000.
    for (auto text : { "Zg==", "Z", "Zh", "Zg g", "+/+/" })
        EXPECT_FALSE(decode_base64url(text)) << text;
}

namespace {

Result<int> half(int number)
{
    if (number % 2 != 0)
        return fail(ErrorCode::draw_stale);
    return number / 2;
}

Result<> check_quarter(int number)
{
    // 4 becomes 2 and then 1, which succeeds. 2 becomes 1, and the outer half fails on it, so its
    // error is returned from here. 8 ends at 2 and gets the other error.
    auto result = TRY(half(TRY(half(number))));
    return result == 1 ? Result<> {} : fail(WorkspaceError { ErrorCode::draw_lan_conflict, "Другой текст." });
}

}

TEST(Result, TryHandsTheFirstFailureOn)
{
    EXPECT_TRUE(check_quarter(4));
    EXPECT_EQ(check_quarter(2).error(), WorkspaceError(ErrorCode::draw_stale));
    EXPECT_EQ(check_quarter(8).error().message, "Другой текст.");
    EXPECT_EQ(WorkspaceError(ErrorCode::backup_writing_failed).message, "Не удалось сохранить или открыть папку резервных копий.");
}

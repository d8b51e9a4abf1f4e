/*
 * Checks how decimal text becomes a count of thousandths and is written back, and how an error
 * names a rider.
 */
#include <gtest/gtest.h>

#include <limits>

#include "core/Decimal.h"
#include "core/RuleError.h"

TEST(Decimal, ReadsWhatAnOperatorTypes)
{
    struct Case {
        std::string_view text;
        std::optional<std::int64_t> thousandths;
    };
    for (auto const& [text, thousandths] : {
             // Comma and point both divide, so "68,472" is 68472 thousandths, and missing digits
             // count as zeros: "5." gives 5000.
             Case { "68,472", 68472 }, { " 68.472\u00a0", 68472 }, { "+1", 1000 }, { "5.", 5000 }, { ".5", 500 }, { "-0,5", -500 }, { "1.05", 1050 },
             { "9223372036854775.807", std::numeric_limits<std::int64_t>::max() },
             { "9223372036854775.808", {} }, { "-9223372036854775.808", {} },
             { "", {} }, { ".", {} }, { "-", {} }, { "1.2345", {} }, { "1.2.3", {} }, { "1e3", {} }, { "1 000", {} }, { "--1", {} }, { "٣", {} } }) {
        auto decimal = Decimal::parse(text);
        EXPECT_EQ(decimal ? std::optional(decimal->thousandths) : std::nullopt, thousandths) << text;
    }
}

TEST(Decimal, IsWrittenWithThreeDigits)
{
    EXPECT_EQ(Decimal { 5 }.to_string(), "0.005");
    EXPECT_EQ(Decimal { -500 }.to_string(), "-0.500");
    // The smallest value has no positive counterpart in 64 bits, yet it must be written, although
    // parsing refuses the same text.
    EXPECT_EQ(Decimal { std::numeric_limits<std::int64_t>::min() }.to_string(), "-9223372036854775.808");
}

TEST(RuleError, NamesARiderByNumberInTheMessageAndByIdentifierInTheDetails)
{
    // The first half of the identifier is the high one, so { 1, 0 } is 2 to the power of 64 in
    // decimal.
    auto error = RuleError::interval_impossible(RuleError::Subject::Rider, Uuid { 1, 0 }, 3, 2, 6);
    EXPECT_EQ(error.message, "жеребьёвка невозможна: у всадника 18446744073709551616 стартов 3 при интервале 2 и всего 6 стартов в тесте");
    EXPECT_EQ(error.details.front(), (RuleError::Detail { "athlete", "00000000-0000-0001-0000-000000000000" }));
}

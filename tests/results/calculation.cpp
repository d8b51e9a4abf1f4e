/*
 * Reads a stored dressage answer and a stored jumping answer, writes them back and expects the
 * same text. It then replaces one part at a time and checks which value or which kind of error the
 * reading gives.
 */
#include <gtest/gtest.h>

#include "results/Calculation.h"

namespace {

using Kind = json::Error::Kind;

// The pieces join into one text without spaces or line breaks, as the writer must produce it. Key
// order, null members and trailing zeros all count in the comparison.
constexpr std::string_view dressage_answer = R"({"core_version":"0.1.17","final_percentage":null,"judges":[{"judge":"01234567-89ab-cdef-0123-456789abcdef",)"
                                             R"("percentage":null,"percentage_before_penalties":null,"position":"B","raw_points":"31.000"}],"max_mean_score":"10.000",)"
                                             R"("mean_score_before_penalties":null,"median_percentage":null,"profile_id":"rider_kids_walk","profile_version":1,)"
                                             R"("reason":{"count":3,"reason":"scheme_errors"},"status":"eliminated","total_penalty":null})";

// Holds one elimination with a phase and one with null, so that both forms pass through reading
// and writing.
constexpr std::string_view jumping_answer = R"({"core_version":"0.1.17","eliminations":[{"phase":1,"reason":"fall"},{"phase":null,"reason":"manual"}],)"
                                            R"("phases":[{"elapsed":null,"obstacle_faults":"4.000","time_allowed":"60.000","time_faults":null,"time_limit":"120.000","total_faults":null}],)"
                                            R"("ranking_time":null,"route":"against_clock","schema_version":1,"status":"eliminated","table":"national_2026_b2","timing":"hand","total_faults":null})";

// The answer with one part replaced, as a report reads it from a stored result.
template<typename Response>
json::Result<Response> read_with(std::string_view answer, std::string_view part, std::string_view replacement)
{
    // Replaces the first occurrence only. The part must occur in the answer, or replace throws;
    // and the result must still be valid JSON, so that the error under test comes from read and
    // not from parse.
    std::string text(answer);
    return json::read<Response>(json::parse(text.replace(text.find(part), part.size(), replacement)).value());
}

}

TEST(Calculation, IsKeptWithItsKeysInOrder)
{
    EXPECT_EQ(json::write(json::to_value(json::read<dressage::ComputeResponse>(dressage_answer).value())), dressage_answer);
    EXPECT_EQ(json::write(json::to_value(json::read<jumping::Response>(jumping_answer).value())), jumping_answer);
}

TEST(Calculation, IsReadToTheLetter)
{
    auto dressage = [](auto part, auto replacement) { return read_with<dressage::ComputeResponse>(dressage_answer, part, replacement); };
    // Decimals count thousandths, so "10" and "10.000" are both 10'000.
    EXPECT_EQ(dressage(R"("10.000")", R"("10")")->max_mean_score, Decimal { 10'000 });
    // Hyphens and upper case make no difference: the 32 digits fill two halves of 16.
    EXPECT_EQ(dressage("01234567-89ab-cdef-0123-456789abcdef", "0123456789ABCDEF0123456789abcdef")->judges[0].judge, (Uuid { 0x0123456789abcdef, 0x0123456789abcdef }));
    // This variant has no content, so the count beside it is ignored in an object. In an array, as
    // in the table below, a second element is an error of length.
    EXPECT_EQ(dressage(R"({"count":3,"reason":"scheme_errors"})", R"({"count":3,"reason":"other"})")->reason, dressage::Elimination(dressage::Other {}));
    EXPECT_EQ(dressage(R"({"count":3,"reason":"scheme_errors"})", R"(["scheme_errors",4])")->reason, dressage::Elimination(dressage::SchemeErrors { 4 }));
    EXPECT_EQ(dressage(R"({"count":3,"reason":"scheme_errors"})", "null")->reason, std::nullopt);

    // A key whose value may be null must still be present. A decimal must be a string: 10.0 as a
    // number is of the wrong type. The closing quote in the shortened id keeps the JSON valid
    // while one digit is lost.
    for (auto const& [part, replacement, kind] : std::initializer_list<std::tuple<std::string_view, std::string_view, Kind>> {
             { R"(,"total_penalty":null)", "", Kind::MissingKey },
             { R"("total_penalty":null)", R"("total_penalty":null,"x":1)", Kind::UnknownKey },
             { R"("10.000")", "null", Kind::WrongType },
             { R"("10.000")", "10.0", Kind::WrongType },
             { R"("B")", R"("b")", Kind::UnknownVariant },
             { "abcdef\"", "abcde\"", Kind::InvalidText },
             { R"("count":3,)", "", Kind::MissingKey },
             { R"({"count":3,"reason":"scheme_errors"})", R"(["other",4])", Kind::ArrayLength },
         })
        EXPECT_EQ(dressage(part, replacement).error().kind, kind) << part << replacement;

    // A negative phase is a number but lies outside the range, so it is told apart from a wrong
    // type.
    for (auto const& [part, replacement, kind] : std::initializer_list<std::tuple<std::string_view, std::string_view, Kind>> {
             { R"("ranking_time":null,)", "", Kind::MissingKey },
             { R"("elapsed":null,)", "", Kind::MissingKey },
             { R"("elapsed":null,)", R"("elapsed":null,"x":1,)", Kind::UnknownKey },
             { "national_2026_b2", "national_2027", Kind::UnknownVariant },
             { R"("phase":1)", R"("phase":-1)", Kind::OutOfRange },
             { R"("phase":1,)", "", Kind::MissingKey },
         })
        EXPECT_EQ(read_with<jumping::Response>(jumping_answer, part, replacement).error().kind, kind) << part << replacement;
}

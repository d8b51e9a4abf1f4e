/*
 * Checks how dressage sheets become percentages: the built-in profiles, the judges' panel, single
 * sheets, the official record and the totals of a performance. marks_worth and request_for turn a
 * few point totals into a full valid request, and the tests then damage or complete it.
 * compute_totals takes the whole path from sheets to result, while compute_judge_percentages is
 * given bare totals, so rounding and penalties can be tested without marks. Where several rules
 * are broken at once, the tests also fix which one is reported.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <ranges>

#include "core/dressage/Percentages.h"
#include "core/dressage/Totals.h"

using namespace dressage;
using enum JudgePosition;

static Decimal decimal(std::string_view text)
{
    return Decimal::parse(text).value();
}

// A complete sheet with the given total: the highest marks first, then what is left, then zeros.
static std::vector<SheetMark> marks_worth(ScoreProfile const& profile, Decimal points)
{
    std::vector<SheetMark> marks;
    for (auto const& element : profile.elements) {
        // The greatest mark that the remaining points pay for, in thousandths. With 13 points left
        // and a coefficient of 2 it is 13000 * 1000 / 2000 = 6500, a mark of 6.5, which uses up
        // all 13.
        Decimal mark { std::min(element.max_mark.thousandths, points.thousandths * 1000 / element.coefficient.thousandths) };
        points.thousandths -= element.points_for(mark).thousandths;
        marks.push_back({ std::string(element.id), mark });
    }
    // Points left over mean that the total is above the maximum of the profile or cannot be made
    // up of marks this way.
    EXPECT_EQ(points, Decimal {});
    return marks;
}

struct Judged {
    JudgePosition position;
    std::string_view points;
};

static ComputeRequest request_for(std::string_view profile_id, std::vector<Judged> const& judges)
{
    ComputeRequest request { .profile = *find_score_profile(profile_id, 1), .official_record = { .paper_confirmed = true } };
    std::uint64_t next_judge = 9;
    for (auto const& [position, points] : judges) {
        // Identifiers count down from 9, so the judges arrive in descending order and a result
        // that merely kept the order of input would be noticed.
        Uuid judge { 0, next_judge-- };
        request.assignments.push_back({ judge, position });
        // The assignment and the sheet of a judge share an index. Tests that edit assignments[0]
        // and sheets[0] rely on it.
        request.sheets.push_back({ judge, position, marks_worth(request.profile, decimal(points)) });
    }
    return request;
}

static std::string code_and_path(RuleError const& error)
{
    // Needs an error whose first detail is a string; both at and std::get throw otherwise.
    return error.code + " " + std::get<std::string>(error.details.at(0).second);
}

TEST(DressageProfiles, ReachTheirMaximumWithFullMarks)
{
    auto schema = get_score_schema(1).value();
    EXPECT_EQ(schema.profiles.size(), 7);
    for (auto const& profile : schema.profiles) {
        // The total is the profile's own max_score, so marks_worth also fails if the elements
        // together cannot reach it.
        auto check = check_sheet_request(profile, marks_worth(profile, profile.max_score));
        ASSERT_TRUE(check) << check.error().message;
        EXPECT_EQ(check->raw_points, check->max_score);
        EXPECT_EQ(check->fill_state, FillState::AllMarked);
    }
    EXPECT_EQ(get_score_schema(2).error(), RuleError::unsupported_version("unsupported_score_schema", "Версия формата схемы не поддерживается"));
}

TEST(DressagePanel, IsHcbOrEcm)
{
    struct Case {
        std::vector<JudgeAssignment> assignments;
        std::optional<Panel> panel;
    };
    // a and c differ only in the high half, as do b and d. Comparing low halves alone would take
    // two judges for one.
    Uuid a { 0, 1 }, b { 0, 2 }, c { 1, 1 }, d { 1, 2 };
    // The order of the judges does not matter. Refused are a mix of both panels, one judge on two
    // seats, a fourth judge and a missing one.
    for (auto const& [assignments, panel] : {
             Case { { { a, B }, { b, C }, { c, H } }, Panel::HCB },
             Case { { { a, M }, { b, E }, { c, C } }, Panel::ECM },
             Case { { { a, C }, { b, E }, { c, H } }, {} },
             Case { { { a, H }, { b, C }, { a, B } }, {} },
             Case { { { a, H }, { b, C }, { c, B }, { d, B } }, {} },
             Case { { { a, H }, { b, C } }, {} },
         }) {
        auto response = check_panel_request(*find_score_profile("pony_1_1_2016", 1), assignments);
        EXPECT_EQ(response ? std::optional(response->panel) : std::nullopt, panel);
    }
}

TEST(DressageSheet, MayHaveGapsButNoForbiddenMark)
{
    auto const& profile = *find_score_profile("pony_1_1_2016", 1);
    // A mark of zero is still a mark. They have to be emptied before the sheet counts as unmarked.
    auto marks = marks_worth(profile, {});
    for (auto& mark : marks)
        mark.mark = {};
    auto check = check_sheet_request(profile, marks).value();
    EXPECT_EQ(check.fill_state, FillState::NothingMarked);
    EXPECT_EQ(check.unmarked_elements.size(), 13);

    marks[5].mark = decimal("6.5"); // Counts twice.
    check = check_sheet_request(profile, marks).value();
    EXPECT_EQ(check.fill_state, FillState::PartlyMarked);
    EXPECT_EQ(check.raw_points, decimal("13"));
    EXPECT_FALSE(check.complete);

    // -0.5 and 10.5 are whole steps and fail only by range; 7.25 is within the range and fails
    // only by its step.
    for (auto const& [mark, code] : std::initializer_list<std::pair<std::string_view, std::string_view>> {
             { "-0.5", "mark_out_of_range" }, { "10.5", "mark_out_of_range" }, { "7.25", "invalid_mark_step" } }) {
        marks[5].mark = decimal(mark);
        EXPECT_EQ(check_sheet_request(profile, marks).error().code, code) << mark;
    }
}

// Each fault is added to a request that already has all the faults below it, and must be the one that is reported.
TEST(DressageTotals, ReportTheFirstViolation)
{
    auto request = request_for("pony_1_1_2016", { { H, "100" }, { C, "110" }, { B, "120" } });
    // Listed in the order in which compute_totals must check, and applied from the bottom up. A
    // new check belongs at its place in that order. The lambdas change the one shared request, so
    // faults pile up; those in the marks of the first sheet use different elements, so that none
    // hides another. The copy that makes the duplicate sheet is taken before those marks are
    // damaged.
    std::vector<std::pair<std::string_view, std::function<void()>>> faults {
        { "unsupported_score_schema schemaVersion", [&] { request.profile.schema_version = 2; } },
        { "unsupported_score_profile pony", [&] { request.profile.profile_id = "pony"; } },
        { "score_schema_mismatch pony_1_1_2016", [&] { request.profile.elements = request.profile.elements.first(12); } },
        { "invalid_score_panel panel", [&] { request.assignments[0].position = E; } },
        { "incomplete_official_record official_record", [&] { request.official_record.paper_confirmed = false; } },
        { "invalid_official_record reason", [&] { request.official_record.reason = Retired {}; } },
        { "score_judge_mismatch B", [&] { request.sheets[0].position = B; } },
        { "duplicate_score_element exercise_01", [&] { request.sheets[0].marks[1] = { "exercise_01", {} }; } },
        { "unknown_score_element exercise_11", [&] { request.sheets[0].marks[2].element_id = "exercise_11"; } },
        { "mark_out_of_range exercise_04", [&] { request.sheets[0].marks[3].mark = decimal("10.5"); } },
        { "invalid_mark_step exercise_05", [&] { request.sheets[0].marks[4].mark = decimal("0.1"); } },
        { "missing_score_element collective_03", [&] { request.sheets[0].marks.pop_back(); } },
        { "incomplete_score_sheet H", [&] { request.sheets[0].marks[7].mark = {}; } },
        { "duplicate_score_sheet H", [&] { request.sheets[1] = request.sheets[0]; } },
        { "incomplete_judge_panel sheets", [&] { request.sheets.pop_back(); } },
    };
    // Shows that the request is valid at first, so each error comes from the faults added.
    EXPECT_TRUE(compute_totals(request));
    for (auto const& [expected, add_fault] : std::views::reverse(faults)) {
        add_fault();
        auto response = compute_totals(request);
        ASSERT_FALSE(response) << expected;
        EXPECT_EQ(code_and_path(response.error()), expected);
    }
}

TEST(DressageTotals, RankAFinishedPerformance)
{
    auto request = request_for("pony_2_2_2016", { { M, "149" }, { E, "152" }, { C, "150.5" } });
    request.official_record.scheme_errors = 1;
    // The mean is (149 + 152 + 150.5) / 3 = 150.5, and 150.5 / 230 is 65.435 %. One scheme error
    // takes off 0.5, for each judge and in the final result alike. The judges come out in the
    // reverse of the order of the request.
    EXPECT_EQ(compute_totals(request).value(),
        (ComputeResponse {
            .profile_id = "pony_2_2_2016",
            .profile_version = 1,
            .mean_score_before_penalties = decimal("150.5"),
            .max_mean_score = decimal("230"),
            .final_percentage = decimal("64.935"),
            .median_percentage = decimal("64.935"),
            .total_penalty = decimal("0.5"),
            .judges = {
                { { 0, 7 }, C, decimal("150.5"), decimal("65.435"), decimal("64.935") },
                { { 0, 8 }, E, decimal("152"), decimal("66.087"), decimal("65.587") },
                { { 0, 9 }, M, decimal("149"), decimal("64.783"), decimal("64.283") },
            },
        }));

    // This sheet gives its mean score per line.
    auto walk = compute_totals(request_for("rider_kids_walk", { { H, "30" }, { C, "31.1" }, { B, "32" } })).value();
    EXPECT_EQ(walk.max_mean_score, decimal("10"));
    // The sheets average 93.1 / 3 = 31.033 points, and a quarter of that is 7.758.
    EXPECT_EQ(walk.mean_score_before_penalties, decimal("7.758"));
}

TEST(DressageTotals, ListOnlyCompleteSheetsOfAnUnrankedPerformance)
{
    struct Case {
        OfficialRecord record;
        Status status;
        Elimination reason;
    };
    // Three scheme errors eliminate even where the record says Score. A reason that was recorded
    // stays: with four errors it is still Other.
    for (auto const& [record, status, reason] : {
             Case { { true, Disposition::Score, {}, 3 }, Status::Eliminated, SchemeErrors { 3 } },
             Case { { true, Disposition::Eliminated, Other {}, 4 }, Status::Eliminated, Other {} },
             Case { { true, Disposition::Withdrawn, VeterinaryRejection {} }, Status::Withdrawn, VeterinaryRejection {} },
         }) {
        auto request = request_for("pony_1_1_2016", { { H, "100" }, { C, "110" }, { B, "120" } });
        request.official_record = record;
        // C now has a gap in its sheet and B has no sheet. That would stop a ranked performance,
        // but here only H is listed, with its points and no percentages.
        request.sheets[1].marks[0].mark = {};
        request.sheets.pop_back();
        EXPECT_EQ(compute_totals(request).value(),
            (ComputeResponse {
                .profile_id = "pony_1_1_2016",
                .profile_version = 1,
                .status = status,
                .reason = reason,
                .max_mean_score = decimal("170"),
                .judges = { { { 0, 9 }, H, decimal("100") } },
            }));

        // Being unranked excuses missing marks, not wrong ones: an unknown element is refused even
        // in a sheet that would not be listed.
        request.sheets[1].marks[0].element_id = "exercise_11";
        EXPECT_EQ(compute_totals(request).error().code, "unknown_score_element");
    }
    // A withdrawal needs a reason. Scheme errors are refused as a typed reason when the error
    // count of the record is left at its default.
    for (auto const& record : { OfficialRecord { true, Disposition::Withdrawn }, OfficialRecord { true, Disposition::Eliminated, SchemeErrors { 3 } } })
        EXPECT_EQ(code_and_path(check_official_record_request(record).error()), "invalid_official_record reason");
}

TEST(DressagePercentages, AreRoundedOnceAndNeverNegative)
{
    struct Case {
        std::vector<std::string_view> points;
        std::uint32_t scheme_errors;
        std::uint32_t technical_errors;
        std::string_view first, final, median;
    };
    constexpr std::array positions { H, C, B, M };
    // Out of 40 points, 0.001 is 0.0025 %, which is rounded up to 0.003. Two scheme errors and one
    // technical one cost 2 in all, a second technical one another 0.5. Penalties stop at 0 for
    // each judge before the mean is taken: (0 + 0 + 97.5) / 3 = 32.5, where negative values would
    // give 31.5. With four judges the median is the mean of the middle two: (25 + 50) / 2 = 37.5.
    // The largest error counts must not wrap round into a small penalty.
    for (auto const& [points, scheme_errors, technical_errors, first, final, median] : {
             Case { { "0.001" }, 0, 0, "0.003", "0.003", "0.003" }, // 0.0025
             Case { { "40", "40", "40" }, 2, 1, "98", "98", "98" },
             Case { { "0.4", "0.4", "40" }, 2, 2, "0", "32.5", "0" }, // 1 % less 2.5 counts as 0.
             Case { { "0.001", "0.001", "0" }, 0, 0, "0.003", "0.002", "0.003" }, // 0.001666… is the mean.
             Case { { "10", "20", "0", "40" }, 0, 0, "50", "43.75", "37.5" },
             Case { { "40" }, std::numeric_limits<std::uint32_t>::max(), std::numeric_limits<std::uint32_t>::max(), "0", "0", "0" },
         }) {
        PercentageInput input { .max_score = decimal("40"), .scheme_errors = scheme_errors, .technical_errors = technical_errors };
        for (std::size_t i = 0; i < points.size(); ++i)
            input.totals.push_back({ { 0, i }, decimal(points[i]), positions[i] });
        auto result = compute_judge_percentages(input).value();
        // The first judge of the result is the one at C where there is one, not the first that was
        // passed in: 20 of 40 points give the 50 in the fifth case.
        EXPECT_EQ(result.judges.front().percentage, decimal(first));
        EXPECT_EQ(result.final_percentage, decimal(final));
        EXPECT_EQ(result.median_percentage, decimal(median));
    }
}

TEST(DressagePercentages, RefuseTotalsThatCannotBe)
{
    // The last three calls break more than one rule or come close to it, which fixes the order: a
    // repeated position, then too many points, then the maximum itself. With a maximum of 0 both
    // low and high are above it, and C is named although H was passed first. Only a total of 0
    // gets as far as the complaint about the maximum.
    PanelTotal low { { 0, 1 }, decimal("1"), H }, high { { 0, 2 }, decimal("41"), C }, none { { 0, 3 }, {}, B };
    EXPECT_EQ(compute_judge_percentages({ {}, decimal("40") }).error(), RuleError::no_judge_sheets());
    EXPECT_EQ(compute_judge_percentages({ { high, low, low }, decimal("40") }).error(), RuleError::duplicate_judge_position(H));
    EXPECT_EQ(compute_judge_percentages({ { low, high }, {} }).error(), RuleError::score_exceeds_maximum(decimal("41"), {}, C));
    EXPECT_EQ(compute_judge_percentages({ { none }, {} }).error(), RuleError::invalid_max_score({}));
}

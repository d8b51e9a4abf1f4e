#include <gtest/gtest.h>

#include "results/Results.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"

// Paper protocols, and what the rules make of them, worked out by hand.

namespace {

using enum JudgingPanel;

struct Sheets {
    std::vector<std::pair<JudgingPanel, std::string>> marks; // in the order of the sheet, a dash for a gap
    DesktopDressageRecord record {};
};

using Round = DesktopResultInput::ShowJumping;

struct Ride {
    std::string rider;
    std::variant<Sheets, Round> protocol;
    std::string result;
    std::string place;
};

struct PaperProgram {
    std::string profile;
    std::vector<JudgingPanel> judges;
    jumping::Timing timing;
    std::vector<std::string> time_allowed;
    std::vector<Ride> rides;

    Discipline discipline() const { return time_allowed.empty() ? Discipline::Dressage : Discipline::ShowJumping; }
};

Sheets same_marks(std::string const& marks, DesktopDressageRecord record = {}) { return { { { C, marks }, { H, marks }, { B, marks } }, record }; }

DesktopJumpDecision const finished {};
DesktopJumpPhase const not_ridden {};

// clang-format off
std::vector<PaperProgram> const programs {
    // Four lines of at most 10 points: 31 points are 77.5 %.
    { "rider_kids_walk", { C, H, B }, {}, {}, {
        // 77.5, 73.75 and 78 %, and 0.5 off each for an error of course and 0.5 for a technical one: 226.25 / 3. The mean is 91.7 / 12.
        { "Белова", Sheets { { { C, "8 7,5 7.0 8.5" }, { H, "7 7 7.5 8" }, { B, "8.2 7.9 7.1 8" } }, { .scheme_errors = 1, .technical_errors = 1 } }, "75.417 (76.500), 7.642", "1" },
        // 76.25, 75 and 75 % have the same mean and a lower median.
        { "Лаптева", Sheets { { { B, "7.5 7.5 7.5 7.5" }, { C, "7.5 7.5 7.5 8" }, { H, "7.5 7.5 7.5 7.5" } } }, "75.417 (75.000), 7.542", "2" },
        // Two errors of course cost 1.5 %, and so do three technical ones. Nothing tells these two apart.
        { "Сомов", same_marks("7 7 7 7", { .scheme_errors = 2 }), "68.500 (68.500), 7.000", "3=" },
        { "Ким", same_marks("7 7 7 7", { .technical_errors = 3 }), "68.500 (68.500), 7.000", "3=" },
        // 58, 61 and 61 % against three times 60 %: behind the third place the median decides nothing.
        { "Орлова", Sheets { { { C, "5.8 5.8 5.8 5.8" }, { H, "6.1 6.1 6.1 6.1" }, { B, "6.1 6.1 6.1 6.1" } } }, "60.000 (61.000), 6.000", "5=" },
        { "Ершов", same_marks("6 6 6 6"), "60.000 (60.000), 6.000", "5=" },
        { "Котов", same_marks("0 0 0 0"), "0.000 (0.000), 0.000", "7" },
        { "Юдина", same_marks("9 9 9 9", { .scheme_errors = 3 }), "eliminated", "—" },
        { "Яшина", Sheets { { { C, "9 9 — —" } }, { dressage::Disposition::Withdrawn, DesktopDressageReason::Other } }, "withdrawn", "—" },
    } },
    // 170 points, of which the sixth line and the last three give twice their marks: 119, 121 and 110.5 points, less 0.5 %, are
    // 69.5, 70.676 and 64.5 %.
    { "pony_1_1_2016", { E, C, M }, {}, {}, {
        { "Белова", Sheets { { { C, "7 7 7 7 7 7 7 7 7 7 7 7 7" }, { E, "7 7 7 7 7 8 7 7 7 7 7 7 7" }, { M, "6.5 6.5 6.5 6.5 6.5 6.5 6.5 6.5 6.5 6.5 6.5 6.5 6.5" } }, { .scheme_errors = 1 } }, "68.225 (69.500), 116.833", "1" },
    } },
    // A phase is its time, knock-downs, faults at the water, disobediences, and whether there was a fall.
    { "rider_kids_two_phase_b2", { Jury }, jumping::Timing::Electronic, { "45", "30,5" }, {
        { "Белова", Round { { { "44.99", 0, 0, 0, false }, { "30.49", 0, 0, 0, false } }, finished }, "0.000 in 30.490", "2" },
        { "Лаптева", Round { { { "45", 0, 0, 0, false }, { "30,10", 0, 0, 0, false } }, finished }, "0.000 in 30.100", "1" },
        // 4 for the water, 0.25 for the first hundredth over the norm.
        { "Сомов", Round { { { "40", 0, 0, 0, false }, { "30.51", 0, 1, 0, false } }, finished }, "4.250 in 30.510", "3" },
        // 4 for the knock-down, 0.5 for two started seconds, 3 for the disobedience; the same again in another order.
        { "Ким", Round { { { "46.20", 1, 0, 0, false }, { "29.85", 0, 0, 1, false } }, finished }, "7.500 in 29.850", "4=" },
        { "Орлова", Round { { { "46.01", 0, 0, 1, false }, { "29.85", 1, 0, 0, false } }, finished }, "7.500 in 29.850", "4=" },
        // Twice the norm is just allowed, and costs 31 started seconds.
        { "Ершов", Round { { { "45", 0, 0, 0, false }, { "61", 0, 0, 0, false } }, finished }, "7.750 in 61.000", "6" },
        // The first disobedience of the round costs 3, the second 6.
        { "Котов", Round { { { "45", 0, 0, 1, false }, { "30", 0, 0, 1, false } }, finished }, "9.000 in 30.000", "7" },
        { "Юдина", Round { { { "45", 0, 0, 0, false }, { "61.01", 0, 0, 0, false } }, finished }, "eliminated", "—" },
        { "Яшина", Round { { { "45", 0, 0, 2, false }, { "30", 0, 0, 1, false } }, finished }, "eliminated", "—" },
        { "Зимин", Round { { { "20", 0, 0, 0, true }, not_ridden }, finished }, "eliminated", "—" },
        { "Чехов", Round { { { "45", 0, 0, 0, false }, { "30", 0, 0, 0, false } }, DesktopJumpDecision { jumping::Decision::Kind::Eliminated, "Старт до сигнала" } }, "eliminated", "—" },
        { "Быков", Round { { not_ridden, not_ridden }, DesktopJumpDecision { jumping::Decision::Kind::Retired } }, "withdrawn", "—" },
    } },
    { "rider_kids_90cm_b2", { Jury }, jumping::Timing::Hand, { "60" }, {
        { "Белова", Round { { { "61.6", 1, 0, 0, false } }, finished }, "4.500 in 61.600", "2" },
        { "Лаптева", Round { { { "61.5", 1, 0, 0, false } }, finished }, "4.500 in 61.500", "1" },
    } },
    // Here the time costs faults and decides nothing else.
    { "rider_kids_crossrails_b2", { Jury }, jumping::Timing::Hand, { "60" }, {
        { "Белова", Round { { { "50", 0, 0, 1, false } }, finished }, "3.000", "1=" },
        { "Лаптева", Round { { { "40", 0, 0, 1, false } }, finished }, "3.000", "1=" },
        { "Сомов", Round { { { "60.1", 0, 0, 1, false } }, finished }, "3.250", "3" },
    } },
};
// clang-format on

std::string judge_at(JudgingPanel position) { return "Судья " + std::string(name_of(position)); }

DesktopRoster make_roster()
{
    RosterSketch sketch;
    for (auto const& paper : programs) {
        auto& program = sketch.programs.emplace_back(ProgramSketch { .name = paper.profile, .discipline = paper.discipline(), .profile = paper.profile });
        for (auto position : paper.judges)
            program.judges.emplace_back(position, judge_at(position));
        for (auto const& ride : paper.rides)
            program.starts.push_back({ ride.rider, "Гранит" });
    }
    return make_roster(sketch);
}

DesktopResultInput input_of(PaperProgram const& program, Ride const& ride)
{
    if (auto const* round = std::get_if<Round>(&ride.protocol))
        return { *round };
    auto const& sheets = std::get<Sheets>(ride.protocol);
    DesktopResultInput::Dressage input { {}, sheets.record };
    for (auto const& [position, marks] : sheets.marks) {
        auto& sheet = input.sheets.emplace_back(sketched_id(program.profile + ": " + judge_at(position)));
        std::istringstream words(marks);
        for (auto const& element : dressage::find_score_profile(program.profile, 1)->elements) {
            std::string mark;
            words >> mark;
            sheet.marks.push_back({ std::string(element.id), mark == "—" ? std::nullopt : std::optional(mark) });
        }
    }
    return { input };
}

std::string describe(DesktopResultSummary const& summary)
{
    auto text = [](std::optional<Decimal> const& figure) { return figure->to_string(); };
    if (summary.final_percentage)
        return text(summary.final_percentage) + " (" + text(summary.median_percentage) + "), " + text(summary.mean_score);
    if (summary.total_faults)
        return text(summary.total_faults) + (summary.ranking_time ? " in " + text(summary.ranking_time) : "");
    return std::string(name_of(summary.status));
}

std::string describe(DesktopResultPlace const& place)
{
    return place.place ? std::to_string(*place.place) + (place.shared ? "=" : "") : "—";
}

}

TEST(PaperProtocols, GiveTheResultsAndPlacesOfTheRules)
{
    TestProgram office;
    office.call("import_desktop_roster", package_and_code(make_roster(), any_code));
    for (auto const& program : programs) {
        SCOPED_TRACE(program.profile);
        TestClient::Arguments const id { { "programId", sketched_id(program.profile) } };
        DesktopResultSaveCommand save { .paper_confirmed = true, .operator_name = "Анна" };
        if (program.discipline() == Discipline::ShowJumping) {
            save.expected_setup_revision = 1;
            office.call("configure_desktop_jumping", { { "programId", sketched_id(program.profile) }, { "expectedRevision", 0 }, { "timing", json::to_value(program.timing) }, { "timeAllowed", json::to_value(program.time_allowed) } });
        }
        for (auto const& ride : program.rides) {
            EXPECT_TRUE(office.call<DesktopResultsView>("get_desktop_results", id).places.empty()) << "before " << ride.rider;
            save.input = input_of(program, ride);
            office.call("save_desktop_result", { { "programId", sketched_id(program.profile) }, { "performanceId", sketched_performance_id(program.profile, ride.rider, "Гранит") }, { "command", json::to_value(save) } });
        }

        auto const view = office.call<DesktopResultsView>("get_desktop_results", id);
        for (auto const& ride : program.rides) {
            auto const row = std::ranges::find(view.rows, sketched_performance_id(program.profile, ride.rider, "Гранит"), &DesktopResultRow::performance_id);
            ASSERT_TRUE(row != view.rows.end() && row->current && row->current->summary) << ride.rider;
            EXPECT_EQ(describe(*row->current->summary), ride.result) << ride.rider;
            auto const place = std::ranges::find(view.places, row->entry_ids.front(), &DesktopResultPlace::entry_id);
            ASSERT_NE(place, view.places.end()) << ride.rider;
            EXPECT_EQ(describe(*place), ride.place) << ride.rider;
        }
    }
}

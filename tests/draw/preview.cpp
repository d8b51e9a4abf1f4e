/*
 * Checks how a proposal becomes a preview with an order, start times and a token, and when a
 * preview may be saved. A proposal carries an order made by hand, a seed, or neither, in which
 * case a seed is chosen. The token ties a later save to what was shown: the same proposal on the
 * same roster gives it again, and a save whose token no longer matches is stale. Nothing is stored
 * here; the saved draw is handed from call to call as a value.
 */
#include <gtest/gtest.h>

#include "draw/DrawPreview.h"
#include "support/RosterMaker.h"

namespace {

class DrawPreview : public testing::Test {
protected:
    // The identifier depends on the program's name too, so the name here has to match the one in
    // the roster below.
    static std::string start(char const* rider, char const* horse) { return sketched_performance_id("Утренняя езда", rider, horse); }

    static DesktopDrawProposal by_hand(std::vector<std::string> order)
    {
        return { .min_rider_gap = 1, .schedule = DesktopDrawSchedule { "09:00", 300, { { 2, 600 } } }, .order = std::move(order) };
    }

    // A seed is 64 hexadecimal digits; repeating one digit gives a valid seed, and 'g' one of the
    // right length that must be refused.
    static DesktopDrawProposal from_seed(char digit, std::uint16_t min_rider_gap = 1)
    {
        return { .min_rider_gap = min_rider_gap, .schedule = DesktopDrawSchedule { "09:00", 300, {} }, .seed = std::string(64, digit) };
    }

    // Reads the roster as it is at the time of the call, so a test may change roster or program
    // between two previews.
    Result<DesktopDrawPreview> preview(DesktopDrawProposal proposal, std::optional<DesktopSavedDraw> const& saved = {}) const
    {
        return build_draw_preview(roster, program.id, saved, std::move(proposal));
    }

    DesktopRoster roster = make_roster(R"({
        "name": "Кубок весны",
        "programs": [{ "name": "Утренняя езда", "starts": [["Белова Анна", "Гранит"], ["Белова Анна", "Ласка"], ["Ким Ольга", "Туман"]] }]
    })");
    // Refers into roster, so it must be declared after it, and roster.programs must not be resized
    // while it is used.
    DesktopRosterProgram& program = roster.programs[0];
    std::vector<std::string> const order { start("Белова Анна", "Гранит"), start("Ким Ольга", "Туман"), start("Белова Анна", "Ласка") };
};

}

TEST_F(DrawPreview, HasTheTokenThatOtherProgramsCompute)
{
    auto made = preview(by_hand(order)).value();
    // Two starts of 300 seconds and the 600 second break put the third start 20 minutes after
    // 06:00; it ends 300 seconds later, at 06:25.
    EXPECT_EQ(made.list.items[2], (DesktopDrawItem { order[2], 3, {}, "2026-09-12T06:20:00Z" }));
    EXPECT_EQ(made.list.finishes_at, "2026-09-12T06:25:00Z");
    EXPECT_EQ(made.token, "c41c69062c2c8166d879a9ece56afe8075f0a7e557be99cdfc151b3754f6193d"); // computed apart from this program
}

TEST_F(DrawPreview, IsTheSameForTheSameSeedOnly)
{
    // With neither seed nor order, a seed is chosen and handed back in the proposal, so previewing
    // that proposal again repeats the draw.
    auto drawn = preview({ .min_rider_gap = 1, .schedule = DesktopDrawSchedule { "09:00", 300, {} } }).value();
    EXPECT_EQ(drawn.list.source, DesktopDrawSource::Generated);
    EXPECT_EQ(drawn.list.seed, drawn.proposal.seed);
    EXPECT_EQ(drawn.list.uniform, true);
    EXPECT_EQ(preview(drawn.proposal)->token, drawn.token);
    EXPECT_EQ(preview_lan_draw_candidate(roster, program.id, drawn.proposal)->token, drawn.token);

    // Without its seed the proposal is drawn afresh and gets another token. The LAN candidate does
    // not choose a seed and refuses instead.
    auto other = drawn.proposal;
    other.seed.reset();
    EXPECT_NE(preview(other)->token, drawn.token);
    EXPECT_EQ(preview_lan_draw_candidate(roster, program.id, other).error(), ErrorCode::draw_input_invalid);
    // The roster version goes into the token, so a newer roster makes an older preview stale even
    // if its starts are the same.
    roster.competition.roster_version = "2";
    EXPECT_NE(preview(drawn.proposal)->token, drawn.token);
}

TEST_F(DrawPreview, RefusesOrdersThatLeaveAStartOutOrBreakTheGaps)
{
    struct Case {
        char const* what;
        DesktopDrawProposal proposal;
        ErrorCode expected;
    };
    auto with_seed = by_hand(order);
    with_seed.seed = std::string(64, '0');
    // In "a rider twice in a row", order[0] and order[2] are both Белова. A gap of 2 cannot be
    // kept by any seed: with three starts, at most one can stand between her two.
    Case const cases[] {
        { "one start twice", by_hand({ order[0], order[1], order[0] }), ErrorCode::draw_input_invalid },
        { "one start missing", by_hand({ order[0], order[1] }), ErrorCode::draw_input_invalid },
        { "one start too many", by_hand({ order[0], order[1], order[2], order[1] }), ErrorCode::draw_input_invalid },
        { "an unknown start", by_hand({ order[0], order[1], program.id }), ErrorCode::draw_input_invalid },
        { "a seed beside it", with_seed, ErrorCode::draw_input_invalid },
        { "a rider twice in a row", by_hand({ order[0], order[2], order[1] }), ErrorCode::draw_constraints_failed },
        { "a gap that nothing keeps", from_seed('0', 2), ErrorCode::draw_constraints_failed },
        { "a seed of other letters", from_seed('g'), ErrorCode::draw_input_invalid },
    };
    for (auto const& expected : cases)
        EXPECT_EQ(preview(expected.proposal).error(), expected.expected) << expected.what;

    // The empty order now matches the empty roster exactly, yet a program without starts cannot be
    // drawn.
    roster.entries.clear();
    EXPECT_EQ(preview(by_hand({})).error(), ErrorCode::draw_input_invalid);
    // Discipline and core version are judged before the starts: the roster is still empty, but the
    // error is now draw_unavailable. Dressage is put back so that the version alone causes the
    // last refusal.
    program.discipline = Discipline::Eventing;
    EXPECT_EQ(preview(by_hand({})).error(), ErrorCode::draw_unavailable);
    program.discipline = Discipline::Dressage;
    roster.core_version = "0.1.18";
    EXPECT_EQ(preview(by_hand({})).error(), ErrorCode::draw_unavailable);
}

TEST_F(DrawPreview, TimesTheStartsInTheCompetitionsZone)
{
    struct Case {
        DesktopDrawSchedule schedule;
        char const* zone;
        char const* day;
        std::vector<std::string> expected; // none: draw_time_invalid
    };
    auto const moscow = "Europe/Moscow";
    auto const berlin = "Europe/Berlin";
    // Breaks may come in any order: in the first row 600 seconds follow start 1 and 60 follow
    // start 2, giving 06:30:10, 06:45:10 and 06:51:10. Durations are elapsed seconds, so the
    // Berlin starts stay at 00:59 UTC although the clocks change after the first. A start may last
    // from 1 to 86400 seconds, and a break has to lie between two starts, at most one in each
    // place.
    Case const cases[] {
        { { "09:30:10", 300, { { 2, 60 }, { 1, 600 } } }, moscow, "2026-03-29", { "2026-03-29T06:30:10Z", "2026-03-29T06:45:10Z", "2026-03-29T06:51:10Z", "2026-03-29T06:56:10Z" } },
        { { "01:59", 86400, {} }, berlin, "2026-03-29", { "2026-03-29T00:59:00Z", "2026-03-30T00:59:00Z", "2026-03-31T00:59:00Z", "2026-04-01T00:59:00Z" } },
        { { "02:30", 300, {} }, berlin, "2026-03-29", {} }, // the clocks skip it
        { { "02:30", 300, {} }, berlin, "2026-10-25", {} }, // it comes twice
        { { "09:00", 300, {} }, "Europe/Atlantis", "2026-03-29", {} },
        { { "09:00", 300, {} }, moscow, "2026-03-27", {} }, // before the competition
        { { "09:00", 300, {} }, moscow, "2026-10-26", {} },
        { { "9:00", 300, {} }, moscow, "2026-03-29", {} },
        { { "24:00", 300, {} }, moscow, "2026-03-29", {} },
        { { "09:00", 0, {} }, moscow, "2026-03-29", {} },
        { { "09:00", 86401, {} }, moscow, "2026-03-29", {} },
        { { "09:00", 300, { { 3, 600 } } }, moscow, "2026-03-29", {} },
        { { "09:00", 300, { { 0, 600 } } }, moscow, "2026-03-29", {} },
        { { "09:00", 300, { { 1, 600 }, { 1, 600 } } }, moscow, "2026-03-29", {} },
        { { "09:00", 300, { { 1, 0 } } }, moscow, "2026-03-29", {} },
    };
    roster.competition.starts_on = "2026-03-28";
    roster.competition.ends_on = "2026-10-25";
    for (auto const& expected : cases) {
        SCOPED_TRACE(json::write(expected.schedule) + expected.zone + expected.day);
        roster.competition.timezone = expected.zone;
        program.day = expected.day;
        auto proposal = by_hand(order);
        proposal.schedule = expected.schedule;
        auto made = preview(proposal);
        // Holds the starts followed by the finish, so three starts give four times. It stays empty
        // on a refusal, which is what rows without expected times compare against.
        std::vector<std::string> times;
        if (made) {
            for (auto const& item : made->list.items)
                times.push_back(item.starts_at.value());
            times.push_back(made->list.finishes_at.value());
        } else {
            EXPECT_EQ(made.error(), ErrorCode::draw_time_invalid);
        }
        EXPECT_EQ(times, expected.expected);
    }

    // In UTC that is the year before 0000, in which no time can be written.
    auto ancient = by_hand(order);
    ancient.schedule->start_time = "00:00";
    roster.competition.timezone = moscow;
    // The first day of the competition moves along, or the day would be refused for lying before
    // it and the year would go untested.
    roster.competition.starts_on = program.day = "0000-01-01";
    EXPECT_EQ(preview(ancient).error(), ErrorCode::draw_time_invalid);

    // The roster's own discipline needs a schedule. Show jumping is the reverse: refused with one,
    // accepted without, and then there is no finish time.
    auto without_schedule = by_hand(order);
    without_schedule.schedule.reset();
    EXPECT_EQ(preview(without_schedule).error(), ErrorCode::draw_time_invalid);
    program.discipline = Discipline::ShowJumping;
    EXPECT_EQ(preview(by_hand(order)).error(), ErrorCode::draw_time_invalid);
    EXPECT_FALSE(preview(without_schedule)->list.finishes_at);
}

TEST_F(DrawPreview, IsSavedOnlyAsItWasShown)
{
    auto save = [&](DrawSave const& save, std::optional<DesktopSavedDraw> const& saved) { return preview_draw_for_save(roster, program.id, saved, save); };
    auto first = preview(from_seed('1')).value();
    // A first draw needs neither reason nor confirmation, and a reason made of blanks is stored as
    // an empty one.
    auto saved = save({ first.proposal, first.token, "  " }, {}).value();
    EXPECT_EQ(saved, (DesktopSavedDraw { 1, first.proposal, first.list, first.token, {} }));
    // The repeat returns the saved revision 1 and does not become revision 2, so a client that
    // missed the answer can send again.
    EXPECT_EQ(save({ first.proposal, first.token }, saved).value(), saved); // sent twice

    auto correction = by_hand(order);
    EXPECT_EQ(preview(correction, saved).error(), ErrorCode::draw_stale);
    // A correction has to name the revision it replaces; without this it is stale, as the line
    // above shows.
    correction.expected_revision = 1;
    auto second = preview(correction, saved).value();
    // Builds a reason of exactly that many characters, starting with the four in the literal. Each
    // "я" takes two bytes in UTF-8, so 500 passing and 501 failing shows that characters are
    // counted, not bytes. The line break and tab inside are allowed, unlike the bell below.
    auto reason_of = [](std::size_t characters) {
        std::string reason = "а\nб\t";
        for (std::size_t i = 4; i < characters; ++i)
            reason += "я";
        return reason;
    };

    struct Case {
        char const* what;
        DrawSave save;
        ErrorCode expected;
    };
    auto edited = second.proposal;
    edited.schedule->duration_seconds = 301;
    auto without_seed = first.proposal;
    without_seed.seed.reset();
    Case const cases[] {
        { "edited after the preview", { edited, second.token, "причина", true }, ErrorCode::draw_stale },
        { "token of another preview", { second.proposal, first.token, "причина", true }, ErrorCode::draw_stale },
        { "saved with another reason", { first.proposal, first.token, "причина", true }, ErrorCode::draw_stale },
        { "drawn anew", { without_seed, first.token, "причина", true }, ErrorCode::draw_stale },
        { "no reason", { second.proposal, second.token, " \n ", true }, ErrorCode::draw_confirmation_required },
        { "not confirmed", { second.proposal, second.token, "причина", false }, ErrorCode::draw_confirmation_required },
        { "a bell", { second.proposal, second.token, "при\aчина", true }, ErrorCode::draw_input_invalid },
        { "501 characters", { second.proposal, second.token, reason_of(501), true }, ErrorCode::draw_input_invalid },
    };
    for (auto const& expected : cases)
        EXPECT_EQ(save(expected.save, saved).error(), expected.expected) << expected.what;
    EXPECT_EQ(save({ second.proposal, second.token, reason_of(500), true }, saved)->revision, 2);

    // Who corrects by hand keeps the gaps of the draw.
    correction.min_rider_gap = 0;
    // The saved draw has a gap of 1, so asking for 0 is refused although this order would keep the
    // gap.
    EXPECT_EQ(preview(correction, saved).error(), ErrorCode::draw_input_invalid);
}

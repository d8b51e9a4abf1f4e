/*
 * Checks how the state of a web draw is stored per program and how its JSON records are read. The
 * first test saves into a workspace with two programs and loads again, comparing the JSON text of
 * what comes back, up to the size limit and after a row has been moved. The second test reads
 * records alone, without a workspace, to fix which spellings are accepted and which are refused.
 */
#include <gtest/gtest.h>

#include "database/Query.h"
#include "loans/WebDrawStore.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

TEST(WebDrawStore, KeepsAStateForEachProgram)
{
    TestWorkspace workspace { make_roster(R"({ "programs": [{ "name": "Утро" }, { "name": "Вечер" }] })") };
    auto& competition = workspace.competition;
    auto const morning = sketched_id("Утро");
    auto const stored = [&](std::string const& program) { return json::write(load_web_draw(competition, program).value()); };

    CachedWebDraw draw { .current = WebDrawRevision { { 1, 2 }, 3, { { { 4, 5 }, 1, {} } } }, .review = PendingWebDraw { .proposal = json::Value::Object { { "items", {} } } } };
    auto const expected = json::write(draw);
    ASSERT_TRUE(save_web_draw(competition, morning, {}));
    ASSERT_TRUE(save_web_draw(competition, morning, draw));
    EXPECT_EQ(stored(morning), expected);
    // The evening was never saved, so loading it yields an empty state and no error.
    EXPECT_EQ(stored(sketched_id("Вечер")), R"({"current":null,"web_stale":false,"review":null})");
    EXPECT_EQ(save_web_draw(competition, "", draw).error(), ErrorCode::draw_program_invalid);

    // The filler replaces the 14 bytes of {"items":null} and brings two quotes of its own, so the
    // whole state is exactly 8 MiB, or 8388608 bytes.
    draw.review->proposal = std::string((8 << 20) - expected.size() + std::string_view(R"({"items":null})").size() - 2, 'a');
    ASSERT_EQ(json::write(draw).size(), 8 << 20);
    ASSERT_TRUE(save_web_draw(competition, morning, draw));
    auto const largest = stored(morning);
    // One more character is too much, and the refused save must leave the stored state as it was.
    draw.review->view.expires_at = "a";
    EXPECT_EQ(save_web_draw(competition, morning, draw).error(), ErrorCode::draw_input_invalid);
    EXPECT_EQ(stored(morning), largest);

    // Whoever moves a state to another program does not get it opened there.
    ASSERT_TRUE(execute_statement_with_params(competition.database, "UPDATE local_managed_draw_web SET program_id = ?1", { sketched_id("Вечер") }));
    // A moved row has to be an error, since an empty state would look like a program that was
    // never saved.
    EXPECT_EQ(load_web_draw(competition, sketched_id("Вечер")).error(), ErrorCode::storage_unavailable);
}

TEST(WebDrawRecords, AreReadAsOtherProgramsWriteThem)
{
    auto const id = std::string("0A000000-0000-4000-8000-000000000001");
    // The id stands in braces and an unknown member follows, and neither may hinder reading.
    auto const item = [&](std::string const& position) { return R"({"performanceId":"{)" + id + R"(}","position":)" + position + R"(,"more":1})"; };
    EXPECT_EQ(json::read<WebDrawItem>(item("4294967295")).value().performance_id, *Uuid::parse(id));
    EXPECT_TRUE(json::read<WebDrawItem>(R"(["urn:uuid:)" + id + R"(",3,null])"));
    EXPECT_FALSE(json::read<WebDrawItem>(R"([")" + id + R"(",3])"));
    // The position must be a whole number that fits 32 bits: 4294967295 passes above, one more
    // does not.
    for (auto const* position : { "3.0", "-1", "4294967296", "null" })
        EXPECT_FALSE(json::read<WebDrawItem>(item(position))) << position;

    // The extra text goes before the last member, so it has to end with a comma.
    auto const review = [](std::string const& more) { return json::read<WebDrawReview>(R"({"localRevision":1,"items":[],"conflict":true,)" + more + R"("expiresAt":""})"); };
    EXPECT_FALSE(review("").value().can_send_desktop);
    EXPECT_FALSE(review(R"("canSendDesktop":null,)"));
    EXPECT_EQ(json::read<WebDrawDecision>(R"({"web":null})").value(), WebDrawDecision::Web);
    for (auto const* decision : { R"("Web")", R"({"web":1})", "{}", R"({"web":null,"desktop":null})" })
        EXPECT_FALSE(json::read<WebDrawDecision>(decision)) << decision;
}

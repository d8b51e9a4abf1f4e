/*
 * Checks the JSON package that a saved draw turns into. A proposal becomes a preview, the preview
 * is stored as revision 1, and the package is built from that stored revision together with the
 * roster. The roster lives inside the workspace and the tests edit it in place, so an edit has to
 * come before the step that should notice it.
 */
#include <gmock/gmock.h>

#include "draw/DrawExport.h"
#include "draw/DrawPreview.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

using testing::HasSubstr;

namespace {

class DrawExport : public testing::Test {
protected:
    // The preview has to succeed here, because value() is taken from it at once; an error that
    // reaches the test therefore comes from the export. Revision 1 fits because each test starts
    // with a fresh workspace and saves once.
    Result<std::string> save_and_export(DesktopDrawProposal const& proposal)
    {
        auto const& program = workspace.open.roster.programs[0].id;
        auto preview = build_draw_preview(workspace.open.roster, program, {}, proposal).value();
        DesktopSavedDraw draw { 1, preview.proposal, preview.list, preview.token };
        EXPECT_TRUE(save_desktop_draw_revision(workspace.competition, program, draw));
        return export_desktop_draw_package(workspace.competition, program, 1);
    }

    TestWorkspace workspace { make_roster(R"({
        "name": "Кубок весны",
        "programs": [{ "name": "Утренняя езда", "starts": [["Белова Анна", "Гранит"], ["Белова Анна", "Ласка"], ["Ким Ольга", "Туман"]] }]
    })") };
    DesktopRoster& roster = workspace.open.roster;
};

}

TEST_F(DrawExport, IsTheDocumentThatTheWebServiceReads)
{
    std::vector<std::string> order;
    // Entries 0 and 1 have the same rider, so entry 2 goes between them to keep the gap of 1.
    for (auto index : { 0, 2, 1 })
        order.push_back(*roster.entries[index].performance_id);
    // The break follows position 2, so the third start is at 06:05 plus 300 plus 600 seconds,
    // which is 06:20.
    auto document = save_and_export({ .min_rider_gap = 1, .schedule = DesktopDrawSchedule { "09:00", 300, { { 2, 600 } } }, .order = order });
    // Computed apart from this program.
    EXPECT_EQ(document.value(),
        R"({"base":null,"commandId":"9e37dca9-4efe-81e8-8556-0491cce6f825","competitionId":"b20b0615-f28b-f5a3-4da0-ebcfc19d70b9",)"
        R"("coreVersion":"0.1.17","exportId":"50132631-4efa-6b95-9bab-c9c528341d98","format":"trevalon.desktop-draw","items":[)"
        R"({"performanceId":"cc56b8d3-8aea-9a19-7f2e-0d35829f2c14","startsAt":"2026-09-12T06:00:00Z"},)"
        R"({"performanceId":"895f7626-900e-bfd1-dfd3-0f5d559ee03d","startsAt":"2026-09-12T06:05:00Z"},)"
        R"({"performanceId":"18585b09-9ba4-5cd8-6ee7-f2a47ccae40a","startsAt":"2026-09-12T06:20:00Z"}],)"
        R"("localRevision":1,"programId":"d5935fb5-7c47-7f8a-718c-cc3a786707aa","proposal":{"constraints":{"minHorseGap":0,"minRiderGap":1},"kind":"manual",)"
        R"("performanceIds":["cc56b8d3-8aea-9a19-7f2e-0d35829f2c14","895f7626-900e-bfd1-dfd3-0f5d559ee03d","18585b09-9ba4-5cd8-6ee7-f2a47ccae40a"],)"
        R"("schedule":{"breaks":[{"afterPosition":2,"durationSeconds":600}],"durationSeconds":300,"startsAt":"2026-09-12T06:00:00Z"}},)"
        R"("rosterVersion":"1","schemaVersion":1})");
    EXPECT_EQ(export_desktop_draw_package(workspace.competition, roster.programs[0].id, 2).error(), ErrorCode::draw_revision_not_found);
}

TEST_F(DrawExport, NamesTheSeedAndTheOrderOfTheRoster)
{
    // Show jumping can be drawn without a schedule, which is why startsAt and schedule are null
    // below.
    roster.programs[0].discipline = Discipline::ShowJumping;
    roster.programs[0].draw = DesktopRosterDraw { .id = "a", .revision = 3, .source_version = "b" };
    auto seed = std::string(64, '7');
    auto document = save_and_export({ .seed = seed }).value();
    EXPECT_THAT(document, HasSubstr(R"({"base":{"id":"a","revision":3,"sourceVersion":"b"},)"));
    EXPECT_THAT(document, HasSubstr(R"("proposal":{"constraints":{"minHorseGap":0,"minRiderGap":0},"kind":"generated","schedule":null,"seed":")" + seed + "\"}"));
    EXPECT_THAT(document, HasSubstr(R"("startsAt":null})"));
}

TEST_F(DrawExport, NeedsStartsThatWerePreparedOnTheWebService)
{
    roster.programs[0].discipline = Discipline::ShowJumping;
    // Preview and save still go through without the prepared identifier; it is the export that
    // refuses.
    roster.entries[1].performance_id.reset();
    EXPECT_EQ(save_and_export({ .seed = std::string(64, '7') }).error(), ErrorCode::draw_export_unprepared);
    // The entries that remain are all prepared, but the stored order still names the erased start,
    // so the export keeps refusing.
    roster.entries.erase(roster.entries.begin() + 1);
    EXPECT_EQ(export_desktop_draw_package(workspace.competition, roster.programs[0].id, 1).error(), ErrorCode::draw_export_unprepared);
}

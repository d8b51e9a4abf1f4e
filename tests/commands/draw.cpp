/*
 * Runs the draw commands by name through a test client, from the first preview to the export, and
 * checks revisions and refusals. Each test imports a competition first, because the commands are
 * locked without one. A save is built from a preview: the proposal names the revision it builds
 * on, the preview adds a token and the finished list, and the stored draw must then equal both.
 * Two further tests let processes sharing one folder compete for a revision, and kill a process
 * during a save.
 */
#include <gmock/gmock.h>

#include <thread>

#include "draw/DrawRecords.h"
#include "support/RosterMaker.h"
#include "support/TestProgram.h"
#include "workspace/SavedFiles.h"

namespace {

std::string const code(43, 'A');

// A program of twelve starts, in the competition that the page has just brought in.
struct Competition {
    // Only a reference, so the client must outlive this object. The kill test replaces the process
    // inside its std::optional and counts on this reference reaching the new one.
    TestClient& page;
    std::string slot;
    // Derived from the name alone, so it must be spelled exactly as in the sketch below.
    std::string program_id = sketched_id("Утренняя езда");

    explicit Competition(TestClient& page)
        : page(page)
    {
        ProgramSketch program { .name = "Утренняя езда" };
        // Halving i gives each rider two horses in a row: starts 0 and 1 belong to rider 0, starts
        // 10 and 11 to rider 5. Without repeated riders a minimum gap between them would mean
        // nothing.
        for (int i = 0; i < 12; ++i)
            program.starts.push_back({ "Всадник " + std::to_string(i / 2), "Лошадь " + std::to_string(i) });
        auto opened = page.call("import_workspace_slot", package_and_code(make_roster(RosterSketch { .programs = { program } }), code));
        page.epoch = text_at(opened, "epoch");
        slot = text_at(opened, "slotId");
    }

    // Opens the stored slot instead of importing again, and gives the epoch to the client that
    // opened it. Needed for a second process on the same folder and for one started after a kill.
    void open_in(TestClient& other_page) const
    {
        auto opened = other_page.call("open_workspace_slot", { { "slotId", slot }, { "transferCode", code } });
        other_page.epoch = text_at(opened, "epoch");
    }

    DesktopProgramDraw draw() { return page.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", program_id } }); }

    DesktopDrawPreview preview(DesktopDrawProposal const& proposal)
    {
        return page.call<DesktopDrawPreview>("preview_desktop_draw", { { "programId", program_id }, { "proposal", json::to_value(proposal) } });
    }
};

// Takes the proposal from the preview, so that it stays paired with its token. Without a reason,
// null and an unconfirmed replacement are sent; any non-null reason, even an empty one, also
// confirms.
TestClient::Arguments save_of(std::string const& program_id, DesktopDrawPreview const& preview, char const* reason = nullptr)
{
    return {
        { "programId", program_id },
        { "proposal", json::to_value(preview.proposal) },
        { "token", preview.token },
        { "reason", reason ? json::Value(reason) : json::Value() },
        { "replaceConfirmed", reason != nullptr },
    };
}

DesktopDrawProposal proposal_after(std::uint32_t revision)
{
    return { .expected_revision = revision, .min_rider_gap = 2, .schedule = DesktopDrawSchedule { "09:30", 420, { { 6, 900 } } } };
}

}

TEST(DrawCommands, DrawCorrectAndExportAStartOrder)
{
    TestProgram program;
    // The same empty id is refused differently once a competition is open, so the lock is checked
    // before the id.
    EXPECT_EQ(program.refusal("get_desktop_draw", { { "programId", "" } }), "draw_locked");
    Competition competition(program);
    auto const& id = competition.program_id;
    EXPECT_EQ(program.refusal("get_desktop_draw", { { "programId", "" } }), "draw_program_invalid");
    EXPECT_EQ(competition.draw().revision, 0);
    EXPECT_EQ(competition.draw().rows.size(), 12);

    auto drawn = competition.preview(proposal_after(0));
    auto saved = program.call<DesktopProgramDraw>("save_desktop_draw", save_of(id, drawn));
    EXPECT_EQ(saved.revision, 1);
    EXPECT_EQ(saved.current, drawn.list);
    EXPECT_EQ(saved.settings, drawn.proposal);
    // Repeating the identical save returns the stored draw, although it expects revision 0 and the
    // draw is at 1. Only after a later save does the same request become stale.
    EXPECT_EQ(program.call<DesktopProgramDraw>("save_desktop_draw", save_of(id, drawn)), saved);
    EXPECT_EQ(competition.draw(), saved);

    // The last start comes first.
    auto correction = proposal_after(1);
    correction.order.emplace();
    for (auto const& item : drawn.list.items)
        correction.order->push_back(item.performance_id);
    std::ranges::reverse(*correction.order);
    auto corrected = competition.preview(correction);
    // The refusal must leave the draw untouched, since the same preview is saved with a reason
    // right after.
    EXPECT_EQ(program.refusal("save_desktop_draw", save_of(id, corrected)), "draw_confirmation_required");
    EXPECT_EQ(program.call<DesktopProgramDraw>("save_desktop_draw", save_of(id, corrected, "Замена лошади")).current, corrected.list);
    EXPECT_EQ(program.refusal("save_desktop_draw", save_of(id, drawn)), "draw_stale");

    // Revision 1 has already been replaced here, so this shows that earlier revisions can still be
    // exported. Two saves succeeded, hence 3 does not exist.
    auto const file = program.call<SavedFileLocation>("export_desktop_draw", { { "programId", id }, { "revision", 1 } });
    EXPECT_THAT(file.filename, testing::MatchesRegex("trevalon-draw-1-[0-9a-f-]{36}\\.json"));
    auto document = json::parse(text_of(read_file(std::filesystem::path(file.directory) / file.filename, 1 << 20).value())).value();
    EXPECT_EQ(*document.find("localRevision"), json::Value(1));
    EXPECT_EQ(program.refusal("export_desktop_draw", { { "programId", id }, { "revision", 3 } }), "draw_revision_not_found");
}

// Two programs with the same competition: of all saves on one revision, one counts.
TEST(DrawCommands, LetOneOfSeveralSavesThrough)
{
    TemporaryFolder const folder;
    TestProcess first(folder.path);
    TestProcess second(folder.path);
    Competition competition(first);
    competition.open_in(second);
    for (std::uint32_t revision = 0; revision < 10; ++revision) {
        std::vector<DesktopDrawPreview> previews;
        // All four previews are made before the first save, so each of them builds on the current
        // revision.
        for (int i = 0; i < 4; ++i)
            previews.push_back(competition.preview(proposal_after(revision)));
        std::vector<std::future<Answer>> saves;
        // Saves 0 and 2 go to the second process, 1 and 3 to the first. The reason is always
        // given, so that a missing confirmation is not what turns a save away.
        for (auto const& preview : previews)
            saves.push_back((saves.size() % 2 ? first : second).start("save_desktop_draw", save_of(competition.program_id, preview, "Снялась пара")));
        std::vector<DesktopDrawList> saved;
        for (std::size_t i = 0; i < saves.size(); ++i) {
            auto answer = saves[i].get();
            if (answer.ok)
                saved.push_back(previews[i].list);
            else
                EXPECT_EQ(json::read<WorkspaceError>(answer.json), ErrorCode::draw_stale);
        }
        // Demands exactly one successful save, and that its list is the stored one, whichever
        // process wrote it.
        EXPECT_THAT(saved, testing::ElementsAre(competition.draw().current.value()));
        EXPECT_EQ(competition.draw().revision, revision + 1);
    }
}

TEST(DrawCommands, SaveWhollyOrNotAtAllWhenTheProgramIsKilled)
{
    TemporaryFolder const folder;
    std::optional<TestProcess> program(std::in_place, folder.path);
    Competition competition(*program);
    auto before = competition.draw();
    // Moves towards the moment at which the save comes through.
    std::chrono::duration<double, std::milli> delay(5);
    int saved = 0;
    constexpr int rounds = 40;
    for (int round = 0; round < rounds; ++round) {
        auto preview = competition.preview(proposal_after(before.revision));
        auto save = program->start("save_desktop_draw", save_of(competition.program_id, preview, "Снялась пара"));
        std::this_thread::sleep_for(delay);
        // Destroys the old process object before building the new one on the same folder. The new
        // one has no competition open until the next line.
        program.emplace(folder.path);
        competition.open_in(*program);

        auto after = competition.draw();
        if (after != before) {
            EXPECT_EQ(after.revision, before.revision + 1);
            EXPECT_EQ(after.current, preview.list);
            EXPECT_EQ(after.settings, preview.proposal);
            ++saved;
        } else {
            // An unchanged draw must not have been reported as saved. The reverse is allowed: a
            // save may be stored while its answer is lost.
            EXPECT_FALSE(save.get().ok);
        }
        // A stored save makes the next wait shorter, a lost one longer: from 5 ms to 4 or to 6.25.
        // The factors cancel out, so the wait hovers around the critical moment. The comparison
        // must come before the move below.
        delay *= after != before ? 0.8 : 1.25;
        before = std::move(after);
    }
    // Both outcomes must occur, or every kill came too early or too late and the rounds proved
    // little.
    EXPECT_GT(saved, 0);
    EXPECT_LT(saved, rounds);
}

/*
 * Builds the roster and the simulated computers that the coordination tests share. Computers made
 * from equal rosters can exchange candidates: draw saves an order in the computer's own database
 * and returns what a coordinator would receive.
 */
#pragma once

#include <gtest/gtest.h>

#include "coordination/DrawLeases.h"
#include "draw/DrawPreview.h"
#include "draw/DrawStore.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

inline DesktopRoster office_roster(int starts = 5)
{
    ProgramSketch morning { .name = "Утро" };
    for (int i = 0; i < starts; ++i)
        morning.starts.push_back({ "Всадник " + std::to_string(i), "Лошадь " + std::to_string(i) });
    return make_roster(RosterSketch { .programs = { morning, { .name = "Вечер", .starts = { { "Белова Анна", "Гранит" } } } } });
}

// One of the computers that draw the same competition.
struct OfficeComputer : TestWorkspace {
    using TestWorkspace::TestWorkspace;

    // Both ids are read by position, so the roster needs at least two programs, the morning one
    // first.
    std::string const morning = open.roster.programs[0].id;
    std::string const evening = open.roster.programs[1].id;

    // Saves an order drawn from the seed as the next revision, and answers what would be sent to the coordinator.
    LanDrawCandidate draw(std::string const& program_id, char seed)
    {
        auto const saved = load_desktop_draw(competition, program_id).value();
        // Each call builds on the saved revision: the first expects 0, the next the number just
        // saved. The seed is one letter 64 times over, so equal letters give equal seeds.
        DesktopDrawProposal const proposal { .expected_revision = saved ? saved->revision : 0, .schedule = DesktopDrawSchedule { "09:00", 300, {} }, .seed = std::string(64, seed) };
        auto const preview = build_draw_preview(open.roster, program_id, saved, proposal).value();
        auto const draw = preview_draw_for_save(open.roster, program_id, saved, { preview.proposal, preview.token, "новый порядок", true }).value();
        EXPECT_TRUE(save_desktop_draw_revision(competition, program_id, draw));
        return build_lan_draw_candidate(competition, program_id, draw.revision).value();
    }
};

#include <gtest/gtest.h>

#include "database/WorkspaceDatabase.h"
#include "draw/DrawCoordination.h"
#include "platform/Clock.h"
#include "platform/Sealing.h"
#include "roster/RosterStore.h"
#include "support/RosterMaker.h"

namespace {

class DrawStore : public testing::Test {
protected:
    // A workspace that holds the roster.
    struct Workspace {
        OpenRoster open;
        Connection connection { Connection::open_in_memory().value() };

        Workspace(std::string exported_at, std::uint8_t key)
            : open { make_roster(RosterSketch { .exported_at = std::move(exported_at), .programs = { { .name = "Утро" }, { .name = "Вечер" } } }) }
        {
            open.key.fill(key);
            EXPECT_TRUE(run_workspace_migrations(connection, 0, workspace_schema_version));
            EXPECT_TRUE(store_roster_import(connection, open.roster.export_id, open.roster));
        }
    };

    static DesktopSavedDraw revision(std::uint32_t number, std::string token = "токен")
    {
        return { .revision = number, .proposal = { .expected_revision = number - 1 }, .token = std::move(token) };
    }

    Result<> save(DesktopSavedDraw const& draw) { return save_desktop_draw_revision(workspace.connection, workspace.open, morning, draw); }
    std::optional<DesktopSavedDraw> latest(std::string const& program) { return load_desktop_draw(workspace.connection, workspace.open, program).value(); }

    Workspace workspace { "2026-09-10T15:00:00Z", 1 };
    std::string const morning = workspace.open.roster.programs[0].id;
    std::string const evening = workspace.open.roster.programs[1].id;
};

}

TEST_F(DrawStore, AppendsTheNextRevisionOnly)
{
    EXPECT_FALSE(latest(morning));
    EXPECT_TRUE(save(revision(1)));
    EXPECT_TRUE(save(revision(1))); // sent twice
    EXPECT_EQ(save(revision(1, "другой")).error(), ErrorCode::draw_stale);
    EXPECT_EQ(save(revision(3)).error(), ErrorCode::draw_stale);
    EXPECT_TRUE(save(revision(2)));
    EXPECT_EQ(latest(morning), revision(2));
    EXPECT_FALSE(latest(evening));

    auto context = require_program_in_roster(workspace.connection, workspace.open.roster, morning).value();
    EXPECT_EQ(read_latest_draw_revision(workspace.connection, context, workspace.open.key, 1).value(), revision(1));
    EXPECT_FALSE(read_latest_draw_revision(workspace.connection, context, workspace.open.key, 3).value());
}

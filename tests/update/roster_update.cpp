/*
 * Tests how a workspace with an imported roster takes over a newer export of it. An Office holds a
 * database in memory, the open roster and the competition that joins them; newer() derives an
 * export that is acceptable as it stands, and the tests then alter the export or the workspace.
 * The path has two calls: preview_roster_update lists blockers and gives a token, and
 * update_roster_from_package takes that token and returns a separate database. The first tests
 * follow the token and the copied data, the later ones the blockers.
 */
#include <gmock/gmock.h>

#include <functional>

#include "coordination/ConfirmedOrders.h"
#include "database/WorkspaceTables.h"
#include "draw/DrawPreview.h"
#include "draw/DrawStore.h"
#include "draw/ProgramStarts.h"
#include "jumping/ProtocolJournal.h"
#include "results/Results.h"
#include "scores/ScoreJournal.h"
#include "support/EveryTable.h"
#include "support/RosterMaker.h"
#include "update/RosterUpdate.h"

namespace {

// Incoming packages are made under this code, while an Office imports its own under any_code. The
// first test can therefore see that the updated workspace carries the key of the new package and
// not the old one.
std::string const new_code = "ICEiIyQlJicoKSorLC0uLzAxMjM0NTY3ODk6Ozw9Pj8";

// The tests index into the roster made from this: entries[0] and entries[1] are the two starts of
// the first program, and entries[3] is the start of the third, whose start list comes with the
// roster in its draw. The pair Белова and Гранит rides in each of the three programs, so its
// performances differ by program alone.
constexpr std::string_view sketch = R"({ "programs": [
    { "name": "Шаг", "judges": [["C", "Орлова Вера"], ["H", "Ким Олег"], ["B", "Ершов Пётр"]], "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"]] },
    { "name": "Две фазы", "discipline": "show_jumping", "profile": "rider_kids_two_phase_b2", "judges": [["JURY", "Ким Олег"]], "starts": [["Белова", "Гранит"]] },
    { "name": "По списку", "startsAt": "2026-09-12T06:00:00Z", "minutesBetweenDrawnStarts": 6, "starts": [["Белова", "Гранит"]] }
] })";

// An export of the day after, which only adds a rider in a class of her own.
DesktopRoster newer(DesktopRoster roster)
{
    // A fresh id and a later time make this a newer export. The version of the roster stays as it
    // was, so a case that sets it lower is still reported as older in spite of the later time.
    roster.export_id = sketched_id("newer");
    roster.exported_at = "2026-09-11T15:00:00Z";
    auto& program = roster.programs[0];
    program.classes.push_back({ sketched_id("Дети"), "Дети" });
    roster.entries.push_back({ sketched_id("new entry"), program.id, program.classes.back().id, {}, sketched_id("Сомова"), "Сомова", sketched_id("Туман"), "Туман" });
    return roster;
}

// A workspace as an office would have it after importing a roster, with helpers that save draws,
// norms of time and results. A new one holds the roster and no work; work() adds the history whose
// survival is tested.
struct Office {
    explicit Office(DesktopRoster roster = make_roster(sketch))
    {
        // The roster goes through a package and back, so open.roster is what an import reads and
        // not the argument itself. Later comparisons and the stored import then rest on the same
        // content.
        auto package = make_roster_package(roster, any_code);
        open = open_desktop_roster_package(package, any_key).value();
        // SQLite keeps this setting per connection, not in the database, so it has to be switched
        // on here for the rows saved later to be checked.
        EXPECT_TRUE(execute_batch(database, "PRAGMA foreign_keys = ON"));
        EXPECT_TRUE(run_workspace_migrations(database, 0, workspace_schema_version));
        EXPECT_TRUE(store_roster_import(database, package, open.roster));
    }

    void draw(std::string const& program, std::uint32_t revision)
    {
        // Each save names the revision that it follows: revision 1 expects 0, revision 2 expects
        // 1. Calls for one program therefore have to count up from 1 without gaps.
        EXPECT_TRUE(save_desktop_draw_revision(competition, sketched_id(program), { .revision = revision, .proposal = { .expected_revision = revision - 1 }, .token = "токен" }));
    }

    void save_result(std::string const& program, DesktopResultSaveCommand const& command)
    {
        // The pair is fixed, as it starts in both programs for which work() saves results. The
        // assertion below leaves only this helper on failure; the calling test runs on.
        auto saved = save_desktop_result_entry(competition, sketched_id(program), sketched_performance_id(program, "Белова", "Гранит"), command);
        ASSERT_TRUE(saved) << saved.error().message;
    }

    void allow_times(std::uint32_t revision, std::string const& time)
    {
        EXPECT_TRUE(configure_jumping_results_setup(competition, sketched_id("Две фазы"), revision - 1, jumping::Timing::Electronic, { time, time }));
    }

    // With marks of one judge, two start orders, and a confirmed round under the second norms of time.
    void work()
    {
        draw("Шаг", 1);
        draw("Шаг", 2);
        allow_times(1, "40");
        // The round below has a time of 44.10, which is over the 40 of the first setup and within
        // the 45 of this one. Its result names setup revision 2, so an update that kept only the
        // first setup would not fit it.
        allow_times(2, "45");
        DesktopJumpPhase phase { "44.10", 0, 0, 0, false };
        save_result("Две фазы", { .expected_setup_revision = 2, .input = { DesktopResultInput::ShowJumping { { phase, phase }, DesktopJumpDecision {} } }, .paper_confirmed = true, .operator_name = "Анна" });
        // The mark is entered and then corrected, which gives two revisions of one result: "8"
        // expects revision 0 and becomes 1, "7.5" expects 1 and becomes 2. The other three
        // exercises stay empty, so the history also holds an unfinished sheet.
        for (auto mark : { "8", "7.5" }) {
            DesktopResultSheet sheet { sketched_id("Шаг: Ким Олег"), { { "exercise_01", mark }, { "exercise_02", {} }, { "exercise_03", {} }, { "exercise_04", {} } } };
            save_result("Шаг", { .expected_revision = mark[0] == '8' ? 0u : 1u, .input = { DesktopResultInput::Dressage { { sheet }, {} } } });
        }
        // So that the times of saving can be told apart from the time of the update.
        EXPECT_TRUE(execute_batch(database, "DROP TRIGGER local_draw_revision_no_update; UPDATE local_draw_revision SET recorded_at = 1000 + revision;"
                                            "DROP TRIGGER local_result_setup_update_before_results; UPDATE local_result_setup SET recorded_at = 900;"
                                            "DROP TRIGGER local_result_revision_no_update; UPDATE local_result_revision SET recorded_at = 2000 + revision"));
    }

    DesktopRosterUpdatePreview preview(DesktopRoster const& incoming)
    {
        // The incoming roster is packed under the new code on each call, and the workspace is only
        // read, so a test may ask for several previews of one Office.
        auto preview = preview_roster_update(competition, make_roster_package(incoming, new_code), new_code);
        EXPECT_TRUE(preview) << preview.error().message;
        return std::move(*preview);
    }

    // As "kind" or "kind of id".
    std::vector<std::string> blockers(DesktopRoster const& incoming)
    {
        std::vector<std::string> texts;
        for (auto const& [kind, id] : preview(incoming).blockers)
            texts.push_back(std::string(name_of(kind)) + (id ? " of " + *id : ""));
        return texts;
    }

    OpenRoster open;
    Connection database { Connection::open_in_memory().value() };
    // It is initialised before the constructor body assigns open, so it has to refer to the two
    // members and not copy them. The test that renames a program in open relies on the same. For
    // this reason it is declared last, and an Office has to stay where it was made.
    OpenCompetition competition { database, open };
};

// Gives one line for each saved draw, result and setup, made of its id, revision and time; the
// second draw of a program ends in "2 1002". UNION ALL keeps equal lines, so a row copied twice
// would show, and the sorting makes the order of insertion irrelevant.
std::vector<std::string> times(Connection& database)
{
    return query_all_rows(database,
        "SELECT program_id || revision || ' ' || recorded_at FROM local_draw_revision UNION ALL SELECT performance_id || revision || ' ' || recorded_at FROM local_result_revision"
        " UNION ALL SELECT program_id || revision || ' ' || recorded_at FROM local_result_setup ORDER BY 1",
        {}, &Row::column_text)
        .value();
}

// Serialises the whole main database, so two images are equal only if no byte of it changed. With
// flags of 0 SQLite hands out a copy from its own allocator, which is why sqlite3_free has to
// release it.
Bytes image(Connection& database)
{
    sqlite3_int64 size = 0;
    std::unique_ptr<unsigned char, decltype(&sqlite3_free)> bytes { sqlite3_serialize(database.handle(), "main", &size, 0), sqlite3_free };
    return { bytes.get(), bytes.get() + size };
}

}

TEST(RosterUpdate, TakesTheWholeHistoryOver)
{
    Office office;
    office.work();
    // Taken after the work and before the preview, so the comparison further down covers both
    // calls: neither may write to the workspace that is open.
    auto const before = image(office.database);
    auto const incoming = newer(office.open.roster);
    auto const package = make_roster_package(incoming, new_code);

    auto const preview = preview_roster_update(office.competition, package, new_code).value();
    EXPECT_TRUE(preview.blockers.empty());
    EXPECT_EQ(preview.added_entries, 1);
    EXPECT_EQ(preview.added_classes, 1);
    auto updated = update_roster_from_package(office.competition, package, new_code, preview.token).value();
    EXPECT_EQ(image(office.database), before);

    // The new database belongs with the new roster and key. Pairing it with office.open would
    // compare it with a roster that it does not hold.
    OpenCompetition in_update { updated.database, updated.open };
    EXPECT_EQ(updated.open.roster, incoming);
    EXPECT_EQ(encode_transfer_code(updated.open.key), new_code);
    // The stamps set in work() lie far in the past, 900 for setups, from 1001 for draws and from
    // 2001 for results. Rows stamped anew while being copied would differ here.
    EXPECT_EQ(times(updated.database), times(office.database));
    // The corrected dressage result has revision 2 and so the stamp 2000 + 2, the latest of the
    // saved ones. The update itself must not count as an entry.
    EXPECT_EQ(find_last_entry(updated.database), 2002);
    for (auto const& program : office.open.roster.programs)
        EXPECT_EQ(load_desktop_draw(in_update, program.id).value(), load_desktop_draw(office.competition, program.id).value());
    for (std::string const program : { "Шаг", "Две фазы" }) {
        auto history = [&](OpenCompetition& competition) {
            return load_result_history(competition, sketched_id(program), sketched_performance_id(program, "Белова", "Гранит")).value();
        };
        // Two empty histories would be equal as well, so the comparison below says something only
        // after this check.
        EXPECT_FALSE(history(office.competition).empty());
        EXPECT_EQ(history(in_update), history(office.competition));
    }
    EXPECT_EQ(load_desktop_results(in_update, sketched_id("Две фазы")).value().jumping_setup->revision, 2);
    // The two starts of the sketch and the added rider.
    EXPECT_EQ(load_desktop_results(in_update, sketched_id("Шаг")).value().rows.size(), 3);

    // Left behind is only what the computers of an office tell each other: an update waits until they agree.
    std::vector<std::string> const left_behind {
        "local_draw_lan_confirmed", "local_draw_lan_coordinator", "local_draw_lan_failover", "local_draw_lan_lease", "local_draw_lan_line",
        "local_draw_lan_rearm", "local_draw_lan_receipt", "local_draw_lan_return", "local_draw_lan_return_request",
        "local_jumping_operation", "local_jumping_replica", "local_jumping_review", "local_managed_draw_web", "local_score_operation", "local_score_replica"
    };
    // Works from the empty tables: one that is empty after the update has to be on the list above.
    // A table that a later migration adds thus fails here until it is both filled in work() and
    // copied, or is listed as left behind.
    for (auto const& table : list_empty_tables(updated.database)) {
        EXPECT_TRUE(std::ranges::count(left_behind, table))
            << "An update loses what is in " << table << ". Copy it in update_roster_from_package, and fill it in work() above.";
    }
}

TEST(RosterUpdate, IsOnlyMadeOfWhatWasPreviewed)
{
    Office office;
    auto const package = make_roster_package(newer(office.open.roster), new_code);
    auto update = [&](std::string const& token) { return update_roster_from_package(office.competition, package, new_code, token); };
    auto const token = preview_roster_update(office.competition, package, new_code).value().token;
    auto capitals = token;
    // The token has to match character for character, so the same digits in capitals are already
    // refused. The parameter is an unsigned char because toupper is undefined for negative values.
    std::ranges::transform(capitals, capitals.begin(), [](unsigned char digit) { return std::toupper(digit); });
    EXPECT_EQ(update(capitals).error(), ErrorCode::roster_conflict);
    EXPECT_TRUE(update(token));
    // The successful update left the office unchanged, so its token would be accepted once more.
    // This draw is what makes it stale.
    office.draw("Шаг", 1);
    EXPECT_EQ(update(token).error(), ErrorCode::roster_conflict);

    auto const same = make_roster_package(office.open.roster, new_code);
    // The unchanged roster is blocked, but its preview still returns a token. That token fits the
    // state of the workspace exactly, so the conflict below comes from the blockers alone.
    auto const blocked = preview_roster_update(office.competition, same, new_code).value();
    EXPECT_EQ(update_roster_from_package(office.competition, same, new_code, blocked.token).error(), ErrorCode::roster_conflict);

    // The workspace no longer holds what is open.
    office.open.roster.programs[0].name = "Рысь";
    // The preview fails as a whole here and lists no blockers, since a comparison with a roster
    // that differs from the stored one would mean nothing.
    EXPECT_EQ(preview_roster_update(office.competition, package, new_code).error(), ErrorCode::roster_conflict);
}

// The rows belong to another package, so that only the token sees them.
TEST(RosterUpdate, LooksAtEveryTable)
{
    Office office;
    auto const incoming = newer(office.open.roster);
    std::vector<std::string> const roster_tables { "local_operation", "local_roster_import", "local_workspace" };
    auto const package = make_roster_package(incoming, new_code);
    auto const token = preview_roster_update(office.competition, package, new_code).value().token;
    // The filler rows need not point at rows that exist, which SQLite would refuse while foreign
    // keys are enforced.
    EXPECT_TRUE(execute_batch(office.database, "PRAGMA foreign_keys = OFF"));
    fill_every_table(office.database, "zeroblob(32)");
    // The condition holds when the token is still the one from before the filling, so the result
    // names tables whose content the token leaves out. The operations of scores and jumping and
    // the jumping reviews must not turn up in it: an update does not copy them, but an entry there
    // has to make the token stale.
    auto const unseen = list_tables_where(office.database, roster_tables, [&](Connection& database) {
        OpenCompetition competition { database, office.open };
        return preview_roster_update(competition, package, new_code).value().token == token;
    });

    // What people enter after the preview must not be lost.
    EXPECT_THAT(unseen,
        testing::ElementsAre("local_draw_lan_confirmed", "local_draw_lan_coordinator", "local_draw_lan_failover", "local_draw_lan_lease", "local_draw_lan_line",
            "local_draw_lan_rearm", "local_draw_lan_receipt", "local_draw_lan_return", "local_draw_lan_return_request", "local_jumping_replica",
            "local_managed_draw_web", "local_score_replica"));
}

TEST(RosterUpdate, ListsWhatStandsInItsWay)
{
    using Roster = DesktopRoster;
    struct Case {
        // Applied to what newer() returns, not to the open roster. The first case changes nothing
        // and so shows that this export has no blockers of its own.
        std::function<void(Roster&)> change;
        std::vector<std::string> blockers;
    };
    Office office;
    // The expected ids are read from this roster, which stays as it is, since a change may rename
    // or erase entries in its own copy.
    auto const& current = office.open.roster;
    auto const& walk = current.programs[0];
    std::string const of_walk = " of " + walk.id;
    std::string const of_new_entry = " of " + sketched_id("new entry");

    // Harmless differences, such as another order of the judges, stand beside real ones, and one
    // export may gather several blockers. The last two cases concern the start list that comes
    // with the third program: another number names the performance, while a list that is gone
    // names the performance and the program too.
    for (auto const& [change, expected] : std::vector<Case> {
             { [](Roster&) {}, {} },
             { [](Roster& roster) { std::ranges::reverse(roster.programs[0].judging->assignments); }, {} },
             { [&](Roster& roster) { roster = current; }, { "older_export", "no_additions" } },
             { [](Roster& roster) { roster.competition.roster_version = "0"; }, { "older_export" } },
             { [](Roster& roster) { roster.competition.roster_version = "10"; }, {} },
             { [](Roster& roster) { roster.competition.name = "Кубок лета", roster.core_version = "9.9.9"; }, { "competition of " + current.competition.id, "core_version" } },
             { [](Roster& roster) { roster.programs.push_back({ .id = sketched_id("Рысь"), .test_id = sketched_id("Рысь"), .day = "2026-09-12" }); }, { "programs" } },
             { [](Roster& roster) { roster.programs[0].arena = "Поле", roster.programs[0].judging->revision = 2, roster.programs[0].classes[0].is_team = true; },
                 { "program" + of_walk, "judging" + of_walk, "classes of " + walk.classes[0].id } },
             { [](Roster& roster) { roster.entries[0].horse_name = "Гранит II", roster.entries.erase(roster.entries.begin() + 1); },
                 { "entry of " + current.entries[0].id, "entry of " + current.entries[1].id } },
             // The added entry claims a performance that another has,
             { [](Roster& roster) {
                  auto& added = roster.entries.back();
                  // The last entry is the one that newer() added. It takes over rider, horse and
                  // performance of the first start, but in a class of its own.
                  added.athlete_id = roster.entries[0].athlete_id, added.horse_id = roster.entries[0].horse_id, added.performance_id = roster.entries[0].performance_id;
              },
                 { "existing_performance" + of_new_entry } },
             // or rides a third time for the pair, so that nobody could tell the starts.
             { [](Roster& roster) {
                  auto& added = roster.entries.back();
                  // The pair alone is taken over here and the added entry names no performance, so
                  // nothing tells which start it means.
                  added.athlete_id = roster.entries[0].athlete_id, added.horse_id = roster.entries[0].horse_id;
              },
                 { "existing_performance" + of_new_entry } },
             { [](Roster& roster) { roster.programs[2].draw->items[0].start_number = "7"; }, { "incoming_start of " + current.entries[3].performance_id.value() } },
             { [](Roster& roster) { roster.programs[2].draw.reset(); }, { "incoming_start of " + current.entries[3].performance_id.value(), "imported_starts of " + current.programs[2].id } },
         }) {
        auto incoming = newer(current);
        change(incoming);
        auto sorted = office.blockers(incoming);
        // The order does not count, but the match is one to one, so a blocker reported twice fails
        // as well.
        EXPECT_THAT(sorted, testing::UnorderedElementsAreArray(expected));
    }
}

// A pair without a prepared performance has one derived from its names. Once the organiser prepares another for it, the
// saved results would belong to nobody.
TEST(RosterUpdate, KeepsThePerformancesOfKnownPairs)
{
    auto roster = make_roster(sketch);
    roster.entries[0].performance_id.reset();
    roster.programs[0].classes[0].is_team = true;
    // The roster has to be changed before this line: the preview refuses an open roster that
    // differs from the stored one, as a test above shows.
    Office office(roster);
    auto incoming = newer(office.open.roster);
    auto& added = incoming.entries.back();
    // The same pair is added as in the table above, where it was blocked. Here its first entry has
    // no prepared performance and rides in a team class, and the addition is accepted.
    added.athlete_id = roster.entries[0].athlete_id;
    added.horse_id = roster.entries[0].horse_id;
    EXPECT_THAT(office.blockers(incoming), testing::ElementsAre()); // joins the known start
    added.performance_id = sketched_id("prepared");
    EXPECT_THAT(office.blockers(incoming), testing::ElementsAre("existing_performance of " + added.id));

    // Neither may a ride in another program take the derived one.
    auto const starts = collect_program_starts(office.open.roster, office.open.roster.programs[0]).value();
    // The derived performance stands nowhere in the roster, so it is looked up among the collected
    // starts by the rider, who has one start in this program.
    auto const known = std::ranges::find(starts, Uuid::parse(added.athlete_id).value(), &DrawStart::athlete_id);
    // Naming the derived performance outright is accepted, since it is the one that this pair has
    // in this program anyway.
    added.performance_id = known->performance_id.to_string();
    EXPECT_THAT(office.blockers(incoming), testing::ElementsAre());
    // Class and program move together, as a class belongs to one program. Белова already rides
    // Гранит in the second program, so the other horse makes a new pair there, and the only thing
    // left to object to is the performance borrowed from the first program.
    added.program_id = incoming.programs[1].id;
    added.class_id = incoming.programs[1].classes[0].id;
    added.horse_id = sketched_id("Туман");
    EXPECT_THAT(office.blockers(incoming), testing::ElementsAre("existing_performance of " + added.id));
}

TEST(RosterUpdate, WaitsUntilTheComputersOfTheOfficeAgree)
{
    Office office;
    auto const incoming = newer(office.open.roster);
    auto const& walk = office.open.roster.programs[0];
    // Shows that nothing is in the way at first, so the three blockers at the end come from the
    // steps between.
    EXPECT_THAT(office.blockers(incoming), testing::ElementsAre());

    // A mark from elsewhere that no saved result has.
    auto marks = ScoreJournal::open(office.competition).value();
    // The judge is named here by the id of the person, while the sheet in work() has the id made
    // from program and name together.
    MarkKey mark { Uuid::parse(sketched_performance_id("Шаг", "Белова", "Гранит")).value(), Uuid::parse(walk.judging->id).value(), Uuid::parse(sketched_id("Ким Олег")).value(), "exercise_01" };
    EXPECT_TRUE(append_local_score_operations(marks, { { mark, 8000 } }));

    // A protocol that this computer has not adopted.
    Office other;
    // Both offices are made from the same sketch and share their ids, so the operations that this
    // one logs while saving its round fit the journal of the first.
    other.work();
    auto protocols = read_jumping_log_state(office.competition).value();
    auto const others = read_jumping_log_state(other.competition).value();
    for (auto const& [_, operation] : others.journal.log().operations)
        EXPECT_TRUE(protocols.journal.add(operation));

    // The digest is taken from the stored import, so these rows count as belonging to the open
    // package. The printf calls give 36 digits, the length of a UUID as text.
    EXPECT_TRUE(execute_batch(office.database, "INSERT INTO local_draw_lan_line SELECT 1, package_digest, printf('%036d', 1) FROM local_roster_import;"
                                               "INSERT INTO local_draw_lan_coordinator SELECT 1, package_digest, printf('%036d', 2) FROM local_roster_import"));
    // Here the order does count: the shared draw comes first, then the programs in the order of
    // the roster. One blocker does not hide the others.
    EXPECT_THAT(office.blockers(incoming), testing::ElementsAre("lan_draw", "pending_scores of " + walk.id, "pending_jumping of " + office.open.roster.programs[1].id));
}

TEST(RosterUpdate, WaitsForWhoeverSharesTheStartOrders)
{
    std::string const line = "00000000-0000-4000-8000-000000000001";
    std::string const other_line = "00000000-0000-4000-8000-000000000002";
    auto const run = [](Office& office, std::string const& statement) { EXPECT_TRUE(execute_batch(office.database, statement)); };
    // Takes a draw through preview and saving, then stores it as confirmed by the given
    // coordinator. The snapshot carries the token of the saved revision, so the two agree, and the
    // fixed seed gives the same order on each run.
    auto const confirm = [&](Office& office, std::string const& coordinator) {
        auto const program = sketched_id("Шаг");
        auto const preview = build_draw_preview(office.open.roster, program, {}, { .schedule = DesktopDrawSchedule { "09:00", 300, {} }, .seed = std::string(64, 'a') }).value();
        auto const draw = preview_draw_for_save(office.open.roster, program, {}, { preview.proposal, preview.token }).value();
        EXPECT_TRUE(save_desktop_draw_revision(office.competition, program, draw));
        EXPECT_TRUE(store_confirmed_snapshot(office.competition, { program, { coordinator, 1, draw.token }, draw.proposal, draw.list }));
    };
    // Makes this office the coordinator of its own draw: its line and the snapshot carry the same
    // id. The receipts are selected from the saved revisions, so they have to come after
    // confirm(), or none would be inserted.
    auto const coordinate = [&](Office& office) {
        run(office, "INSERT INTO local_draw_lan_line SELECT 1, package_digest, '" + line + "' FROM local_roster_import");
        confirm(office, line);
        run(office, "INSERT INTO local_draw_lan_receipt SELECT 1, package_digest, program_id, printf('%036d', 3), randomblob(32), randomblob(32), 1 FROM local_draw_revision");
    };
    struct Case {
        char const* what;
        std::function<void(Office&)> has;
        bool waits;
    };
    // An order confirmed under the office's own line holds up nothing by itself. It does once a
    // coordinator runs or a reserve is set, and so does an order from a line that is not its own.
    Case const cases[] {
        { "an order from another coordinator", [&](Office& office) { confirm(office, other_line); }, true },
        { "one that it has confirmed alone", coordinate, false },
        { "that, and the coordinator runs", [&](Office& office) {
             coordinate(office);
             run(office, "INSERT INTO local_draw_lan_coordinator SELECT 1, package_digest, printf('%036d', 2) FROM local_roster_import");
         },
            true },
        { "that, and a reserve", [&](Office& office) {
             coordinate(office);
             run(office, "INSERT INTO local_draw_lan_failover SELECT 1, package_digest, 'proxied', coordinator_id, printf('%036d', 4), hex(randomblob(32)) FROM local_draw_lan_line");
         },
            true },
    };
    for (auto const& [what, has, waits] : cases) {
        // A fresh workspace for each case, since the rows of one would decide the next.
        Office office;
        has(office);
        EXPECT_EQ(office.blockers(newer(office.open.roster)), waits ? std::vector<std::string> { "lan_draw" } : std::vector<std::string> {}) << what;
    }
}

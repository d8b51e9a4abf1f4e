/*
 * Lets several computers of an office agree on start orders over the local network. One of them
 * runs a coordinator; a station draws an order, previews it there under a lease and confirms it,
 * and the others poll for what was confirmed and keep it. Most tests are about a change of
 * coordinator: when the operator is asked, which order holds until then, and what a restored
 * backup brings along. The last two kill a process at many moments and check that each step has
 * happened wholly or not at all.
 */
#include <gtest/gtest.h>

#include "commands/Secretary.h"
#include "coordination/FollowedCoordinator.h"
#include "database/Query.h"
#include "platform/Files.h"

using namespace std::chrono_literals;

TEST(CoordinationCommands, LeadFromADrawToTheSameListEverywhere)
{
    // The network is declared before the programs here and in the tests below, and so it outlives
    // them.
    OfficeNetwork const network;
    TestProgram office;
    TestProgram station;
    EXPECT_EQ(office.call("get_desktop_draw_lan_status"), json::Value());
    EXPECT_EQ(office.refusal("start_desktop_draw_lan", { { "address", "10.0.0.1" } }), "draw_locked");
    // The address may not have a port. This is noticed before the missing competition, which the
    // line above was refused for.
    EXPECT_EQ(office.refusal("start_desktop_draw_lan", { { "address", "10.0.0.1:47652" } }), "draw_input_invalid");
    Secretary { office }.open_competition();
    Secretary { station }.open_competition();
    EXPECT_EQ(office.call("get_desktop_draw_lan_failover_state"), json::parse(R"({"protectedPrimary":false,"reserve":"none","awaitingReturn":false,"retired":false,"returned":false,"rearming":false})").value());

    // Spaces around the address do no harm.
    auto const coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", " 10.0.0.1 " } });
    EXPECT_EQ(office.call<DrawLanEndpoint>("get_desktop_draw_lan_status"), coordinator);
    EXPECT_EQ(station.call("poll_desktop_draw_lan_confirmed", at(coordinator)), json::Value());

    auto const revision = Secretary { station }.draw('a');
    // The station has only just saved this revision, so the next number doesn't exist yet.
    EXPECT_EQ(station.refusal("preview_desktop_draw_lan", at(coordinator, { { "revision", revision + 1 } })), "draw_revision_not_found");
    auto const lease_id = text_at(station.call("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId");
    // A lease that was given back must not stand in the way of the next preview of the same
    // revision.
    EXPECT_EQ(text_at(station.call("release_desktop_draw_lan", at(coordinator, { { "leaseId", lease_id } })), "kind"), "released");
    auto const next_lease_id = text_at(station.call("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId");
    EXPECT_EQ(text_at(station.call("confirm_desktop_draw_lan", at(coordinator, { { "revision", revision }, { "leaseId", next_lease_id }, { "reason", "готово" } })), "kind"), "saved");

    auto const confirmed = station.call<DesktopDrawLanConfirmed>("poll_desktop_draw_lan_confirmed", at(coordinator));
    // The coordinator counts its confirmed orders itself, beginning with 1, whatever number the
    // draw has on the station.
    EXPECT_EQ(confirmed.revision, 1);
    auto const saved = office.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", morning } });
    EXPECT_EQ(confirmed.list, saved.current);
    EXPECT_EQ(confirmed.settings, saved.settings);
    EXPECT_EQ(station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(), 1);

    office.call("stop_desktop_draw_lan");
    EXPECT_EQ(office.call("get_desktop_draw_lan_status"), json::Value());
    EXPECT_EQ(station.refusal("poll_desktop_draw_lan_confirmed", at(coordinator)), "draw_unavailable");
    // The station keeps what it has received, so the list can still be read when the coordinator
    // no longer answers.
    EXPECT_EQ(station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(), 1);
}

namespace {

// "done", the code of the refusal, or "asks" where the operator may decide that the orders of another coordinator go.
std::string try_call(TestClient& page, std::string const& name, TestClient::Arguments arguments, bool replace = false)
{
    if (replace)
        arguments.emplace("replaceOrders", true);
    // A refusal is an expected outcome here, so the answer is taken as it comes.
    auto const answer = page.start(name, std::move(arguments)).get();
    if (answer.ok)
        return "done";
    auto const refusal = json::parse(answer.json).value();
    auto const code = text_at(refusal, "code");
    // The field is searched in the text of the whole refusal, written without spaces. Any other
    // refusal gives its code, so a test can tell a question from a failure.
    return answer.json.find("\"replaceOrders\":true") == std::string::npos ? code : "asks";
}

}

// On the day before, somebody has started a coordinator on a station.
TEST(CoordinationCommands, LeaveAWrongCoordinatorWhenTheOperatorAgrees)
{
    OfficeNetwork const network;
    TestProgram office;
    TestProgram wrong;
    TestProgram station;
    for (auto* page : { &office, &wrong, &station })
        Secretary { *page }.open_competition();
    // Counts the confirmed orders that the station keeps, to see whether a question alone has
    // already changed something.
    auto const received = [&] { return station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(); };
    TestClient::Arguments const office_address { { "address", "10.0.0.1" } };
    TestClient::Arguments const wrong_address { { "address", "10.0.0.2" } };
    TestClient::Arguments const station_address { { "address", "10.0.0.3" } };

    auto const by_mistake = wrong.call<DrawLanEndpoint>("start_desktop_draw_lan", wrong_address);
    EXPECT_EQ(Secretary { station }.confirm(by_mistake, 'a'), 1);
    // The computer polls its own coordinator, as its page does, and so holds the order both as
    // coordinator and as follower.
    wrong.call("poll_desktop_draw_lan_confirmed", at(by_mistake));
    wrong.call("stop_desktop_draw_lan");
    EXPECT_EQ(try_call(wrong, "start_desktop_draw_lan", wrong_address), "done") << "it has only orders of its own";
    wrong.call("stop_desktop_draw_lan");

    // The right one has confirmed nothing yet.
    auto coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", office_address);
    // Going over to a coordinator without orders would lose the one that was received. So the
    // operator is asked, and the order stays until he agrees.
    EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator)), "asks");
    EXPECT_EQ(received(), 1);
    EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator), true), "done");
    EXPECT_EQ(received(), 0);
    // The station has no orders left at this point, and yet it can't become a coordinator unasked,
    // because it follows one.
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "asks") << "it follows a coordinator without orders";

    // Or it has.
    EXPECT_EQ(Secretary { station }.confirm(coordinator, 'b'), 1);
    EXPECT_EQ(try_call(wrong, "poll_desktop_draw_lan_confirmed", at(coordinator)), "asks");
    EXPECT_EQ(try_call(wrong, "poll_desktop_draw_lan_confirmed", at(coordinator), true), "done");
    // Agreeing once is enough: from now on this computer follows the new coordinator.
    EXPECT_EQ(try_call(wrong, "poll_desktop_draw_lan_confirmed", at(coordinator)), "done");
    office.call("stop_desktop_draw_lan");
    // The coordinator has been stopped, but those who followed it are still bound to its orders.
    for (auto* page : { &wrong, &station })
        EXPECT_EQ(try_call(*page, "start_desktop_draw_lan", wrong_address), "asks");

    // The operator wants another coordinator after all.
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address, true), "done");
    EXPECT_EQ(received(), 0);
    // Its own coordinator is running already. After the stop below it starts again without a
    // question, since there is nothing of another one to replace.
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "draw_lan_busy");
    station.call("stop_desktop_draw_lan");
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "done");
    station.call("stop_desktop_draw_lan");

    // It has heard nothing of its coordinator since the competition was opened.
    station.call("keep_desktop_draw_lan_coordinator", { { "coordinator", json::to_value(DrawLanAccess { "10.0.0.1", coordinator.code }) } });
    // Knowing where a coordinator is counts as following it, even before any order has come from
    // there.
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "asks");
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address, true), "done");
    station.call("stop_desktop_draw_lan");
    EXPECT_EQ(try_call(station, "start_desktop_draw_lan", station_address), "done");

    // Its page has not noticed yet, and asks the one that it has followed.
    coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", office_address);
    // The station still runs its own coordinator, and while it does, not even the consent of the
    // operator makes it follow another one.
    EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator), true), "draw_locked");
    EXPECT_EQ(received(), 0);
}

namespace {

// The start order that holds on this computer.
DesktopDrawList order_in_force(TestClient& page, std::string const& program_id = morning)
{
    auto const draw = page.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", program_id } });
    // What the office has in force goes before the latest draw of this computer. If there is
    // neither, the test fails here, because every caller expects an order.
    return draw.office && draw.office->in_force ? draw.office->in_force->list : draw.current.value();
}

// As the page of a computer does that follows the coordinator, or is it. Answers whether the operator was asked.
bool follow(TestClient& page, DrawLanEndpoint const& coordinator)
{
    bool is_asked = false;
    // Each program is polled by itself, and a question about one of them is enough for the answer
    // to be true.
    for (auto const& program : { morning, evening }) {
        auto const answer = try_call(page, "poll_desktop_draw_lan_confirmed", at(coordinator, { { "programId", program } }));
        is_asked |= answer == "asks";
        // Polls a second time in any case, with the consent only if there was a question. So both
        // programs are settled when this returns.
        EXPECT_EQ(try_call(page, "poll_desktop_draw_lan_confirmed", at(coordinator, { { "programId", program } }), answer == "asks"), "done");
    }
    return is_asked;
}

// What the question before a start, or another step, says: "adopting Вечер, replacing Утро Вечер, vanishing Вечер".
std::string read_changes(TestClient& page, TestClient::Arguments const& arguments, std::string const& step = "start_desktop_draw_lan")
{
    auto const refusal = json::parse(page.start(step, arguments).get().json).value();
    auto const* changes = refusal.find("changes");
    // Covers a step that succeeded as well as a refusal for another reason.
    if (!changes)
        return "no question";
    std::string text;
    for (auto const* change : { "adopting", "replacing", "vanishing" }) {
        auto const* named = changes->find(change);
        if (!named)
            continue;
        // A kind of change is named even when its list is empty. An empty list for adopting and
        // the morning for replacing read "adopting, replacing Утро", and a kind that is absent is
        // left out.
        text += (text.empty() ? "" : ", ") + std::string(change);
        auto const programs = json::read<std::vector<std::string>>(json::write(*named)).value();
        for (auto const& id : programs)
            text += id == morning ? " Утро" : " Вечер";
    }
    return text;
}

}

TEST(CoordinationCommands, GoOnWithAllOrdersOfTheOfficeWhereTheCoordinatorBreaks)
{
    OfficeNetwork const network;
    TestProgram office;
    TestProgram mistaken; // has coordinated in the morning
    TestProgram restored; // comes from a backup of the coordinator
    TestProgram station;
    TestClient::Arguments const mistaken_address { { "address", "10.0.0.2" } };
    TestClient::Arguments const restored_address { { "address", "10.0.0.3" } };
    // Starts a coordinator that takes over the orders of the former one, and lets every computer
    // follow it. The others must be asked exactly once, and the one that runs it not at all.
    auto const take_place = [&](TestProgram& page, TestClient::Arguments address) {
        address.emplace("adoptOrders", true);
        auto const coordinator = page.call<DrawLanEndpoint>("start_desktop_draw_lan", address);
        for (auto* computer : { &mistaken, &restored, &station })
            EXPECT_EQ(follow(*computer, coordinator), computer != &page);
        return coordinator;
    };

    for (auto* page : { &office, &mistaken, &station })
        Secretary { *page }.open_competition();
    auto const by_mistake = mistaken.call<DrawLanEndpoint>("start_desktop_draw_lan", mistaken_address);
    Secretary { mistaken }.confirm(by_mistake, 'a');
    Secretary { mistaken }.confirm(by_mistake, 'b');
    // The evening is confirmed only here, by the mistaken coordinator, and then drawn anew without
    // being confirmed. The right coordinator never hears of either.
    Secretary { mistaken, evening }.confirm(by_mistake, 'c');
    mistaken.call("stop_desktop_draw_lan");
    Secretary { mistaken, evening }.draw('d');

    // The office begins with the very order that was confirmed first by mistake.
    auto coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
    Secretary { office }.confirm(coordinator, 'a');
    auto const backup = read_saved_file(office.call<SavedFileLocation>("save_desktop_backup"));
    // The backup is taken while the coordinator runs and has confirmed one order, and this
    // computer knows the competition from nowhere else.
    restored.epoch = text_at(restored.call("restore_workspace_slot", {}, { { "x-trevalon-transfer-code", any_code } }, backup), "epoch");
    // Only this computer has orders of another coordinator. The restored one has the orders of
    // this very coordinator, and the station has none.
    EXPECT_TRUE(follow(mistaken, coordinator));
    EXPECT_FALSE(follow(restored, coordinator));
    EXPECT_FALSE(follow(station, coordinator));
    restored.call("keep_desktop_draw_lan_coordinator", { { "coordinator", json::to_value(DrawLanAccess { "10.0.0.1", coordinator.code }) } });
    // A draw of its own that is not confirmed. It must not push aside the order of the office when
    // the coordinator is gone.
    Secretary { restored }.draw('b');
    office.call("stop_desktop_draw_lan");
    auto of_morning = order_in_force(office);
    for (auto* page : { &mistaken, &restored, &station })
        EXPECT_EQ(order_in_force(*page), of_morning);

    // No program is named, although the computer has drawn another order for the morning: what
    // holds in the office would stay as it is.
    EXPECT_EQ(read_changes(restored, restored_address), "adopting, replacing");
    coordinator = take_place(restored, restored_address);
    restored.call("stop_desktop_draw_lan");
    for (auto* page : { &mistaken, &restored, &station })
        EXPECT_EQ(order_in_force(*page), of_morning);

    // The day goes on, and nobody is asked again.
    coordinator = restored.call<DrawLanEndpoint>("start_desktop_draw_lan", restored_address);
    // All of them have gone over to this computer before, so starting it again is no change of
    // coordinator.
    for (auto* page : { &mistaken, &restored, &station })
        EXPECT_FALSE(follow(*page, coordinator));
    Secretary { station }.confirm(coordinator, 'e');
    // The order 'e' is confirmed after the change, so this computer has to receive it before the
    // coordinator stops, or it couldn't carry it on.
    follow(mistaken, coordinator);
    of_morning = order_in_force(station);

    // The next one breaks.
    restored.call("stop_desktop_draw_lan");
    // Now both programs are named. For the evening there is nothing but what this computer had
    // itself, since neither of the coordinators after it confirmed an order for it.
    EXPECT_EQ(read_changes(mistaken, mistaken_address), "adopting Вечер, replacing Утро Вечер");
    take_place(mistaken, mistaken_address);
    for (auto* page : { &mistaken, &restored, &station }) {
        EXPECT_EQ(order_in_force(*page), of_morning);
        // The evening of the new coordinator has reached the others too, though they had none
        // before.
        EXPECT_EQ(order_in_force(*page, evening), order_in_force(mistaken, evening));
    }
}

TEST(CoordinationCommands, KeepTheOrderOfEachProgramUntilTheNextCoordinatorHasAnsweredForIt)
{
    OfficeNetwork const network;
    TestProgram office;
    TestProgram wrong;
    TestProgram station;
    for (auto* page : { &office, &wrong, &station })
        Secretary { *page }.open_competition();
    auto const by_mistake = wrong.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.2" } });
    Secretary { station }.confirm(by_mistake, 'a');
    Secretary { wrong, evening }.confirm(by_mistake, 'b');
    // Brings the station the evening order as well, which was drawn and confirmed on the other
    // computer. Its own draws contain only the morning.
    follow(station, by_mistake);
    auto const of_evening = order_in_force(station, evening);

    auto const coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
    // Reads the question that the poll for one program would put, without agreeing to it, so it
    // can be repeated after each step.
    auto const changes_of = [&](std::string const& program) {
        return read_changes(station, at(coordinator, { { "programId", program } }), "poll_desktop_draw_lan_confirmed");
    };
    // The new coordinator has nothing yet. For the morning the station falls back on its own draw,
    // which is the same order. For the evening it has no draw, so that order would vanish.
    EXPECT_EQ(changes_of(morning), "adopting, replacing") << "the same order is saved here";
    EXPECT_EQ(changes_of(evening), "adopting, replacing Вечер, vanishing Вечер") << "there is no other";
    Secretary { office, evening }.confirm(coordinator, 'b');
    // The new coordinator has confirmed the same evening order, so nothing changes for that
    // program any more. For the morning it then confirms a different one, and the question names
    // it.
    EXPECT_EQ(changes_of(evening), "adopting, replacing");
    Secretary { office }.confirm(coordinator, 'c');
    EXPECT_EQ(changes_of(morning), "adopting, replacing Утро");

    // The coordinator goes after its first answer.
    EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator), true), "done");
    office.call("stop_desktop_draw_lan");
    EXPECT_EQ(order_in_force(station), order_in_force(office));
    // Only the morning has been answered for. The evening keeps the order of the former
    // coordinator, because the new one went away before it was asked.
    EXPECT_EQ(order_in_force(station, evening), of_evening);
    EXPECT_EQ(station.call<std::vector<DesktopDrawLanConfirmed>>("list_desktop_draw_lan_confirmed").size(), 2);

    auto const restarted = office.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
    // The evening is still open, so there is one more question, and then no other.
    EXPECT_TRUE(follow(station, restarted));
    EXPECT_FALSE(follow(station, restarted));
}

// Somebody has put back an older copy of its folder, which knows less than the others.
TEST(CoordinationCommands, TakeNoOrderBackInSilenceWhereTheCoordinatorHasLostIt)
{
    OfficeNetwork const network;
    TemporaryFolder const folder;
    TemporaryFolder const older;
    TestProgram station;
    TestProgram colleague;
    for (auto* page : { &station, &colleague })
        Secretary { *page }.open_competition();
    // The office is a process of its own on a folder, so that it can be closed, copied and started
    // again from the copy.
    auto const start = [](TestProcess& office, std::string const& open) {
        office.call(open, roster_file());
        return office.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
    };
    {
        TestProcess office { folder.path };
        Secretary { station }.confirm(start(office, "import_desktop_roster"), 'a');
        // Closed in good order before the folder is copied, so that the copy is a complete state
        // in which only 'a' is confirmed.
        EXPECT_TRUE(office.close());
    }
    std::filesystem::copy(folder.path, older.path, std::filesystem::copy_options::recursive);
    {
        TestProcess office { folder.path };
        Secretary { station }.confirm(start(office, "import_desktop_roster"), 'b');
    }

    TestProcess office { older.path };
    auto const coordinator = start(office, "import_desktop_roster");
    auto const latest = order_in_force(station);
    // The copy knows one order and the station two. The first pass adds nothing, 'c' brings the
    // coordinator to two and 'd' to three. So the question may not depend on the number alone, or
    // the station would give up 'b' in silence as soon as the count has caught up.
    for (char const seed : { '-', 'c', 'd' }) {
        if (seed != '-')
            Secretary { colleague }.confirm(coordinator, seed);
        EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator)), "asks");
        // Asking has changed nothing: the station still goes by the order that the coordinator has
        // lost.
        EXPECT_EQ(order_in_force(station), latest);
    }
    EXPECT_EQ(try_call(station, "poll_desktop_draw_lan_confirmed", at(coordinator), true), "done");
    EXPECT_EQ(order_in_force(station), order_in_force(colleague));
    EXPECT_FALSE(follow(station, coordinator));
}

TEST(CoordinationCommands, AskOnceWhereABackupHasBroughtACoordinator)
{
    OfficeNetwork const network;
    TestProgram desk;
    Secretary { desk }.open_competition();
    TestClient::Arguments const address { { "address", "10.0.0.1" } };
    Secretary { desk }.confirm(desk.call<DrawLanEndpoint>("start_desktop_draw_lan", address), 'a');
    desk.call("stop_desktop_draw_lan");
    EXPECT_EQ(try_call(desk, "start_desktop_draw_lan", address), "done") << "nobody is asked each morning";
    desk.call("stop_desktop_draw_lan");
    auto const of_trial = order_in_force(desk);
    // Takes a new backup of the desk each time, so it contains what was drawn there last. Only a
    // restore into a slot answers with an epoch, and in the data folder the page goes on without
    // one.
    auto const restore_here = [&](TestProgram& page, char const* restore) {
        auto const slot = page.call(restore, {}, { { "x-trevalon-transfer-code", any_code } }, read_saved_file(desk.call<SavedFileLocation>("save_desktop_backup")));
        if (slot.find("epoch"))
            page.epoch = text_at(slot, "epoch");
    };
    TestProgram spare;
    // This backup was made before the draw 'b', when the confirmed order was also the latest. So
    // the question names no program.
    restore_here(spare, "restore_workspace_slot");
    EXPECT_EQ(read_changes(spare, address), "adopting, replacing") << "the others have the same";
    // Drawn after the coordinator was stopped, so no other computer has ever seen this order. The
    // backups below contain it beside the confirmed 'a'.
    Secretary { desk }.draw('b');
    // What the page knows there without a coordinator.
    auto const past = [](TestProgram& page) {
        // A restored past is answered first, whatever the office has coordinated, because it was
        // another computer that did so.
        auto const office = page.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", morning } }).office.value();
        if (office.is_restored)
            return "restored";
        return office.has_coordinated ? "its own" : "none";
    };
    EXPECT_STREQ(past(desk), "its own");
    // Nobody listens at this address in the test. It matters only that the computer has been told
    // of another coordinator.
    TestClient::Arguments const another { { "coordinator", json::to_value(DrawLanAccess { "10.0.0.9", "a-code-of-22-characters" }) } };

    for (auto const* restore : { "restore_desktop_backup", "restore_workspace_slot" }) {
        TestProgram other;
        restore_here(other, restore);
        // Before anything else happens the copy goes by the same order as the desk, the unsent
        // one.
        EXPECT_EQ(order_in_force(other), order_in_force(desk));
        EXPECT_STREQ(past(other), "restored");
        other.call("keep_desktop_draw_lan_coordinator", another);
        EXPECT_STREQ(past(other), "none") << "it follows another one";
        // The restored computer returns to the order that was confirmed, while the desk itself
        // keeps its latest draw, as the end of the test shows.
        EXPECT_EQ(order_in_force(other), of_trial) << "what was never sent is no order of the office";
        // Without an argument the command forgets the coordinator.
        other.call("keep_desktop_draw_lan_coordinator");
        EXPECT_EQ(read_changes(other, address), "adopting Утро, replacing Утро") << "the confirmed one comes back";
        EXPECT_EQ(try_call(other, "start_desktop_draw_lan", address, true), "done");
        other.call("stop_desktop_draw_lan");
        // After the agreed start the computer has coordinated itself. What the backup brought
        // counts as its own, and the next start asks nothing.
        EXPECT_STREQ(past(other), "its own");
        EXPECT_EQ(try_call(other, "start_desktop_draw_lan", address), "done");
    }

    auto const latest = order_in_force(desk);
    desk.call("keep_desktop_draw_lan_coordinator", another);
    EXPECT_EQ(order_in_force(desk), latest) << "a trial doesn't come back before the other one has answered";
}

TEST(CoordinationCommands, KeepNothingOpenForAPageThatIsGone)
{
    OfficeNetwork const network;
    TestProgram office;
    Secretary { office }.open_competition();
    office.call("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
    remove_all(office.data_folder.path / "workspaces"); // where the coordinator would have to sign off

    std::promise<void> closed;
    // The callback runs when everything is closed. If the coordinator waited for the folder that
    // is gone, the test would stay here.
    office.dispatcher.close_workspace([&] { closed.set_value(); });
    closed.get_future().wait();
    office.epoch = {};
    // Would be refused if the former opening were still held.
    Secretary { office }.open_competition();
}

TEST(CoordinationCommands, KeepTheCodeOfTheCoordinatorSealed)
{
    TestProgram station;
    Secretary { station }.open_competition();
    EXPECT_EQ(station.call("get_desktop_draw_lan_coordinator"), json::Value());
    auto const access = json::to_value(DrawLanAccess { "10.0.0.1", "a-code-of-22-characters" });
    // Keeping the same coordinator twice is no error.
    for (int i = 0; i < 2; ++i)
        station.call("keep_desktop_draw_lan_coordinator", { { "coordinator", access } });

    station.call("lock_desktop_roster");
    station.epoch = {};
    Secretary { station }.open_competition();
    // The access has survived the closing, so it must be somewhere on the disk, and the search
    // below has something to look for.
    EXPECT_EQ(station.call("get_desktop_draw_lan_coordinator"), access);
    for (auto const& entry : std::filesystem::recursive_directory_iterator(station.data_folder.path)) {
        if (entry.is_regular_file()) {
            // The beginning of the code is enough to find it, and no file may be larger than 1
            // MiB, or it couldn't be read here.
            EXPECT_EQ(text_of(read_file(entry.path(), 1 << 20).value()).find("a-code-of"), std::string::npos) << entry.path();
        }
    }

    station.call("keep_desktop_draw_lan_coordinator");
    EXPECT_EQ(station.call("get_desktop_draw_lan_coordinator"), json::Value());
}

// The coordinator's computer answers the connection and nothing else.
TEST(CoordinationCommands, EndWithTheCompetitionAndHoldUpNobody)
{
    OfficeNetwork const network;
    TestProgram station;
    Secretary { station }.open_competition();
    auto const revision = Secretary { station }.draw('a');
    auto silent = Listener::open(parse_draw_lan_address("10.0.0.1").value(), {}).value();
    DrawLanEndpoint const coordinator { "10.0.0.1", std::string(22, 'A') };

    auto preview = station.start("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } }));
    auto poll = station.start("poll_desktop_draw_lan_confirmed", at(coordinator));
    // Both connections have to be accepted before the test goes on. Only then is it certain that
    // both commands are waiting for an answer.
    auto const first = silent.accept(5s).value();
    auto const second = silent.accept(5s).value();
    // One preview at a time: the second is refused at once and doesn't wait behind the silent one.
    EXPECT_EQ(station.refusal("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "draw_lan_busy");
    // Commands that hang on another computer don't keep this one from starting a coordinator.
    station.call("start_desktop_draw_lan", { { "address", "10.0.0.2" } });

    auto const begin = std::chrono::steady_clock::now();
    station.call("lock_desktop_roster");
    // Closing the competition ends both waiting commands with an answer, long before the silent
    // computer would have given one.
    for (auto* waiting : { &preview, &poll })
        EXPECT_NE(waiting->get().json.find("draw_locked"), std::string::npos);
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 1s);
    // The address can be opened again only if the coordinator has let go of it.
    EXPECT_TRUE(Listener::open(parse_draw_lan_address("10.0.0.2").value(), {})) << "the own coordinator has ended as well";
}

TEST(KilledCoordinator, ConfirmsEveryOrderOnceOrNotAtAll)
{
    OfficeNetwork const network;
    TemporaryFolder const folder;
    TestProgram station;
    Secretary { station }.open_competition();
    // Held by a pointer, because after each kill a new process on the same folder takes its place.
    auto office = std::make_unique<TestProcess>(folder.path);
    office->call("import_desktop_roster", roster_file());

    constexpr int kills = 20;
    std::chrono::nanoseconds duration {};
    for (int kill = 0; kill <= kills; ++kill) {
        auto coordinator = office->call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
        // The letter changes with each round, so no order is the same as the one confirmed before
        // it.
        auto const revision = Secretary { station }.draw("abcdef"[kill % 6]);
        // Both lambdas refer to the variable of the coordinator. After the restart they therefore
        // speak to the new one without being made again.
        auto const review = [&] { return text_at(station.call("preview_desktop_draw_lan", at(coordinator, { { "revision", revision } })), "leaseId"); };
        auto const confirm = [&](std::string const& lease_id) {
            return station.start("confirm_desktop_draw_lan", at(coordinator, { { "revision", revision }, { "leaseId", lease_id }, { "reason", "готово" } }));
        };

        // The first is left alone. The others are cut off somewhere between their beginning and their answer.
        auto const lease_id = review();
        auto const begin = std::chrono::steady_clock::now();
        auto answer = confirm(lease_id);
        if (kill == 0) {
            answer.wait();
            duration = std::chrono::steady_clock::now() - begin;
        }
        // The kills are spread evenly over the measured duration: the fifth comes after a quarter
        // of it, and the twentieth after the whole.
        std::this_thread::sleep_for(duration * kill / kills);
        office->kill();
        // The station gets an answer even when the coordinator dies. A failure here means only
        // that it doesn't know what has become of the order.
        bool const is_known = answer.get().ok;

        // The coordinator comes back, and the station repeats its confirmation.
        office = std::make_unique<TestProcess>(folder.path);
        office->call("open_desktop_roster", { { "transferCode", any_code } });
        coordinator = office->call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
        // The same lease is used again. If the order was saved before the kill, the repetition is
        // answered as saved and doesn't save it a second time.
        auto repeated = confirm(lease_id).get();
        if (!repeated.ok) {
            // Had the station been told that the order was saved, the repetition could not be
            // refused. Otherwise the lease is gone with the old process, and a new preview is
            // needed.
            EXPECT_FALSE(is_known);
            EXPECT_NE(repeated.json.find("draw_lan_lease_expired"), std::string::npos) << repeated.json;
            repeated = confirm(review()).get();
        }
        // Each round adds exactly one revision, from 1 in the first to 21 in the last. An order
        // that was lost or saved twice would shift this number and all later ones.
        EXPECT_EQ(repeated.json, "{\"kind\":\"saved\",\"revision\":" + std::to_string(kill + 1) + "}");
        office->call("stop_desktop_draw_lan");
    }
}

TEST(KilledCoordinator, HasTakenThePlaceOfAnotherWhollyOrNotAtAll)
{
    OfficeNetwork const network;
    TemporaryFolder const folder;
    TestProgram office;
    Secretary { office }.open_competition();
    auto colleague = std::make_unique<TestProcess>(folder.path);
    colleague->call("import_desktop_roster", roster_file());
    TestClient::Arguments const address { { "address", "10.0.0.2" } };
    // The same start with the consent of the operator. The plain one at the end of each round
    // shows whether a question is still open.
    TestClient::Arguments const adopting { { "address", "10.0.0.2" }, { "adoptOrders", true } };

    constexpr int kills = 20;
    std::chrono::nanoseconds duration {};
    for (int kill = 0; kill <= kills; ++kill) {
        auto const coordinator = office.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.1" } });
        Secretary { office }.confirm(coordinator, "abcdef"[kill % 6]);
        // Read backwards, so the two programs never get the same letter in one round.
        Secretary { office, evening }.confirm(coordinator, "fedcba"[kill % 6]);
        // In later rounds the colleague may have coordinated before. It then has to agree first,
        // and so each round begins with a colleague who follows the office.
        follow(*colleague, coordinator);
        auto const access = json::to_value(DrawLanAccess { "10.0.0.1", coordinator.code });
        colleague->call("keep_desktop_draw_lan_coordinator", { { "coordinator", access } });
        // The office must be silent before the colleague takes its place, and the orders it has
        // confirmed are what the colleague has to carry on.
        office.call("stop_desktop_draw_lan");

        // The first is left alone. The others are cut off somewhere between their beginning and their answer.
        auto const begin = std::chrono::steady_clock::now();
        auto answer = colleague->start("start_desktop_draw_lan", adopting);
        if (kill == 0) {
            answer.wait();
            duration = std::chrono::steady_clock::now() - begin;
        }
        std::this_thread::sleep_for(duration * kill / kills);
        colleague->kill();
        bool const is_known = answer.get().ok;

        colleague = std::make_unique<TestProcess>(folder.path);
        colleague->call("open_desktop_roster", { { "transferCode", any_code } });
        // Holds whether the change has happened or not: in both cases these are the orders of the
        // office.
        for (auto const& program : { morning, evening })
            EXPECT_EQ(order_in_force(*colleague, program), order_in_force(office, program));
        // Taking the place replaces the coordinator that was kept above. If it is still there,
        // nothing has happened.
        bool const has_happened = colleague->call("get_desktop_draw_lan_coordinator") != access;
        // A change that was answered must have happened. The reverse is allowed, since the process
        // can die after the change and before its answer.
        EXPECT_GE(has_happened, is_known);
        // The question must agree with the kept coordinator. A change that was only half written
        // would show here as one without the other.
        EXPECT_EQ(try_call(*colleague, "start_desktop_draw_lan", address), has_happened ? "done" : "asks");
        colleague->call("stop_desktop_draw_lan");
    }
}

/*
 * Plays whole evenings of a main computer, its reserve and several stations, each a program of its
 * own on a simulated office network, and checks who may confirm starting orders at each moment.
 * The role travels in files and codes: a backup prepares the reserve, a relay code pairs it, a
 * promotion moves the role, and a request, a transfer file and a rearm file bring it back. Tests
 * compare a short text of the failover state, the number of the order in force and the exact
 * message an operator reads. Later steps build on the state that earlier ones left, so their order
 * matters.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "commands/Secretary.h"
#include "coordination/FollowedCoordinator.h"
#include "database/Query.h"
#include "database/WorkspaceDatabase.h"

using namespace std::chrono_literals;

namespace {

// "paired", or "promoted returned" and what else the page shows.
std::string describe(DrawLanFailoverState const& state)
{
    // Starts with the name of the reserve state and appends a word for each flag that is set, in
    // this fixed order. A main computer with a reserve that has asked for its role back reads
    // "none protected awaiting".
    auto text = std::string(name_of(state.reserve));
    for (auto const& [is_so, word] : { std::pair(state.protected_primary, " protected"), { state.awaiting_return, " awaiting" }, { state.retired, " retired" }, { state.returned, " returned" }, { state.rearming, " rearming" }, { state.replaces_primary, " replacing" } })
        text += is_so ? word : "";
    // The tests know two programs, so whatever is not the morning one is written as the evening
    // one.
    for (auto const& program_id : state.orders_at_stake)
        text += program_id == morning ? ", at stake: Утро" : ", at stake: Вечер";
    return text;
}

std::string role_of(TestClient& page)
{
    return describe(page.call<DrawLanFailoverState>("get_desktop_draw_lan_failover_state"));
}

// The number of the confirmed order that holds on this computer.
std::uint32_t order_at(TestClient& page)
{
    auto const draw = page.call<DesktopProgramDraw>("get_desktop_draw", { { "programId", morning } });
    // Gives 0 both when the program has no draw from the office and when that draw has no order in
    // force, so 0 never means a confirmed order here.
    return draw.office && draw.office->in_force ? draw.office->in_force->revision : 0;
}

// For commands that have to be refused: an answer that is ok fails the test, with its JSON shown.
// Mind the order of the last two parameters: the file comes before the headers, the other way
// round than in the page's own call.
std::string message_of(TestClient& page, std::string name, TestClient::Arguments arguments = {}, std::optional<Bytes> file = {}, TestClient::Headers headers = {})
{
    auto const answer = page.start(std::move(name), std::move(arguments), std::move(headers), std::move(file)).get();
    EXPECT_FALSE(answer.ok) << answer.json;
    return text_at(json::parse(answer.json).value(), "message");
}

constexpr auto journal_is_behind = "Копия резерва отстаёт от полученных на этом компьютере стартов или относится к другой линии координатора. Выберите актуальную копию.";

TestClient::Arguments const main_address { { "address", "10.0.0.1" } };
TestClient::Arguments const reserve_address { { "address", "10.0.0.2" } };

TestClient::Arguments confirmed(TestClient::Arguments arguments)
{
    // Works on a copy, so the shared address constants stay without the confirmation.
    arguments.emplace("isolatedConfirmed", true);
    return arguments;
}

TestClient::Arguments protected_by(DrawLanEndpoint const& relay)
{
    // Of the endpoint just the code is used; both addresses are fixed. That is why a test may pass
    // an endpoint with nothing but a made-up code when no relay is running.
    return { { "address", "10.0.0.1" }, { "reserveAddress", "10.0.0.2" }, { "reserveCode", relay.code } };
}

Bytes save(TestClient& page, std::string const& command, TestClient::Arguments arguments = {})
{
    // The command answers with a location, and the bytes are then read from the disk, as an
    // operator would carry the file to another computer.
    return read_saved_file(page.call<SavedFileLocation>(command, std::move(arguments)));
}

// The main computer and its reserve, from the first start on.
DrawLanEndpoint start_with_reserve(TestClient& primary, TestClient& reserve)
{
    // The coordinator has to have run once before the backup is made: a backup from a computer
    // where it never started is refused for a reserve. It is stopped again because the protected
    // start below takes its place.
    primary.call("start_desktop_draw_lan", main_address);
    primary.call("stop_desktop_draw_lan");
    reserve.call("prepare_desktop_draw_lan_reserve", {}, {}, save(primary, "save_desktop_backup"));
    // The relay starts first, since its code is part of what the main computer needs to connect.
    return primary.call<DrawLanEndpoint>("start_desktop_draw_lan_protected", protected_by(reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address)));
}

// In place of the competition that was open.
void restore_competition(TestClient& page, Bytes const& backup)
{
    // A page without an epoch has nothing open to lock, as with a program that was just started.
    if (page.epoch)
        page.call("lock_desktop_roster");
    page.epoch = {};
    // The restored competition has an epoch of its own, which later calls of this page need.
    page.epoch = text_at(page.call("restore_workspace_slot", {}, { { "x-trevalon-transfer-code", any_code } }, backup), "epoch");
}

TestClient::Headers const isolated { { "x-trevalon-isolated", "yes" } };

// While it lives, nothing can be saved in the folder.
struct FullFolder {
    std::filesystem::path folder;
    // Derived from the folder, so it must stay declared after it. It lies beside the folder, which
    // keeps the move a plain rename.
    std::filesystem::path aside { folder.native() + "-aside" };

    explicit FullFolder(std::filesystem::path path)
        : folder(std::move(path))
    {
        std::filesystem::rename(folder, aside);
        // Leaves an empty plain file under the folder's name. Nothing can be created below a path
        // that is a file, so saving fails without touching permissions.
        std::ofstream { folder };
    }
    ~FullFolder()
    {
        // The file has to go first: a folder can't be renamed onto an existing file.
        std::filesystem::remove(folder);
        std::filesystem::rename(aside, folder);
    }
};

}

TEST(ReserveCommands, TakeTheRoleThereAndBackTwice)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    TestProgram station;
    TestProgram wrong;
    for (auto* page : { &primary, &reserve, &station, &wrong })
        Secretary { *page }.open_competition();
    Secretary secretary { station };
    // Counts the orders confirmed in the right line of coordinators, and each confirmation is
    // expected to return the next number. One comes before the loop and three in each turn, so the
    // first turn ends at 4 and the second at 7. The orders of the wrong coordinator are not
    // counted.
    std::uint32_t orders = 0;

    EXPECT_EQ(secretary.confirm(primary.call<DrawLanEndpoint>("start_desktop_draw_lan", main_address), 'a'), ++orders);
    primary.call("stop_desktop_draw_lan");
    // Both once receive an order from a coordinator that somebody has started by mistake.
    auto const by_mistake = wrong.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.9" } });
    Secretary { wrong }.confirm(by_mistake, '9');
    for (auto* page : { &primary, &reserve })
        page->call("poll_desktop_draw_lan_confirmed", at(by_mistake));
    // No relay runs yet and the code is made up: the refusal rests on what this computer has
    // received from the other coordinator.
    EXPECT_EQ(message_of(primary, "start_desktop_draw_lan_protected", protected_by({ .code = std::string(22, 'A') })),
        "Этот компьютер получал старты от другого координатора. Координатор стартов должен быть один. Если у прежнего координатора был резерв, пусть он примет роль: у него последние порядки. Если нет, запустите координатор без резерва, решите, какие порядки действуют, и остановите его. Создайте свежую копию основного компьютера. На резерве создайте резервную копию, восстановите её как новое соревнование и подготовьте резерв в нём из свежей копии основного.");
    // The backup carries the open question about the orders with it, so a reserve can't be
    // prepared from it until the main computer has settled which ones hold.
    EXPECT_EQ(message_of(reserve, "prepare_desktop_draw_lan_reserve", {}, read_saved_file(primary.call<SavedFileLocation>("save_desktop_backup"))),
        "На основном компьютере не решено, какие порядки действуют. Запустите на нём координатор без резерва, ответьте на вопрос, остановите его и создайте новую копию.");
    auto instead = main_address;
    // Answers that question in favour of the coordinator's own orders. After this the main
    // computer's backup is accepted.
    instead.emplace("replaceOrders", true);
    primary.call("start_desktop_draw_lan", instead);
    primary.call("stop_desktop_draw_lan");

    auto const backup = read_saved_file(primary.call<SavedFileLocation>("save_desktop_backup"));
    EXPECT_EQ(describe(reserve.call<DrawLanFailoverState>("prepare_desktop_draw_lan_reserve", {}, {}, backup)), "prepared");
    EXPECT_EQ(order_at(reserve), orders) << "not the one from the wrong coordinator";

    // Nor does an order go in silence that the reserve has taken from another one, where nobody knows who has confirmed nothing.
    auto taken = at(by_mistake);
    taken.emplace("replaceOrders", true);
    reserve.call("poll_desktop_draw_lan_confirmed", taken);
    // This coordinator starts with no order of its own to offer. Polling it must not quietly drop
    // the order the reserve holds, so the answer is a conflict.
    auto const without_orders = station.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.8" }, { "replaceOrders", true } });
    EXPECT_EQ(reserve.refusal("poll_desktop_draw_lan_confirmed", at(without_orders)), "draw_lan_conflict");
    station.call("stop_desktop_draw_lan");

    // The second turn starts from what the rearm file left behind, not from a fresh preparation.
    // Some expectations therefore differ by turn: nothing is at stake any more, and the main
    // computer is still rearming when it asks for the role again.
    for (int turn = 0; turn < 2; ++turn) {
        auto const relay = reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
        // A relay that no main computer has connected to yet confirms nothing, whoever asks it.
        for (auto* page : { &station, &primary }) // where the coordinator's address and code belong
            EXPECT_EQ(message_of(*page, "poll_desktop_draw_lan_confirmed", at(relay)), "Резерв ожидает подключения с основного компьютера.");
        auto const front = primary.call<DrawLanEndpoint>("start_desktop_draw_lan_protected", protected_by(relay));
        EXPECT_EQ(front.mode, DrawLanMode::Protected);
        EXPECT_EQ(role_of(reserve), turn == 0 ? "paired, at stake: Утро" : "paired");
        EXPECT_EQ(secretary.confirm(front, 'b'), ++orders);

        // The primary still runs, but nobody hears it any more. The reserve has until now.
        reserve.call("poll_desktop_draw_lan_confirmed", at(front));
        // In the second turn the relay is restarted before the promotion. The pairing has to
        // outlast that, and the old front must be turned away just as when the relay was promoted
        // while running.
        if (turn == 1) {
            reserve.call("stop_desktop_draw_lan");
            reserve.call("start_desktop_draw_lan_relay", reserve_address);
        }
        auto const promoted = reserve.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed(reserve_address));
        EXPECT_EQ(role_of(reserve), "promoted");
        EXPECT_EQ(order_at(reserve), orders);
        // The main computer still answers the network, but it needs its reserve's consent, and the
        // reserve now refuses it. So two coordinators never confirm side by side.
        EXPECT_EQ(message_of(station, "poll_desktop_draw_lan_confirmed", at(front)), "Резервный компьютер 10.0.0.2 не признаёт этот координатор: он сам стал координатором или был перезапущен.");
        EXPECT_EQ(secretary.confirm(promoted, 'c'), ++orders);
        // Just in the second turn do both computers fetch the latest order. In the first the
        // reserve's page has not asked for it, yet the order must hold there after the coordinator
        // stops.
        if (turn == 1) {
            for (auto* page : { &primary, &reserve })
                EXPECT_EQ(page->call<DesktopDrawLanConfirmed>("poll_desktop_draw_lan_confirmed", at(promoted)).revision, orders);
        }

        EXPECT_EQ(message_of(primary, "request_desktop_draw_lan_return"), "Остановите текущий сеанс стартов перед передачей журнала.");
        primary.call("stop_desktop_draw_lan");
        reserve.call("stop_desktop_draw_lan");
        EXPECT_EQ(order_at(reserve), orders) << "also where its page hasn't heard of it";
        auto const request = primary.call<std::string>("request_desktop_draw_lan_return");
        // Asking again returns the same request, so a code that was already carried to the reserve
        // stays valid.
        EXPECT_EQ(primary.call<std::string>("request_desktop_draw_lan_return"), request);
        EXPECT_EQ(role_of(primary), turn == 0 ? "none protected awaiting" : "none protected awaiting rearming");
        // Giving the role away is final for the reserve, so it takes an explicit confirmation and
        // a request that is intact; four extra characters are enough for a refusal.
        EXPECT_EQ(reserve.refusal("release_desktop_draw_lan_return", { { "request", request }, { "confirmed", false } }), "draw_confirmation_required");
        EXPECT_EQ(message_of(reserve, "release_desktop_draw_lan_return", { { "request", request + "AAAA" }, { "confirmed", true } }), "Не удалось открыть запрос. Скопируйте код с основного компьютера, где открыт тот же состав.");
        TestClient::Arguments const release { { "request", request }, { "confirmed", true } };
        {
            // The reserve gives up its role together with a written transfer file. If the file
            // can't be saved, the role must stay "promoted", or nobody would hold it. The folder
            // comes back at the end of this block, and the same release then succeeds.
            FullFolder const full(reserve.call<SavedFileLocation>("save_desktop_draw_lan_reserve_backup").directory);
            EXPECT_EQ(reserve.refusal("release_desktop_draw_lan_return", release), "backup_writing_failed");
            EXPECT_EQ(role_of(reserve), "promoted");
        }
        auto const journal = read_saved_file(reserve.call<SavedFileLocation>("release_desktop_draw_lan_return", release));
        EXPECT_EQ(role_of(reserve), "promoted retired");
        // Once the file is out, this computer may not confirm again, even when its operator asks
        // for it: the main computer may already be using the file.
        EXPECT_EQ(message_of(reserve, "promote_desktop_draw_lan_reserve", confirmed(reserve_address)), "Запись на прежнем резерве завершена. Передайте файл основному координатору.");
        // Receiving the same file a second time changes nothing and reports the same state, so an
        // operator may safely repeat the step.
        for (int time = 0; time < 2; ++time)
            EXPECT_EQ(describe(primary.call<DrawLanFailoverState>("receive_desktop_draw_lan_return", {}, {}, journal)), "promoted protected returned");
        EXPECT_EQ(order_at(primary), orders);

        // The returned role is taken up with the promotion command too, at the main computer's
        // address, and the numbering goes on from the reserve's last order.
        EXPECT_EQ(secretary.confirm(primary.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed(main_address)), 'd'), ++orders);
        primary.call("stop_desktop_draw_lan");
        {
            // The same rule on the way back: without a written rearm file the main computer keeps
            // the role it has.
            FullFolder const full(primary.call<SavedFileLocation>("save_desktop_backup").directory);
            EXPECT_EQ(primary.refusal("save_desktop_draw_lan_rearm"), "backup_writing_failed");
            EXPECT_EQ(role_of(primary), "promoted protected returned");
        }
        auto const rearm = read_saved_file(primary.call<SavedFileLocation>("save_desktop_draw_lan_rearm"));
        EXPECT_EQ(role_of(primary), "none protected rearming");
        // The rearm file ends the exchange that the request had opened, so the earlier transfer
        // file no longer fits and can't turn the clock back.
        EXPECT_EQ(message_of(primary, "receive_desktop_draw_lan_return", {}, journal), "Файл передачи предназначен для другого запроса. Откройте соревнование, в котором создали запрос, и выберите файл, выпущенный по нему.");
        for (int time = 0; time < 2; ++time)
            EXPECT_EQ(describe(reserve.call<DrawLanFailoverState>("receive_desktop_draw_lan_rearm", {}, {}, rearm)), "prepared");
        // The rearm file brings the orders along: the reserve shows the one confirmed last, though
        // no relay has run since.
        EXPECT_EQ(order_at(reserve), orders) << "before it is connected";
    }
}

TEST(ReserveCommands, RefuseWhatDoesNotFitAndTheCoordinatorGoesOn)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    TestProgram station;
    for (auto* page : { &primary, &reserve, &station })
        Secretary { *page }.open_competition();
    Secretary secretary { station };
    // Names the backup of a given page; the next two lambdas shorten the two steps that this test
    // repeats most.
    auto const save_backup_of = [](TestClient& page) { return read_saved_file(page.call<SavedFileLocation>("save_desktop_backup")); };
    auto const save_backup = [&] { return save_backup_of(primary); };
    auto const prepare = [&](TestClient& page, Bytes file) { return message_of(page, "prepare_desktop_draw_lan_reserve", {}, std::move(file)); };

    EXPECT_EQ(prepare(reserve, save_backup()), "Сначала запустите координатор на основном компьютере и создайте свежую копию.");
    auto const coordinator = primary.call<DrawLanEndpoint>("start_desktop_draw_lan", main_address);
    // Taken before order 1, while the other backup below is taken after it. Order 2 follows, so
    // when the reserve connects, the copy it was prepared from lacks both orders.
    auto const stale = save_backup();
    EXPECT_EQ(secretary.confirm(coordinator, 'a'), 1);
    auto const fresh = save_backup();
    auto damaged = fresh;
    // Flipping one bit in the middle is enough for the whole backup to be refused.
    damaged[damaged.size() / 2] ^= 1;
    EXPECT_EQ(reserve.refusal("prepare_desktop_draw_lan_reserve", {}, {}, damaged), "backup_invalid");
    // The backup itself is good. What is wrong is the place: the coordinator still runs on this
    // very computer.
    EXPECT_EQ(prepare(primary, fresh), "Подготовьте резерв на отдельном компьютере с остановленным координатором.");
    EXPECT_EQ(message_of(reserve, "start_desktop_draw_lan_relay", reserve_address), "Сначала подготовьте резерв из зашифрованной копии координатора.");
    EXPECT_EQ(secretary.confirm(coordinator, 'b'), 2);
    primary.call("stop_desktop_draw_lan");

    reserve.call("prepare_desktop_draw_lan_reserve", {}, {}, stale);
    // A prepared reserve does not take a second backup, not even a newer one. The way out is the
    // restored competition further down.
    EXPECT_EQ(prepare(reserve, fresh), "На этом компьютере уже подготовлен резерв. Используйте действия в разделе резерва.");
    auto relay = reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
    EXPECT_EQ(message_of(primary, "start_desktop_draw_lan_protected", protected_by(relay)), "Копия на резерве устарела. Создайте свежую копию основного компьютера. На резерве создайте резервную копию, восстановите её как новое соревнование и подготовьте резерв в нём из свежей копии основного.");
    auto itself = protected_by(relay);
    // The main computer can't be its own reserve, since both would be lost together.
    itself["reserveAddress"] = "10.0.0.1";
    EXPECT_EQ(message_of(primary, "start_desktop_draw_lan_protected", itself), "Укажите IPv4-адрес другого компьютера для резерва.");
    EXPECT_EQ(message_of(reserve, "save_desktop_draw_lan_reserve_backup"), "Копия журнала доступна после подключения резерва к основному координатору.");
    reserve.call("stop_desktop_draw_lan");
    // This reserve was prepared, but the main computer never accepted it. Promoting it would bring
    // back a state without the orders confirmed since.
    EXPECT_EQ(message_of(reserve, "promote_desktop_draw_lan_reserve", confirmed(reserve_address)), "Переключиться можно только на резерв, который был подключён основным компьютером.");
    EXPECT_EQ(secretary.confirm(primary.call<DrawLanEndpoint>("start_desktop_draw_lan", main_address), 'c'), 3) << "the coordinator has bound itself to nobody";
    primary.call("stop_desktop_draw_lan");

    // As the main computer was told.
    auto const last = save_backup();
    // Restoring its own backup as a new competition rids the reserve of the outdated preparation.
    // The latest backup of the main computer is then accepted.
    restore_competition(reserve, save_backup_of(reserve));
    reserve.call("prepare_desktop_draw_lan_reserve", {}, {}, last);
    relay = reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
    auto const front = primary.call<DrawLanEndpoint>("start_desktop_draw_lan_protected", protected_by(relay));
    EXPECT_EQ(secretary.confirm(front, 'd'), 4);
    // The station has never been a reserve, so it has no role to release, whatever the request
    // says.
    EXPECT_EQ(station.refusal("release_desktop_draw_lan_return", { { "request", "TVR1.AAAA" }, { "confirmed", true } }), "draw_unavailable");
    // The coordinator is bound to its reserve by now, and its backup says so. A second reserve is
    // refused already when it is prepared, and the running pair goes on undisturbed.
    EXPECT_EQ(prepare(station, save_backup()), "Координатор из этой копии не примет другого резерва. Если прежнего больше нет, остановите этот координатор, запустите новый на третьем компьютере, который получил последние старты, и подготовьте резерв из его копии.");
    EXPECT_EQ(secretary.confirm(front, 'e'), 5);

    // The main computer is closed, and still saves a report: to the others it is gone.
    TestClient::Arguments report { { "selection", json::Value::Object { { "kind", "master_list" } } } };
    report.emplace("token", text_at(primary.call("prepare_desktop_report", report), "token"));
    std::promise<void> prints;
    // Runs on behalf of the closing program and holds the report back until the station is
    // refused. If the coordinator went on answering until the report was done, this loop would not
    // end.
    primary.print_report = [&]() -> Result<Bytes> {
        prints.set_value();
        Answer answer;
        do
            answer = station.start("poll_desktop_draw_lan_confirmed", at(front)).get();
        while (answer.ok);
        EXPECT_EQ(text_at(json::parse(answer.json).value(), "code"), "draw_unavailable");
        return fail(ErrorCode::report_writing_failed);
    };
    auto const saving = primary.start("save_desktop_report_pdf", report);
    // Closing has to wait until the report is being printed, so that the two overlap.
    prints.get_future().wait();
    primary.dispatcher.close();
}

TEST(ReserveCommands, GoOnWithARoleOnlyOnceNoOtherCoordinatorAnswers)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    TestProgram station;
    TestProgram third;
    for (auto* page : { &primary, &reserve, &station, &third })
        Secretary { *page }.open_competition();
    auto const front = start_with_reserve(primary, reserve);
    EXPECT_EQ(Secretary { station }.confirm(front, 'a'), 1);
    reserve.call("poll_desktop_draw_lan_confirmed", at(front));
    // Holds order 1. The third computer continues from this file below, while the reserve itself
    // still has the same journal.
    auto const journal = save(reserve, "save_desktop_draw_lan_reserve_backup");

    reserve.call("stop_desktop_draw_lan");
    // The main computer is still up at this point, but it doesn't confirm or answer on its own
    // when its reserve is gone.
    EXPECT_EQ(message_of(station, "poll_desktop_draw_lan_confirmed", at(front)), "Резервный компьютер 10.0.0.2 не отвечает. Без него порядок стартов никто не подтвердит.");
    primary.call("stop_desktop_draw_lan");

    std::string const refusal = "Этот компьютер только что получал старты от другого координатора. Координатор стартов должен быть один: продолжайте с тем или остановите его и";
    // Checks both ways in which a role could go on: the main computer starting with a reserve, and
    // the reserve promoting itself. The refusals share their beginning and differ in the way out
    // that they offer.
    auto const expect_to_wait = [&](char const* way_out) {
        auto const text = refusal + way_out;
        EXPECT_EQ(message_of(primary, "start_desktop_draw_lan_protected", protected_by({ .code = std::string(22, 'A') })), text);
        reserve.call("start_desktop_draw_lan_relay", reserve_address); // which nobody asks
        EXPECT_EQ(message_of(reserve, "promote_desktop_draw_lan_reserve", confirmed(reserve_address)), text);
        reserve.call("stop_desktop_draw_lan");
    };

    // A third computer goes on with the journal.
    third.call("restore_desktop_draw_lan_reserve_backup", {}, isolated, journal);
    auto const successor = third.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed({ { "address", "10.0.0.4" } }));
    // First the successor has just the order from the journal, then also order 2. Hearing from it
    // is enough for the refusal in both cases, whether or not it has anything new.
    for (bool const has_newer : { false, true }) {
        if (has_newer) {
            EXPECT_EQ(Secretary { station }.confirm(successor, 'b'), 2);
        }
        for (auto* page : { &primary, &reserve })
            page->call("poll_desktop_draw_lan_confirmed", at(successor));
        expect_to_wait(", если он работал без резерва, верните роль основному компьютеру файлом передачи.");
    }
    EXPECT_EQ(role_of(primary), "none protected");
    EXPECT_EQ(role_of(reserve), "paired, at stake: Утро");

    // Once that one is gone, its order gives way to the reserve's only when somebody agrees.
    auto const open_anew = [](TestClient& page) {
        // Closes the competition and opens the same slot again. Afterwards the program no longer
        // refuses because it has just heard another coordinator, so the test need not sit out the
        // seconds named in the message.
        auto const slot_id = text_at(page.call("list_workspace_slots").get<json::Value::Array>()->at(0), "id");
        page.call("lock_desktop_roster");
        page.epoch = {};
        page.epoch = text_at(page.call("open_workspace_slot", { { "slotId", slot_id }, { "transferCode", any_code } }), "epoch");
    };
    auto with_reserve = protected_by(reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address));
    // The successor has orders 1 and 2 already; this loop adds 3 and 4. Order 3 has the same
    // starts as the reserve's order 1, so connecting costs nothing and succeeds. Order 4 has
    // different ones, so the start is refused and names the morning program as the one whose order
    // would be replaced.
    for (char const order : { 'a', 'b' }) { // the reserve has the starts of the first one
        Secretary { station }.confirm(successor, order);
        primary.call("poll_desktop_draw_lan_confirmed", at(successor));
        open_anew(primary);
        auto const answer = primary.start("start_desktop_draw_lan_protected", with_reserve).get();
        EXPECT_EQ(answer.ok, order == 'a') << answer.json;
        EXPECT_EQ(answer.json.find("\"replacing\":[\"" + morning + "\"]") != std::string::npos, order == 'b') << answer.json;
        primary.call("stop_desktop_draw_lan");
    }
    EXPECT_EQ(order_at(primary), 4);
    with_reserve.emplace("replaceOrders", true);
    // The main computer polls its own new coordinator, so that the order from the reserve's
    // journal reaches its page. With the consent given, the number goes down from 4 to 1: the line
    // of the coordinator counts, not the higher number.
    primary.call("poll_desktop_draw_lan_confirmed", at(primary.call<DrawLanEndpoint>("start_desktop_draw_lan_protected", with_reserve)));
    EXPECT_EQ(order_at(primary), 1);
    for (auto* page : { &primary, &reserve, &third })
        page->call("stop_desktop_draw_lan");

    // A station goes on without it.
    auto const stand_in = station.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.3" }, { "adoptOrders", true } });
    auto instead = at(stand_in);
    // The longer ending warns that orders may change. It is expected where the stranger's order
    // differs from that of the computer's own line; the third computer, whose journal has the same
    // order, gets the text without the warning.
    auto const* const it_costs_orders = " через 10 секунд запустите этот. Порядки того координатора тогда могут смениться.";
    for (auto* page : { &primary, &reserve })
        EXPECT_EQ(page->refusal("poll_desktop_draw_lan_confirmed", instead), "draw_lan_conflict");
    expect_to_wait(it_costs_orders);
    instead.emplace("replaceOrders", true);
    for (auto* page : { &primary, &reserve, &third })
        page->call("poll_desktop_draw_lan_confirmed", instead);
    expect_to_wait(it_costs_orders);
    EXPECT_EQ(role_of(primary), "none protected, at stake: Утро");
    EXPECT_EQ(role_of(reserve), "paired, at stake: Утро");
    EXPECT_EQ(role_of(third), "promoted") << "its journal has the same order";
    EXPECT_EQ(message_of(third, "promote_desktop_draw_lan_reserve", confirmed({ { "address", "10.0.0.4" } })), refusal + " через 10 секунд запустите этот.");

    // Once that one is gone too, the role goes on.
    station.call("stop_desktop_draw_lan");
    open_anew(reserve);
    // Continues from the reserve's own journal, which still stands at order 1; the stranger's
    // order that its page had taken gives way.
    auto const promoted = reserve.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed(reserve_address));
    EXPECT_EQ(role_of(reserve), "promoted");
    EXPECT_EQ(order_at(reserve), 1);

    // Its operator agrees to the order of whoever goes on with the same journal, though its own has later ones.
    for (char const order : { 'c', 'e' })
        Secretary { station }.confirm(promoted, order);
    reserve.call("stop_desktop_draw_lan");
    open_anew(third);
    instead = at(third.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed({ { "address", "10.0.0.4" } })));
    instead.emplace("replaceOrders", true);
    reserve.call("poll_desktop_draw_lan_confirmed", instead);
    open_anew(reserve);
    // Checked after reopening: the agreed order must be kept over the reserve's own journal, which
    // would otherwise supply its last one.
    EXPECT_EQ(order_at(reserve), 4);

    // Nor does the role go on beside a coordinator that has told of no order yet.
    third.call("stop_desktop_draw_lan");
    // The question is about the evening program, for which nothing was confirmed, so the answer is
    // null. Having been answered at all still counts as hearing another coordinator, and the
    // promotion right after is refused.
    instead = at(station.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.3" }, { "replaceOrders", true } }), { { "programId", evening } });
    EXPECT_EQ(reserve.call("poll_desktop_draw_lan_confirmed", instead), json::Value());
    EXPECT_EQ(reserve.refusal("promote_desktop_draw_lan_reserve", confirmed(reserve_address)), "draw_lan_conflict");
}

TEST(ReserveCommands, CallOnlyTheOwnReserveOfTheCoordinatorSilent)
{
    OfficeNetwork const network;
    TestProgram earlier;
    TestProgram former; // reserve, of the earlier main computer
    TestProgram primary;
    TestProgram reserve;
    for (auto* page : { &earlier, &former, &primary, &reserve })
        Secretary { *page }.open_competition();
    start_with_reserve(earlier, former);
    // Both pairs use the same two addresses, so the first has to stop before the second starts.
    for (auto* page : { &earlier, &former })
        page->call("stop_desktop_draw_lan");

    auto const front = start_with_reserve(primary, reserve);
    Secretary { primary }.confirm(front, 'a');
    for (auto* page : { &former, &reserve })
        page->call("poll_desktop_draw_lan_confirmed", at(front));
    reserve.call("stop_desktop_draw_lan");
    // Two computers with the role of a reserve ask the same coordinator while its reserve is
    // silent. The one from the earlier pair is told that the reserve doesn't answer; the
    // coordinator's own reserve is told that it is the silent one. The role alone can't tell them
    // apart, only the pairing can, and the answer must not depend on whether the program has an
    // order.
    for (auto const& program : { morning, evening }) { // only the first one has an order
        auto const question = at(front, { { "programId", program } });
        EXPECT_EQ(message_of(former, "poll_desktop_draw_lan_confirmed", question), "Резервный компьютер 10.0.0.2 не отвечает. Без него порядок стартов никто не подтвердит.");
        EXPECT_EQ(message_of(reserve, "poll_desktop_draw_lan_confirmed", question), "Основной компьютер не получает ответа от этого резерва. Если приём здесь остановлен, запустите его. Затем введите новый код резерва на основном компьютере.");
    }
}

TEST(ReserveCommands, AnswerAllWhoAskTheCoordinatorTogether)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    std::array<TestProgram, 3> stations;
    for (auto* page : { &primary, &reserve, &stations[0], &stations[1], &stations[2] })
        Secretary { *page }.open_competition();
    auto const front = start_with_reserve(primary, reserve);
    for (int i = 0; i < 10; ++i) {
        std::vector<std::future<Answer>> answers;
        // All three questions are on their way before the first answer is awaited, so the
        // coordinator and the reserve behind it have to deal with them together. No order was
        // confirmed, so each answer is null.
        for (auto& station : stations)
            answers.push_back(station.start("poll_desktop_draw_lan_confirmed", at(front)));
        for (auto& answer : answers)
            EXPECT_EQ(answer.get().json, "null");
    }
}

TEST(ReserveCommands, ConfirmNothingMoreWhileAStopWaitsForAnotherCommand)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    TestProgram station;
    for (auto* page : { &primary, &reserve, &station })
        Secretary { *page }.open_competition();
    start_with_reserve(primary, reserve);
    auto const coordinator = reserve.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed(reserve_address));
    EXPECT_EQ(Secretary { station }.confirm(coordinator, 'a'), 1);

    // Backups are saved in a subfolder of the program's data folder, and the database lies one
    // level above them.
    auto const folder = std::filesystem::path(reserve.call<SavedFileLocation>("save_desktop_backup").directory).parent_path();
    auto database = open_workspace_database(folder / "workspace.sqlite3").value();
    // A second connection holds the database in a transaction, so the program's next write has to
    // wait. It is optional so that it can be ended at the last line, before the scope closes.
    std::optional transaction(Transaction::begin(database).value());
    auto const saving = reserve.start("keep_desktop_draw_lan_coordinator", { { "coordinator", json::to_value(DrawLanAccess { "10.0.0.9", "a-code-of-22-characters" }) } });
    // Still waiting after 200 ms: the command is stuck on the database, and the stop that follows
    // finds it in the way.
    EXPECT_EQ(saving.wait_for(200ms), std::future_status::timeout);
    auto const stopping = reserve.start("stop_desktop_draw_lan");
    auto const order = at(coordinator, { { "revision", Secretary { station }.draw('b') } });
    // Previews succeed until the coordinator closes itself to the stations. Each round also checks
    // that the first command is still stuck; if it had finished, the stop could simply have run
    // its course and the test would show nothing.
    while (station.start("preview_desktop_draw_lan", order).get().ok)
        ASSERT_EQ(saving.wait_for(10ms), std::future_status::timeout);
    // The stop has not finished, though the station is already refused: it takes effect for others
    // before its own turn comes.
    EXPECT_EQ(stopping.wait_for(0s), std::future_status::timeout);
    // Frees the database so that both waiting commands can end before the programs are taken down.
    transaction.reset();
}

// Its computer is broken, and so is the reserve. Then it comes back.
TEST(ReserveCommands, GiveTheRoleToTheMainComputerThatWasReplaced)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    TestProgram replacement;
    for (auto* page : { &primary, &reserve })
        Secretary { *page }.open_competition();
    auto const front = start_with_reserve(primary, reserve);
    EXPECT_EQ(Secretary { primary }.confirm(front, 'a'), 1);
    auto const journal = save(reserve, "save_desktop_draw_lan_reserve_backup");
    // The replacement gets the competition from the main computer's backup and the orders from the
    // reserve's journal. It therefore counts as the protected main computer and as the one that
    // replaces it.
    restore_competition(replacement, save(primary, "save_desktop_backup"));
    for (auto* page : { &primary, &reserve })
        page->call("stop_desktop_draw_lan");

    EXPECT_EQ(describe(replacement.call<DrawLanFailoverState>("restore_desktop_draw_lan_reserve_backup", {}, isolated, journal)), "promoted protected replacing");
    EXPECT_EQ(Secretary { replacement }.confirm(replacement.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed(reserve_address)), 'b'), 2);
    replacement.call("stop_desktop_draw_lan");
    // The original main computer returns and asks for its role like any other. The replacement
    // answers as a reserve would, and order 2, confirmed while the original was away, comes back
    // with the file.
    auto const request = primary.call<std::string>("request_desktop_draw_lan_return");
    primary.call("receive_desktop_draw_lan_return", {}, {}, save(replacement, "release_desktop_draw_lan_return", { { "request", request }, { "confirmed", true } }));
    EXPECT_EQ(role_of(primary), "promoted protected returned");
    EXPECT_EQ(role_of(replacement), "promoted retired");
    EXPECT_EQ(order_at(primary), 2);

    // It is the reserve from then on.
    replacement.call("receive_desktop_draw_lan_rearm", {}, {}, save(primary, "save_desktop_draw_lan_rearm"));
    // The rearm file turns the replacement from a main computer into the prepared reserve; its
    // former state is gone.
    EXPECT_EQ(role_of(replacement), "prepared");
    auto const relay = replacement.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
    EXPECT_EQ(Secretary { primary }.confirm(primary.call<DrawLanEndpoint>("start_desktop_draw_lan_protected", protected_by(relay)), 'c'), 3);
    EXPECT_EQ(role_of(replacement), "paired");

    // A main computer that goes on with the journal itself has nobody to give the role to.
    TestProgram alone;
    TestProgram lost;
    for (auto* page : { &alone, &lost })
        Secretary { *page }.open_competition();
    for (auto* page : { &primary, &replacement })
        page->call("stop_desktop_draw_lan");
    Secretary { alone }.confirm(start_with_reserve(alone, lost), 'd');
    auto const last_journal = save(lost, "save_desktop_draw_lan_reserve_backup");
    alone.call("stop_desktop_draw_lan");
    // This journal comes from the first pair and lacks the order just confirmed here, so it can't
    // continue this computer's line. The journal of its own reserve, saved after that order, is
    // accepted below.
    EXPECT_EQ(message_of(alone, "restore_desktop_draw_lan_reserve_backup", {}, journal, isolated),
        "В этой копии журнала нет порядков, подтверждённых на этом компьютере. Проверьте, что она создана на последнем резерве, и восстановите её на другом компьютере с этим составом.");
    // No "replacing" this time: the computer restores its own line and stands in for nobody.
    EXPECT_EQ(describe(alone.call<DrawLanFailoverState>("restore_desktop_draw_lan_reserve_backup", {}, isolated, last_journal)), "promoted protected");
}

// A third one has gone on with the journal of the reserve, which was not lost.
TEST(ReserveCommands, TakeTheRoleBackFromTheComputerWhoseOrderHolds)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    TestProgram third;
    for (auto* page : { &primary, &reserve, &third })
        Secretary { *page }.open_competition();
    start_with_reserve(primary, reserve);
    // From here two computers hold the same journal, and both are promoted below. The main
    // computer gets its latest order from the third.
    third.call("restore_desktop_draw_lan_reserve_backup", {}, isolated, save(reserve, "save_desktop_draw_lan_reserve_backup"));
    for (auto* page : { &primary, &reserve })
        page->call("stop_desktop_draw_lan");
    reserve.call("promote_desktop_draw_lan_reserve", confirmed(reserve_address));
    Secretary { primary }.confirm(third.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed({ { "address", "10.0.0.4" } })), 'a');
    for (auto* page : { &reserve, &third })
        page->call("stop_desktop_draw_lan");

    // One request, released by both. The reserve's file lacks order 'a', which the main computer
    // already has from the third, and is refused; the refusal leaves the request open, so the
    // third computer's file can still answer it.
    TestClient::Arguments const release { { "request", primary.call<std::string>("request_desktop_draw_lan_return") }, { "confirmed", true } };
    EXPECT_EQ(message_of(primary, "receive_desktop_draw_lan_return", {}, save(reserve, "release_desktop_draw_lan_return", release)),
        journal_is_behind);
    primary.call("receive_desktop_draw_lan_return", {}, {}, save(third, "release_desktop_draw_lan_return", release));
    EXPECT_EQ(role_of(primary), "promoted protected returned");
}

TEST(ReserveCommands, LeadARestoredCoordinatorToAReserve)
{
    OfficeNetwork const network;
    TestProgram broken;
    TestProgram primary;
    TestProgram reserve;
    for (auto* page : { &broken, &reserve })
        Secretary { *page }.open_competition();
    auto const coordinator = broken.call<DrawLanEndpoint>("start_desktop_draw_lan", main_address);
    Secretary { reserve }.confirm(coordinator, 'a');
    restore_competition(primary, save(broken, "save_desktop_backup"));
    broken.call("stop_desktop_draw_lan");
    // Prepares the reserve from the backup as it is at that moment and leaves its relay running.
    // It can't be called twice on the same competition, because a prepared reserve refuses another
    // backup.
    auto const prepare = [&] {
        reserve.call("prepare_desktop_draw_lan_reserve", {}, {}, save(primary, "save_desktop_backup"));
        return protected_by(reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address));
    };
    // The restored copy can't know whether its earlier coordinator still runs elsewhere, so it
    // starts neither with a reserve nor, as the next check shows, without one until somebody
    // decides.
    EXPECT_EQ(message_of(primary, "start_desktop_draw_lan_protected", prepare()),
        "Соревнование восстановлено из резервной копии, и его координатор мог остаться на другом компьютере. Координатор стартов должен быть один. Если у прежнего координатора был резерв, пусть он примет роль: у него последние порядки. Если нет, запустите координатор без резерва, решите, какие порядки действуют, и остановите его. Создайте свежую копию основного компьютера. На резерве создайте резервную копию, восстановите её как новое соревнование и подготовьте резерв в нём из свежей копии основного.");
    auto const question = message_of(primary, "start_desktop_draw_lan", main_address);
    EXPECT_EQ(question, "Соревнование восстановлено из резервной копии, и его координатор мог остаться на другом компьютере. Координатор стартов должен быть один. Порядки, подтверждённые после этой копии, есть на компьютерах, которые получали старты: пусть координатором станет один из них.");

    // As it was told.
    auto instead = main_address;
    // The decision: the orders in the restored copy hold. Starting once with it settles the
    // question, and the protected start below is no longer refused.
    instead.emplace("adoptOrders", true);
    primary.call("start_desktop_draw_lan", instead);
    primary.call("stop_desktop_draw_lan");
    reserve.call("stop_desktop_draw_lan");
    // Drops the earlier preparation, so that the second one is accepted.
    restore_competition(reserve, save(reserve, "save_desktop_backup"));
    primary.call("start_desktop_draw_lan_protected", prepare());
    EXPECT_EQ(role_of(reserve), "paired");
}

// What this computer has to keep once its coordinator runs can't be kept.
TEST(ReserveCommands, LeaveNoCoordinatorBesideAStartThatFails)
{
    OfficeNetwork const network;
    TestProgram primary;
    TestProgram reserve;
    for (auto* page : { &primary, &reserve })
        Secretary { *page }.open_competition();
    auto const folder = std::filesystem::path(primary.call<SavedFileLocation>("save_desktop_backup").directory).parent_path();
    // Opens a connection of its own for each statement and returns the single number it yields.
    // That also serves the update further down, which returns the value it has written.
    auto const count = [&](char const* statement) {
        auto database = open_workspace_database(folder / "workspace.sqlite3").value();
        return query_one_row(database, statement, {}, &Row::column_u32).value();
    };
    // A failed start must say so soon and leave no trace: no running coordinator in the status and
    // no row for one in the database.
    auto const fail_to_start = [&](std::string const& command, TestClient::Arguments const& arguments) {
        auto const begin = std::chrono::steady_clock::now();
        EXPECT_EQ(primary.refusal(command, arguments), "storage_unavailable");
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 3s);
        EXPECT_EQ(primary.call("get_desktop_draw_lan_status"), json::Value());
        EXPECT_EQ(count("SELECT count(*) FROM local_draw_lan_coordinator"), 0);
    };

    auto const received = Secretary { primary }.confirm(reserve.call<DrawLanEndpoint>("start_desktop_draw_lan", reserve_address), 'b');
    reserve.call("stop_desktop_draw_lan");
    auto const note = folder / "draw-lan-coordinator";
    // A folder with something in it stands where the program keeps its note. It can't be written
    // like a file, nor removed like an empty folder.
    create_directories(note / "not-empty");
    auto instead = main_address;
    instead.emplace("replaceOrders", true);
    fail_to_start("start_desktop_draw_lan", instead);
    EXPECT_EQ(order_at(primary), received) << "it was to go";
    // Clears the way again, so that the same arguments succeed in the next step.
    remove_all(note);

    Secretary { primary }.confirm(primary.call<DrawLanEndpoint>("start_desktop_draw_lan", instead), 'a');
    primary.call("stop_desktop_draw_lan");
    reserve.call("prepare_desktop_draw_lan_reserve", {}, {}, read_saved_file(primary.call<SavedFileLocation>("save_desktop_backup")));
    auto const relay = reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
    primary.call("start_desktop_draw_lan_protected", protected_by(relay));
    primary.call("stop_desktop_draw_lan");
    // Changes the stored order behind the program's back. The protected start then fails on what
    // it reads rather than on what it writes, and has to clean up just the same.
    EXPECT_EQ(count("UPDATE local_draw_lan_confirmed SET revision = 9 RETURNING revision"), 9) << "its seal is broken";
    fail_to_start("start_desktop_draw_lan_protected", protected_by(relay));
}

// The reserve's computer answers the connection and nothing else.
TEST(ReserveCommands, CloseAtOnceWhileTheReserveIsSilent)
{
    OfficeNetwork const network;
    TestProgram primary;
    // Accepts connections but never answers, which is harder than a computer that is off: the
    // caller gets no error and has to wait.
    auto silent = Listener::open(parse_draw_lan_address("10.0.0.2").value(), {}).value();
    // The order of the two passes matters. Ending just the workspace leaves the dispatcher running
    // for the next pass; closing the dispatcher ends it for good.
    for (bool const page_alone_has_ended : { true, false }) {
        // The previous pass ended the competition that this epoch belonged to.
        primary.epoch = {};
        Secretary { primary }.open_competition();
        auto start = primary.start("start_desktop_draw_lan_protected", protected_by({ .code = std::string(22, 'A') }));
        // Once the connection is accepted, the start is surely waiting for the reserve. The caller
        // stays alive to the end of the pass, so the connection isn't closed from this side.
        auto const caller = silent.accept(5s).value();

        auto const begin = std::chrono::steady_clock::now();
        if (page_alone_has_ended) {
            std::promise<void> closed;
            primary.dispatcher.close_workspace([&] { closed.set_value(); });
            // Waits for the callback, which uses the local promise, before that goes out of scope.
            closed.get_future().wait();
        } else {
            primary.dispatcher.close();
        }
        EXPECT_LT(std::chrono::steady_clock::now() - begin, 1s);
        // The interrupted start still gets an answer, and it names the closing as the reason, not
        // a silent reserve.
        EXPECT_NE(start.get().json.find("draw_locked"), std::string::npos);
    }
}

// Both computers are lost, and there is only the reserve's backup.
TEST(ReserveCommands, RestoreTheJournalOnAThirdComputer)
{
    OfficeNetwork const network;
    TestProgram station;
    TestProgram third;
    Secretary { station }.open_competition();
    Secretary { third }.open_competition();
    Bytes stale;
    Bytes backup;
    {
        // Both programs end with this block, so that from then on just the saved files and the
        // other two computers are left.
        TestProgram primary;
        TestProgram reserve;
        Secretary { primary }.open_competition();
        Secretary { reserve }.open_competition();
        primary.call("start_desktop_draw_lan", main_address);
        primary.call("stop_desktop_draw_lan");
        reserve.call("prepare_desktop_draw_lan_reserve", {}, {}, read_saved_file(primary.call<SavedFileLocation>("save_desktop_backup")));
        auto const relay = reserve.call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
        auto const front = primary.call<DrawLanEndpoint>("start_desktop_draw_lan_protected", protected_by(relay));
        // Saved before order 1, the other one after it. The third computer receives order 1 in
        // between, which makes this copy too old for it later on.
        stale = read_saved_file(reserve.call<SavedFileLocation>("save_desktop_draw_lan_reserve_backup"));
        EXPECT_EQ(Secretary { station }.confirm(front, 'a'), 1);
        third.call("poll_desktop_draw_lan_confirmed", at(front));
        backup = read_saved_file(reserve.call<SavedFileLocation>("save_desktop_draw_lan_reserve_backup"));
    }

    EXPECT_EQ(third.refusal("restore_desktop_draw_lan_reserve_backup", {}, {}, backup), "draw_confirmation_required");
    // The confirmation has to be exactly "yes"; a capital letter counts as none.
    EXPECT_EQ(third.refusal("restore_desktop_draw_lan_reserve_backup", {}, { { "x-trevalon-isolated", "Yes" } }, backup), "draw_confirmation_required");
    EXPECT_EQ(message_of(third, "restore_desktop_draw_lan_reserve_backup", {}, stale, isolated),
        journal_is_behind);
    EXPECT_EQ(describe(third.call<DrawLanFailoverState>("restore_desktop_draw_lan_reserve_backup", {}, isolated, backup)), "promoted");
    EXPECT_EQ(Secretary { station }.confirm(third.call<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed(reserve_address)), 'b'), 2);
}

namespace {

// A computer whose program is killed again and again.
struct UnluckyComputer {
    // Declared before the program, so that it is removed after the process has ended. It outlives
    // each restart, and what the next process finds in it is what the tests examine.
    TemporaryFolder const folder;
    std::unique_ptr<TestProcess> program = std::make_unique<TestProcess>(folder.path);

    UnluckyComputer() { program->call("import_desktop_roster", roster_file()); }

    void restart()
    {
        // The old process must be gone before the new one opens the same folder. Assigning alone
        // would start the new one first and end the old one after.
        program->kill();
        program = std::make_unique<TestProcess>(folder.path);
        program->call("open_desktop_roster", { { "transferCode", any_code } });
    }

    // The program is killed in the middle of the command several times, and each time the operator begins it anew.
    template<typename T>
    T insist(std::string const& command, TestClient::Arguments const& arguments = {}, std::optional<Bytes> const& file = {})
    {
        // Three moments, so that the kill meets the command at different stages. It may also have
        // finished by then, so each command has to bear being repeated after a success nobody saw.
        for (auto const moment : { 2ms, 8ms, 25ms }) {
            auto const answer = program->start(command, arguments, {}, file);
            std::this_thread::sleep_for(moment);
            restart();
            // The killed program's answer is awaited but not looked at: it may be a success or a
            // broken connection.
            answer.wait();
        }
        // The page offers to prepare only who is not prepared.
        if constexpr (std::same_as<T, DrawLanFailoverState>) {
            // A kill may come after the preparation was stored, and preparing once more would then
            // be refused. The state that was reached is returned instead.
            auto const state = program->call<T>("get_desktop_draw_lan_failover_state");
            if (command == "prepare_desktop_draw_lan_reserve" && state.reserve == DrawLanReserveState::Prepared)
                return state;
        }
        // The last attempt runs undisturbed and has to succeed from whatever the kills left
        // behind.
        return program->call<T>(command, arguments, {}, file);
    }
};

}

TEST(KilledReserve, ComesBackInAStateThatLeadsOn)
{
    OfficeNetwork const network;
    TestProgram station;
    Secretary { station }.open_competition();
    Secretary secretary { station };
    UnluckyComputer primary;
    UnluckyComputer reserve;

    EXPECT_EQ(secretary.confirm(primary.program->call<DrawLanEndpoint>("start_desktop_draw_lan", main_address), 'a'), 1);
    primary.program->call("stop_desktop_draw_lan");
    auto const backup = read_saved_file(primary.program->call<SavedFileLocation>("save_desktop_backup"));
    EXPECT_EQ(describe(reserve.insist<DrawLanFailoverState>("prepare_desktop_draw_lan_reserve", {}, backup)), "prepared");

    auto const relay = reserve.program->call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
    auto const front = primary.insist<DrawLanEndpoint>("start_desktop_draw_lan_protected", protected_by(relay));
    EXPECT_EQ(secretary.confirm(front, 'b'), 2);
    // Gives the reserve the address and code of the running coordinator, which it keeps across the
    // kills that follow.
    reserve.program->call("keep_desktop_draw_lan_coordinator", { { "coordinator", json::to_value(DrawLanAccess { "10.0.0.1", front.code }) } });
    EXPECT_EQ(secretary.confirm(reserve.insist<DrawLanEndpoint>("promote_desktop_draw_lan_reserve", confirmed(reserve_address)), 'c'), 3);

    reserve.restart();
    EXPECT_EQ(order_at(*reserve.program), 3) << "though only its copy had it";
    // Its operator has agreed to the order of another coordinator.
    TestProgram other;
    Secretary { other }.open_competition();
    auto const another = other.call<DrawLanEndpoint>("start_desktop_draw_lan", { { "address", "10.0.0.9" } });
    auto const agreed = Secretary { other }.confirm(another, '9');
    // This agreement must survive the restart and outweigh the copy that has just supplied order
    // 3.
    reserve.program->call("poll_desktop_draw_lan_confirmed", at(another, { { "replaceOrders", true } }));
    reserve.restart();
    EXPECT_EQ(order_at(*reserve.program), agreed);

    primary.program->call("stop_desktop_draw_lan");
    auto const request = primary.insist<std::string>("request_desktop_draw_lan_return");
    auto const journal = read_saved_file(reserve.insist<SavedFileLocation>("release_desktop_draw_lan_return", { { "request", request }, { "confirmed", true } }));
    EXPECT_EQ(describe(primary.insist<DrawLanFailoverState>("receive_desktop_draw_lan_return", {}, journal)), "promoted protected returned");
    auto const rearm = read_saved_file(primary.insist<SavedFileLocation>("save_desktop_draw_lan_rearm"));
    EXPECT_EQ(describe(reserve.insist<DrawLanFailoverState>("receive_desktop_draw_lan_rearm", {}, rearm)), "prepared");

    auto const next_relay = reserve.program->call<DrawLanEndpoint>("start_desktop_draw_lan_relay", reserve_address);
    // The numbering continues at 4: the foreign order that the reserve's operator agreed to has
    // not entered the line of the journal.
    EXPECT_EQ(secretary.confirm(primary.program->call<DrawLanEndpoint>("start_desktop_draw_lan_protected", protected_by(next_relay)), 'd'), 4);

    reserve.program->kill();
    // The process has to be dead while its file is overwritten.
    std::ofstream { reserve.folder.path / "draw-lan-reserve" / "workspace.sqlite3" } << "no database";
    reserve.restart();
    // The reserve's copy is unreadable now, and the competition still opens with order 3 from its
    // own data. It never polled for order 4.
    EXPECT_EQ(order_at(*reserve.program), 3) << "the competition opens";
}

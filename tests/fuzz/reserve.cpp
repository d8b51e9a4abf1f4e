/*
 * Plays the moves of the confirming role between computers once, and keeps each of the four files
 * that travel together with a copy of its receiver's data folder from before the file was taken.
 * An input picks one of them, starts a new computer from that copy, changes rows inside the file
 * and seals it again with the same key and context, so that the changes are read and not stopped
 * by the seal. Since every input works on its own copy, none affects the next.
 */
#include <list>

#include "../commands/Secretary.h"
#include "Changes.h"
#include "backup/BackupImage.h"
#include "database/WorkspaceTables.h"
#include "platform/Files.h"
#include "platform/Sealing.h"
#include "workspace/SavedFiles.h"

// Whoever has the transfer code can write any of the files with which the right to confirm start orders moves. Whatever is in one,
// the computer that takes it in knows its part afterwards. Where it refuses the file, nothing has changed, and it still takes the
// right one.
//
// The first byte of the input names the file. What follows are changes of the rows in its workspace.

namespace fs = std::filesystem;

namespace {

// A computer of the office with the competition open.
class Computer {
public:
    Computer()
    {
        auto const opened = page.call("import_workspace_slot", roster_file());
        slot_id = text_at(opened, "slotId");
        page.epoch = text_at(opened, "epoch");
    }
    // Goes on where another one was left.
    Computer(fs::path const& left, std::string slot)
        : slot_id(std::move(slot))
    {
        // Without an option to overwrite, fs::copy fails on a file that exists, so the new data
        // folder must not hold these files yet.
        fs::copy(left, page.data_folder.path, fs::copy_options::recursive);
        open();
    }

    // Locks the competition first, so that the folder is copied while it is closed, and opens it
    // again so that this computer can go on, with a new epoch.
    void leave(fs::path const& copy)
    {
        page.call("lock_desktop_roster");
        fs::copy(page.data_folder.path, copy, fs::copy_options::recursive);
        open();
    }

    Bytes save(std::string command, TestClient::Arguments arguments = {})
    {
        auto const file = page.call<SavedFileLocation>(std::move(command), std::move(arguments));
        return read_file(fs::path(file.directory) / file.filename, greatest_backup_size).value();
    }

    // The file is the body of the request. Only success is reported, as a refusal is an expected
    // outcome for a changed file.
    bool takes(std::string const& command, Bytes file) { return page.start(command, {}, { { "x-trevalon-isolated", "yes" } }, std::move(file)).get().ok; }
    // The state as text, so that the states before and after a refusal can be compared directly.
    std::string part() { return json::write(page.call("get_desktop_draw_lan_failover_state")); }

    TestProgram page;
    std::string slot_id;

private:
    void open()
    {
        // Cleared first, because the call below is the one that hands out the next epoch.
        page.epoch = {};
        page.epoch = text_at(page.call("open_workspace_slot", { { "slotId", slot_id }, { "transferCode", any_code } }), "epoch");
    }
};

std::vector<std::string> list_texts(Connection& database, std::string const& question)
{
    return query_all_rows(database, question, {}, &Row::column_text).value();
}

// Changes values of a workspace and removes rows, whatever guards them otherwise. What the schema forbids stays as it is.
void change_rows(Connection& workspace, Changes& changes)
{
    // Read before the triggers are dropped, because sqlite_schema loses their SQL with them. The
    // end of the function runs it to put them back.
    auto const guards = list_texts(workspace, "SELECT sql FROM sqlite_schema WHERE type = 'trigger'");
    for (auto const& trigger : list_texts(workspace, "SELECT name FROM sqlite_schema WHERE type = 'trigger'"))
        check(execute_batch(workspace, "DROP TRIGGER " + trigger).has_value());
    check(execute_batch(workspace, "PRAGMA foreign_keys = OFF").has_value());

    // Empty tables are left out, as no change could hit a row there. At least one table must have
    // rows, since pick() divides by the count. A table that deletions empty later stays in the
    // list, and changes to it do nothing.
    std::vector<std::string> tables;
    for (auto const& table : workspace_tables_with(~0u)) {
        std::string const name { table.name };
        if (query_one_row(workspace, "SELECT EXISTS(SELECT 1 FROM " + name + ")", {}, &Row::column_flag).value())
            tables.push_back(name);
    }
    // With at most 256 tables and columns, a change takes five bytes: table, column, row, row to
    // copy from, and what to do. The fourth is read even when nothing is copied, because the whole
    // list of values is built before one is chosen.
    while (!changes.is_empty()) {
        auto const& table = tables[changes.pick(tables.size())];
        auto const columns = list_texts(workspace, "SELECT name FROM pragma_table_info('" + table + "')");
        auto const& column = columns[changes.pick(columns.size())];
        auto const key = *find_key_columns(workspace, table).value();
        // The order by key makes a place mean a definite row. Behind the last row the query finds
        // nothing: as a condition it then matches no row, and as a value it gives NULL.
        auto const row_at = [&](std::size_t place) { return " FROM " + table + " ORDER BY " + key + " LIMIT 1 OFFSET " + std::to_string(place); };
        auto const changed = " WHERE (" + key + ") = (SELECT " + key + row_at(changes.pick(4)) + ")";
        std::string const values[] {
            column + " + 1", column + " - 1", "NULL", "0", "4294967295", "''", "upper(" + column + ")", "printf('%036d', 5)", "printf('%064d', 5)", "zeroblob(32)",
            "CAST(" + column + " AS BLOB) || x'00'", "'proxied'", "'prepared'", "'paired'", "'promoted'", "'released'", "'received'",
            "(SELECT " + column + row_at(changes.pick(4)) + ")"
        };
        // There are 18 values, so 0 to 17 update and 18 deletes: a byte of 37 gives 37 % 19 = 18,
        // a deletion, while 19 gives 0, which adds 1 to the column.
        auto const what = changes.pick(std::size(values) + 1);
        (void)execute_batch(workspace, what < std::size(values) ? "UPDATE " + table + " SET " + column + " = " + values[what] + changed : "DELETE FROM " + table + changed);
    }
    for (auto const& guard : guards)
        check(execute_batch(workspace, guard).has_value());
}

// A file on its way, and the computer to which it goes.
struct Arrival {
    // Copies the receiver at once, so an Arrival has to be made before the receiver takes the
    // file. The context is only a view, so the text behind it must outlive the Arrival, as the
    // string literals passed below do.
    Arrival(std::string name, std::string_view tag, std::string_view sealed_for, Bytes bytes, Computer& receiver)
        : command(std::move(name))
        , magic(join_bytes(tag, std::uint8_t { 0 }, std::uint8_t { 1 }))
        , context(bytes_of(sealed_for))
        , file(std::move(bytes))
        , slot_id(receiver.slot_id)
    {
        receiver.leave(receiver_folder.path);
    }

    // The magic bytes stand before the sealed part, so they are skipped for opening and put back
    // in front afterwards.
    Bytes change_file(Changes& changes) const
    {
        auto const key = *decode_transfer_code(any_code);
        auto workspace = open_backup_image(open_sealed_record(key, context, ByteView(file).subspan(magic.size())).value()).value();
        change_rows(workspace, changes);
        return join_bytes(magic, seal_record(key, context, pack_backup_image(workspace).value()).value());
    }

    std::string command;
    Bytes magic;
    ByteView context;
    Bytes file;
    std::string slot_id;
    TemporaryFolder receiver_folder;
};

// The role goes to the reserve and back, and the reserve is called to service again.
std::list<Arrival> play_all_steps()
{
    OfficeNetwork const network;
    TestClient::Arguments const main_address { { "address", "10.0.0.1" }, { "isolatedConfirmed", true } };
    TestClient::Arguments const reserve_address { { "address", "10.0.0.2" }, { "isolatedConfirmed", true } };
    // Only the promote commands are sent isolatedConfirmed. For the others it is removed from the
    // lambda's own copy of the arguments.
    auto const start = [](Computer& computer, std::string command, TestClient::Arguments arguments) {
        if (!command.starts_with("promote"))
            arguments.erase("isolatedConfirmed");
        return computer.page.call<DrawLanEndpoint>(std::move(command), std::move(arguments));
    };
    Computer primary;
    Computer reserve;
    Computer third;
    Computer station;
    Secretary secretary { station.page };
    // A list builds each Arrival in place and never moves it when more are added.
    std::list<Arrival> arrivals;

    secretary.confirm(start(primary, "start_desktop_draw_lan", main_address), 'a');
    primary.page.call("stop_desktop_draw_lan");
    arrivals.emplace_back("prepare_desktop_draw_lan_reserve", "TREVALON-BACKUP", "trevalon.desktop-backup:1", primary.save("save_desktop_backup"), reserve);
    // The reserve really takes the file, as the relay and the promotion below build on it.
    check(reserve.takes(arrivals.back().command, arrivals.back().file));

    auto const relay = start(reserve, "start_desktop_draw_lan_relay", reserve_address);
    secretary.confirm(primary.page.call<DrawLanEndpoint>("start_desktop_draw_lan_protected", { { "address", "10.0.0.1" }, { "reserveAddress", "10.0.0.2" }, { "reserveCode", relay.code } }), 'b');
    secretary.confirm(start(reserve, "promote_desktop_draw_lan_reserve", reserve_address), 'c');
    primary.page.call("stop_desktop_draw_lan");
    reserve.page.call("stop_desktop_draw_lan");
    // The third computer does not take this file here, as no later step needs it to; only its
    // state before is kept.
    arrivals.emplace_back("restore_desktop_draw_lan_reserve_backup", "TREVALON-LAN-RESERVE-BACKUP", "trevalon.desktop-draw-lan-reserve-backup:1", reserve.save("save_desktop_draw_lan_reserve_backup"), third);

    // The reserve releases the role in answer to this request, so the primary has to make it
    // first.
    auto const request = primary.page.call<std::string>("request_desktop_draw_lan_return");
    arrivals.emplace_back("receive_desktop_draw_lan_return", "TREVALON-LAN-RETURN", "trevalon.desktop-draw-lan-return-backup:1", reserve.save("release_desktop_draw_lan_return", { { "request", request }, { "confirmed", true } }), primary);
    check(primary.takes(arrivals.back().command, arrivals.back().file));

    secretary.confirm(start(primary, "promote_desktop_draw_lan_reserve", main_address), 'd');
    primary.page.call("stop_desktop_draw_lan");
    arrivals.emplace_back("receive_desktop_draw_lan_rearm", "TREVALON-LAN-REARM", "trevalon.desktop-draw-lan-rearm-backup:1", primary.save("save_desktop_draw_lan_rearm"), reserve);
    return arrivals;
}

}

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size)
{
    static auto const arrivals = play_all_steps();
    Changes changes({ data, size });
    // The first byte counts in the order of the steps: 6 gives 6 % 4 = 2, the file of the return.
    auto const& arrival = *std::next(arrivals.begin(), static_cast<std::ptrdiff_t>(changes.pick(arrivals.size())));

    Computer computer(arrival.receiver_folder.path, arrival.slot_id);
    auto const part = computer.part();
    if (computer.takes(arrival.command, arrival.change_file(changes))) {
        // A file that was taken may change the part, so it is only asked for and not compared.
        computer.part();
    } else {
        check(computer.part() == part);
        check(computer.takes(arrival.command, arrival.file));
    }
    return 0;
}

/*
 * Writes a competition into a sealed file of one of four kinds and restores such a file into an
 * empty workspace. Writing copies the database, applies the role change to the copy, tests the
 * result, and puts the sealed image behind the magic of its kind; the live competition changes
 * only after the file is flushed. Restoring goes through magic, seal, image, roster and role state
 * before it copies rows. handover_state_admits judges both directions, so both ask the same of the
 * role state.
 */
#include "backup/DesktopBackup.h"

#include <fmt/format.h>

#include "backup/BackupImage.h"
#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawHistory.h"
#include "coordination/DrawReserve.h"
#include "coordination/RestoredLine.h"
#include "database/WorkspaceTables.h"
#include "platform/Sealing.h"

namespace {

struct Format {
    std::string_view tag;
    std::string_view context;
    std::string_view name_prefix;
    std::string_view extension;
    // Why the state of the coordinator's role does not allow such a backup.
    char const* refusal;

    // The zero byte ends the tag, so a longer tag that begins with the same letters cannot match.
    Bytes magic() const { return join_bytes(tag, std::uint8_t { 0 }, std::uint8_t { 1 }); }
};

constexpr auto role_is_handed_over = "Роль уже передана. Повторно выпустите файл передачи с исходным запросом.";

Format format_of(DesktopBackupKind kind)
{
    switch (kind) {
    case DesktopBackupKind::Workspace:
        return { "TREVALON-BACKUP", "trevalon.desktop-backup:1", "trevalon-backup-", ".trevalon-backup", role_is_handed_over };
    case DesktopBackupKind::Reserve:
        return { "TREVALON-LAN-RESERVE-BACKUP", "trevalon.desktop-draw-lan-reserve-backup:1", "trevalon-lan-reserve-", ".trevalon-lan-backup", role_is_handed_over };
    case DesktopBackupKind::Return:
        return { "TREVALON-LAN-RETURN", "trevalon.desktop-draw-lan-return-backup:1", "trevalon-lan-return-", ".trevalon-lan-return", "Сначала завершите передачу роли на резерве." };
    case DesktopBackupKind::Rearm:
        return { "TREVALON-LAN-REARM", "trevalon.desktop-draw-lan-rearm-backup:1", "trevalon-lan-rearm-", ".trevalon-lan-rearm", "Файл доступен для подготовленного повторного подключения резерва." };
    }
    __builtin_unreachable();
}

// A rearm is current only while the digest in its proof equals the one derived now for the same
// coordinator. Without a rearm or a proxied failover the digest is not derived at all.
Result<bool> has_current_rearm(OpenCompetition& competition)
{
    auto rearm = TRY(read_draw_lan_rearm(competition));
    return rearm && TRY(read_proxied_draw_lan_failover(competition))
        && rearm->proof.seed_digest == TRY(derive_reserve_seed_digest(competition, rearm->proof.coordinator_id));
}

// Whether the role of the coordinator is where a backup of this kind makes sense.
Result<bool> handover_state_admits(OpenCompetition& competition, DesktopBackupKind kind)
{
    using State = DrawLanReserveState;

    auto returning = TRY(read_draw_lan_return_phase(competition));
    auto reserve = TRY(read_draw_lan_failover(competition));
    // True from the moment a return phase exists until it is received; with no return phase, or a
    // received one, the role does not count as released.
    bool is_released = returning && !returning->is_received;
    switch (kind) {
    case DesktopBackupKind::Workspace:
        return !is_released;
    case DesktopBackupKind::Reserve:
        return !is_released && reserve && (reserve->state == State::Paired || reserve->state == State::Promoted);
    case DesktopBackupKind::Return:
        return is_released && reserve->state == State::Promoted;
    case DesktopBackupKind::Rearm:
        // Any return phase rules out a rearm, even a received one, which Workspace and Reserve
        // would allow.
        return !returning && TRY(has_current_rearm(competition));
    }
    return false;
}

DatabaseResult<> copy_backup_table_rows(Connection& source, Connection& destination, WorkspaceTable const& table)
{
    auto const key = TRY(find_key_columns(source, table.name)).value();
    // SELECT * leaves out a hidden rowid, so the destination assigns new ones; inserting in rowid
    // order keeps the rows of a growing table in their sequence.
    auto const order = table.traits & WorkspaceTable::Growing ? "rowid" : key;
    auto rows = TRY(Statement::prepare(source, fmt::format("SELECT * FROM main.{} ORDER BY {}", table.name, order)));

    // The prepared statement knows its column count before the first step. Three columns give
    // VALUES (?, ?, ?), filled by position, so both tables need the same columns in the same
    // order.
    std::vector<SqlValue> values(static_cast<std::size_t>(rows.row().column_count()), std::nullopt);
    auto insert = fmt::format("INSERT INTO main.{} VALUES (?", table.name);
    for (std::size_t column = 1; column < values.size(); ++column)
        insert += ", ?";
    auto insertion = TRY(Statement::prepare(destination, insert + ")"));

    while (TRY(rows.step())) {
        auto row = rows.row();
        for (std::size_t column = 0; column < values.size(); ++column)
            values[column] = row.column_value(static_cast<int>(column));
        TRY(insertion.bind(values));
        TRY(insertion.step());
    }
    return {};
}

Result<> fill_empty_workspace(Connection& workspace, OpenCompetition& backup)
{
    auto transaction = TRY(Transaction::begin(workspace));
    // The test lies in the same transaction as the copying, so rows that another connection adds
    // in between cannot go unnoticed.
    if (TRY(workspace_holds_rows(workspace)))
        return fail(ErrorCode::backup_destination_not_empty);
    // A set-up that has its results comes at the revision at which it stopped.
    TRY(without_trigger(workspace, "local_result_setup_initial_revision", [&]() -> Result<> {
        for (auto const& table : workspace_tables_with(WorkspaceTable::Travels))
            TRY_OR(copy_backup_table_rows(backup.database, workspace, table), ErrorCode::backup_invalid);
        return {};
    }));
    // What is opened in memory only goes on from there.
    auto const line_id = TRY(read_draw_lan_line(backup.database, TRY(backup.package_digest())));
    // Done before the commit, so that a failure to remember the line ends the restore before any
    // row is committed.
    if (line_id && !workspace.file().empty())
        TRY(remember_restored_line(workspace.file(), *line_id));
    TRY(transaction.commit());
    return {};
}

}

Result<SavedFileLocation> write_desktop_backup_file(OpenCompetition& competition, std::filesystem::path const& workspace_folder, DesktopBackupKind kind)
{
    // Asked of the live database first, so that the operator gets the refusal written for this
    // kind; write_backup_with_role tests only the copy and answers with a general failure.
    if (!TRY(handover_state_admits(competition, kind)))
        return fail(draw_lan_conflict(format_of(kind).refusal));
    return write_backup_with_role(competition, workspace_folder, kind, [](OpenCompetition&) -> Result<> { return {}; });
}

// give_role_away runs twice, on the copy and then on the live competition, so it must work on
// either and bring both to the same role state.
Result<SavedFileLocation> write_backup_with_role(OpenCompetition& competition, std::filesystem::path const& workspace_folder, DesktopBackupKind kind, std::function<Result<>(OpenCompetition&)> const& give_role_away)
{
    constexpr auto failure = ErrorCode::backup_writing_failed;
    auto const format = format_of(kind);

    auto copy = TRY(copy_for_backup(competition.database, kind == DesktopBackupKind::Workspace ? CoordinatorClaims::Keep : CoordinatorClaims::Drop));
    // What was just copied must open again, and still be what the operator sees.
    auto copied = TRY(load_roster_import(copy, competition.key));
    OpenCompetition in_copy { copy, copied };
    if (copied.roster != competition.roster)
        return fail(failure);
    TRY(give_role_away(in_copy));
    // restore_desktop_backup_file makes the same test, so a copy that fails here would give a file
    // that could not be restored.
    if (!TRY(handover_state_admits(in_copy, kind)))
        return fail(failure);

    auto magic = format.magic();
    // Packed only after give_role_away has run on the copy, so that the image carries the changed
    // role.
    auto sealed = TRY_OR(competition.seal(bytes_of(format.context), TRY(pack_backup_image(copy))), failure);
    // An image within the limit can pass it once the magic and the sealing are added, and
    // restoring measures the whole file.
    if (magic.size() + sealed.size() > greatest_backup_size)
        return fail(too_large_for_backup());
    auto file = TRY(backup_files.create_file(workspace_folder, format.name_prefix, format.extension));
    TRY(file.append(magic));
    TRY(file.append(sealed));
    TRY(file.flush());
    // An error before this line leaves the live role as it was; by now the whole content has been
    // flushed.
    TRY(give_role_away(competition));
    return file.publish();
}

Result<SavedFileLocation> write_reserve_journal_copy(OpenCompetition& competition, std::filesystem::path const& workspace_folder)
{
    auto reserve = TRY(read_draw_lan_failover(competition));
    // These states get a message of their own. The others are still judged by
    // handover_state_admits, which takes only Paired and Promoted for a Reserve.
    if (!reserve || reserve->state == DrawLanReserveState::None || reserve->state == DrawLanReserveState::Prepared)
        return fail(draw_lan_conflict("Копия журнала доступна после подключения резерва к основному координатору."));
    return write_desktop_backup_file(competition, workspace_folder, DesktopBackupKind::Reserve);
}

Result<std::pair<OpenRoster, WorkspaceSummary>> restore_desktop_backup_file(Connection& workspace, ByteView file, std::optional<Bytes32> const& roster_key, DesktopBackupKind kind)
{
    constexpr auto failure = ErrorCode::backup_invalid;
    constexpr std::uint32_t first_version_with_rearm = 10;
    auto const format = format_of(kind);

    auto magic = format.magic();
    // Tested before the key, so a file of another kind is reported as invalid even when no key is
    // given.
    if (file.size() > greatest_backup_size || !text_of(file).starts_with(text_of(magic)))
        return fail(failure);
    if (!roster_key)
        return fail(ErrorCode::invalid_transfer_code);
    auto image = TRY_OR(open_sealed_record(*roster_key, bytes_of(format.context), file.subspan(magic.size())), failure);
    // The minimum applies to the version stored in the image, before migrations raise it: 10 for a
    // Rearm, 4 for the other kinds.
    auto backup = TRY_OR(open_backup_image(image, kind == DesktopBackupKind::Rearm ? first_version_with_rearm : oldest_backup_version), failure);

    auto open = TRY_OR(load_roster_import(backup, roster_key), failure);
    auto status = TRY_OR(read_workspace_summary(backup), failure);
    OpenCompetition in_backup { backup, open };
    if (!TRY_OR(handover_state_admits(in_backup, kind), failure))
        return fail(failure);
    // The workspace is first touched here, after every test of the backup. The error keeps its own
    // code, so the caller can tell a destination that is not empty from an invalid file.
    TRY(fill_empty_workspace(workspace, in_backup));
    return std::pair(std::move(open), std::move(status));
}

/*
 * Brings a copy of a coordinator's workspace up to date with the original, and condenses the
 * history of a workspace into one digest. Both read the same two tables, the revisions of the
 * programs and the receipts of confirmed ones, in a fixed order. For the copy, the shared part of
 * the history has to be equal row by row before newer rows are added. Sealed records are moved and
 * hashed as stored, without being opened.
 */
#include "coordination/DrawHistory.h"

#include <algorithm>
#include <map>

#include "base/Hex.h"
#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawReserve.h"
#include "database/Query.h"
#include "platform/Sealing.h"

namespace {

struct Revision {
    std::string program_id;
    std::uint32_t revision;
    Bytes sealed_record;
    std::int64_t recorded_at;

    // Compares the sealed bytes and the time too, so another record under the same number counts
    // as different.
    bool operator==(Revision const&) const = default;
};

struct Receipt {
    std::string program_id;
    std::uint32_t revision;
    std::string command_id;
    Bytes candidate_digest;
    Bytes confirmation_digest;

    bool operator==(Receipt const&) const = default;
};

Result<std::vector<Revision>> read_revisions(Connection& database, Bytes32 const& package_digest)
{
    // The code below relies on this order: the last row of a program is its latest, the comparison
    // goes by position, and the digest depends on it.
    return TRY(query_all_rows(database,
        "SELECT program_id, revision, sealed_record, recorded_at FROM local_draw_revision"
        " WHERE workspace_id = 1 AND package_digest = ?1 ORDER BY program_id, revision",
        { package_digest },
        [](Row const& row) { return Revision { row.column_text(0), row.column_u32(1), row.column_bytes(2), row.column_i64(3) }; }));
}

Result<std::vector<Receipt>> read_receipts(Connection& database, Bytes32 const& package_digest)
{
    return TRY(query_all_rows(database,
        "SELECT program_id, revision, command_id, candidate_digest, confirmation_digest FROM local_draw_lan_receipt"
        " WHERE workspace_id = 1 AND package_digest = ?1 ORDER BY program_id, revision",
        { package_digest },
        [](Row const& row) { return Receipt { row.column_text(0), row.column_u32(1), row.column_text(2), row.column_bytes(3), row.column_bytes(4) }; }));
}

// What the original has beyond the copy's latest revision of each program. The rest must be the same.
template<typename Entry>
Result<std::vector<Entry>> find_newer(std::vector<Entry> const& copy, std::vector<Entry> original, std::map<std::string, std::uint32_t> const& latest_of_copy)
{
    // The limit comes from the revisions for receipts as well. A receipt of the original for a
    // revision that the copy already has must therefore be in the copy too.
    auto const is_known = [&](Entry const& entry) {
        auto const latest = latest_of_copy.find(entry.program_id);
        return latest != latest_of_copy.end() && entry.revision <= latest->second;
    };
    // Has to be stable, as the known part is compared by position. With A1 and A2 in the copy and
    // A1, A2, A3 and B1 in the original, A3 and B1 are newer. Were there only A1 in the original,
    // the lengths would differ and the result would be a conflict.
    auto const newer = std::ranges::stable_partition(original, is_known);
    if (!std::equal(original.begin(), newer.begin(), copy.begin(), copy.end()))
        return fail(draw_lan_conflict("История жеребьёвки в копии расходится с сохранённой историей координатора."));
    return std::vector<Entry>(std::move_iterator(newer.begin()), std::move_iterator(newer.end()));
}

Bytes with_length(ByteView part)
{
    // The length keeps neighbouring parts apart in the hash: "ab" before "c" has the lengths 2 and
    // 1, "a" before "bc" has 1 and 2.
    return join_bytes(std::uint64_t { part.size() }, part);
}

Bytes with_length(std::string const& part)
{
    return with_length(bytes_of(part));
}

}

Result<> collect_draw_revisions_for_line(Connection& copy, Connection& original, Bytes32 const& package_digest)
{
    auto const line_id = TRY(read_draw_lan_line(copy, package_digest));
    // A copy without a line is refused even when the original has none either.
    if (!line_id || TRY(read_draw_lan_line(original, package_digest)) != line_id)
        return fail(draw_lan_conflict("Копия относится к другой линии координатора."));

    auto const known_revisions = TRY(read_revisions(copy, package_digest));
    std::map<std::string, std::uint32_t> latest;
    for (auto const& revision : known_revisions)
        latest[revision.program_id] = revision.revision;
    auto const revisions = TRY(find_newer(known_revisions, TRY(read_revisions(original, package_digest)), latest));
    auto const known_receipts = TRY(read_receipts(copy, package_digest));
    auto const receipts = TRY(find_newer(known_receipts, TRY(read_receipts(original, package_digest)), latest));

    // Both tables have been compared by now, so a conflict leaves the copy as it was. An insert
    // that fails does not take back those before it; that needs a transaction around the call.
    for (auto const& [program_id, revision, sealed_record, recorded_at] : revisions)
        TRY(execute_statement_with_params(copy,
            "INSERT INTO local_draw_revision (workspace_id, package_digest, program_id, revision, sealed_record, recorded_at)"
            " VALUES (1, ?1, ?2, ?3, ?4, ?5)",
            { package_digest, program_id, revision, sealed_record, recorded_at }));
    for (auto const& [program_id, revision, command_id, candidate_digest, confirmation_digest] : receipts)
        TRY(execute_statement_with_params(copy,
            "INSERT INTO local_draw_lan_receipt (workspace_id, package_digest, program_id, revision, command_id, candidate_digest, confirmation_digest)"
            " VALUES (1, ?1, ?2, ?3, ?4, ?5, ?6)",
            { package_digest, program_id, revision, command_id, candidate_digest, confirmation_digest }));
    return {};
}

Result<std::string> derive_reserve_seed_digest(OpenCompetition& competition, std::string const& line_id)
{
    auto const package_digest = TRY(competition.package_digest());
    // The leading text, the word before each row, the widths and the order all shape the result.
    // If one changes, two computers with the same history get different digests unless both have
    // the change.
    auto history = join_bytes("trevalon.draw-lan-reserve-seed:1", package_digest, with_length(line_id));
    for (auto const& [program_id, revision, sealed_record, recorded_at] : TRY(read_revisions(competition.database, package_digest)))
        append_to(history, join_bytes("revision", with_length(program_id), revision, with_length(sealed_record), static_cast<std::uint64_t>(recorded_at)));
    for (auto const& [program_id, revision, command_id, candidate_digest, confirmation_digest] : TRY(read_receipts(competition.database, package_digest)))
        append_to(history, join_bytes("receipt", with_length(program_id), revision, with_length(command_id), with_length(candidate_digest), with_length(confirmation_digest)));
    return to_hex(sha256(history));
}

/*
 * Keeps the authorization state in a single SQLite row: the installation's secret, protected by
 * the platform, and the state, sealed with a key derived from that secret. All access goes through
 * run, which loads the row or makes a first state, reads the clocks, lets the caller's step work
 * on the state, and stores what changed. Loading, step and storing lie in one transaction.
 */
#include "managed/AuthorizationStore.h"

#include <algorithm>

#include "managed/SlotFolders.h"
#include "platform/DataProtection.h"
#include "platform/Files.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

namespace fs = std::filesystem;

namespace {

constexpr auto unavailable = ErrorCode::managed_access_unavailable;
constexpr std::string_view state_context = "trevalon.offline-workspace.state:1";
constexpr std::size_t greatest_installation = 32'768;
// Checked when writing as well as when reading, so that no state is stored that the next run would
// turn away.
constexpr std::size_t greatest_payload = 8 << 20;
// SQLite waits this long for the lock of another connection before it gives up.
constexpr int busy_timeout = 2000; // in milliseconds

struct StoredRow {
    Bytes installation;
    Bytes payload;
};

struct OpenState {
    Bytes installation; // protected
    InstallationSecret secret;
    AuthorizationState state;
};

Result<Connection> open_store(fs::path const& folder)
{
    TRY(ensure_folder(folder));
    auto const path = folder / "authorization.sqlite3";
    TRY(inspect_plain_file(path));
    auto database = TRY(Connection::open(path));
    database.set_busy_timeout(busy_timeout);
    // SQLite then syncs to disk at each critical moment, so a committed state is meant to outlast
    // a power failure.
    TRY(execute_batch(database, "PRAGMA synchronous = FULL"));
    return database;
}

Result<std::optional<StoredRow>> read_row(Connection& database)
{
    TRY(execute_batch(database,
        "CREATE TABLE IF NOT EXISTS authorization ("
        "id INTEGER PRIMARY KEY CHECK (id = 1),"
        "installation BLOB NOT NULL,"
        "payload BLOB NOT NULL)"));
    // A value out of bounds comes as null, which is no blob.
    return TRY(query_optional_row(database,
        "SELECT CASE WHEN length(installation) BETWEEN 1 AND ?1 THEN installation END,"
        " CASE WHEN length(payload) BETWEEN 1 AND ?2 THEN payload END"
        " FROM authorization WHERE id = 1",
        { greatest_installation, greatest_payload },
        [](Row const& row) { return StoredRow { row.column_bytes(0), row.column_bytes(1) }; }));
}

Bytes32 state_key(InstallationSecret const& secret)
{
    return secret.derive(state_context);
}

// Opens from the outside in: the platform gives back the 32 bytes of the secret, the key derived
// from them opens the payload, and the JSON in it becomes the state. The protected secret is
// carried along for store_state.
Result<OpenState> open_state(StoredRow const& row)
{
    auto const bytes = TRY(unprotect_data(row.installation));
    Bytes32 secret;
    if (bytes.size() != secret.size())
        return fail(unavailable);
    std::ranges::copy(bytes, secret.begin());
    InstallationSecret const installation(secret);
    auto const text = TRY(open_sealed_record(state_key(installation), bytes_of(state_context), row.payload));
    auto state = TRY_OR(json::read<AuthorizationState>(text_of(text)), unavailable);
    return OpenState { row.installation, installation, std::move(state) };
}

Result<OpenState> make_state(fs::path const& folder)
{
    auto const slots = managed_slots_in(folder);
    std::error_code error;
    // Copies without a stored state mean that the state was lost. A new secret could not open
    // their roster keys, so none is made. A folder that cannot be read counts as not empty.
    if (TRY(inspect_folder(slots)) && (!fs::is_empty(slots, error) || error))
        return fail(unavailable);
    Bytes32 secret;
    TRY(fill_with_random_bytes(secret));
    return OpenState { TRY(protect_data(secret)), InstallationSecret(secret), {} };
}

Result<> store_state(Connection& database, OpenState const& open)
{
    auto const payload = TRY(seal_record(state_key(open.secret), bytes_of(state_context), bytes_of(json::write(open.state))));
    if (payload.size() > greatest_payload)
        return fail(unavailable);
    // On conflict only the payload is replaced. The secret stays as it was first written.
    TRY(execute_statement_with_params(database,
        "INSERT INTO authorization (id, installation, payload) VALUES (1, ?1, ?2)"
        " ON CONFLICT(id) DO UPDATE SET payload = excluded.payload",
        { open.installation, payload }));
    return {};
}

}

Result<> Authorization::observe_signed_time(std::uint64_t signed_at, Resynchronize resynchronize)
{
    // Passes the clock reading of this run. After an error, now keeps its earlier value.
    now = TRY(::observe_signed_time(state.clock, anchor, clocks, signed_at, resynchronize));
    return {};
}

Result<ManagedSlot*> Authorization::find_slot(std::string_view id)
{
    auto const slot = std::ranges::find(state.workspaces, id, &ManagedSlot::id);
    if (slot == state.workspaces.end())
        return fail(ErrorCode::managed_operator_code_invalid);
    // Points into state.workspaces, so it must not be used after slots have been added or removed.
    return &*slot;
}

// The step returns nothing, so it cannot call off the transaction: whatever it has changed in the
// state is stored. An error of its own has to reach the caller through what it captures.
Result<> AuthorizationStore::run(std::function<void(Authorization&)> const& step) const
{
    std::lock_guard const lock(m_mutex);
    auto database = TRY_OR(open_store(m_folder), unavailable);
    auto transaction = TRY_OR(Transaction::begin(database), unavailable);
    auto const row = TRY_OR(read_row(database), unavailable);
    auto open = TRY_OR(row ? open_state(*row) : make_state(m_folder), unavailable);
    // Without a row this is empty and differs from any state. The first run therefore stores the
    // new secret even if the step changes nothing.
    auto const before = row ? std::optional(open.state) : std::nullopt;

    auto const clocks = ClockReading::take();
    auto const now = observe_clock(open.state.clock, m_anchor, clocks);
    // If the clock is refused, the step is left out, but a change to the clock state is still
    // stored and committed. The error is returned after that.
    if (now) {
        Authorization authorization { open.secret, open.state, database, *now, m_anchor, clocks };
        step(authorization);
    }

    if (open.state != before)
        TRY_OR(store_state(database, open), unavailable);
    TRY_OR(transaction.commit(), unavailable);
    if (!now)
        return fail(now.error());
    return {};
}

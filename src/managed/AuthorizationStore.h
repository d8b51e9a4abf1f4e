#pragma once

#include <functional>
#include <mutex>

#include "database/Query.h"
#include "managed/AuthorizationState.h"

// What one step of work sees of the store. Nobody else reads or changes it meanwhile.
struct Authorization {
    InstallationSecret const& secret;
    AuthorizationState& state;
    Connection& database; // for tables beside the state's
    std::uint64_t now; // the trusted time

    // Takes in when a verified document was signed, which may move the present time.
    Result<> observe_signed_time(std::uint64_t signed_at, Resynchronize);

    // managed_operator_code_invalid for a slot that the state does not have, as for a wrong code.
    Result<ManagedSlot*> find_slot(std::string_view id);

    // Of the clock.
    std::optional<ClockAnchor>& anchor;
    ClockReading const& clocks;
};

// The state of AuthorizationState.h on the disk: authorization.sqlite3 in the folder of the competitions on loan, with one row.
//
//     installation   the installation's secret, protected for this user (platform/DataProtection.h)
//     payload        the JSON of the state, sealed under a key that is derived from the secret
//
// A store that cannot be read in full is managed_access_unavailable and stays as it is. It is never replaced by an empty one:
// that would take every competition on loan from its operators. So a new store is made only while there is no slot.
class AuthorizationStore {
public:
    explicit AuthorizationStore(std::filesystem::path folder)
        : m_folder(std::move(folder))
    {
    }

    std::filesystem::path const& folder() const { return m_folder; }

    // Runs a step that takes an Authorization& and returns a Result, and stores the state as the step leaves it, also when it
    // fails: a wrong code stays counted. When storing fails, nothing has changed, and the answer is managed_access_unavailable.
    //
    // Every program on this computer waits while a step runs, and after two seconds gives up. Files are read and written before
    // or after it. A step must not call this again.
    template<typename Step>
    std::invoke_result_t<Step, Authorization&> update(Step const& step) const
    {
        std::optional<std::invoke_result_t<Step, Authorization&>> answer;
        TRY(run([&](Authorization& authorization) { answer = step(authorization); }));
        return std::move(*answer);
    }

private:
    Result<> run(std::function<void(Authorization&)> const&) const;

    std::filesystem::path m_folder;
    mutable std::mutex m_mutex; // one step at a time, each of which may move the anchor
    mutable std::optional<ClockAnchor> m_anchor;
};

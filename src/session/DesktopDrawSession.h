#pragma once

#include <optional>

#include "base/BreakableMutex.h"
#include "roster/RosterPackage.h"

// The roster that was opened with its transfer code, and whatever runs beside the commands for its sake. Who works with
// the roster or in its workspace holds the session meanwhile, so that such work never overlaps.
class DesktopDrawSession {
public:
    class Hold {
    public:
        OpenRoster const& operator*() const { return *m_roster; }
        OpenRoster const* operator->() const { return m_roster; }

        // Lets others work while this command waits for the network. The roster must not be used any more.
        void release() { m_lock.unlock(); }

    private:
        friend DesktopDrawSession;

        Hold(BreakableMutex::Lock lock, OpenRoster const& roster)
            : m_lock(std::move(lock))
            , m_roster(&roster)
        {
        }

        BreakableMutex::Lock m_lock;
        OpenRoster const* m_roster;
    };

    // Waits for whoever holds the session. draw_locked when no roster is open.
    Result<Hold> hold();

    // Replaces the open roster and ends what runs for it. The same roster with the same key stays as it is.
    Result<> open(OpenRoster);

    // Ends everything that runs beside the commands and forgets the roster. A broken session ends as well, and answers
    // storage_unavailable.
    Result<> stop_background_sessions();

private:
    BreakableMutex m_mutex;
    std::optional<OpenRoster> m_roster;
};

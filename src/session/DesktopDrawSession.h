#pragma once

#include <memory>
#include <optional>

#include "base/BreakableMutex.h"
#include "coordination/Coordinator.h"
#include "coordination/DrawLanClient.h"
#include "exchange/LanExchange.h"
#include "exchange/WebExchange.h"
#include "roster/OpenCompetition.h"

// The roster that was opened with its transfer code, and whatever runs beside the commands for its sake. Who works with
// the roster or in its workspace holds the session meanwhile, so that such work never overlaps. What runs beside the
// commands never takes it.
class DesktopDrawSession {
    // Requests to the coordinator of another computer end with the roster for which they were made.
    struct DrawClients {
        std::shared_ptr<DrawLanClient> changes { std::make_shared<DrawLanClient>() };
        std::shared_ptr<DrawLanClient> news { std::make_shared<DrawLanClient>() };

        void close() const;
    };

    struct OpenState {
        OpenRoster roster;
        std::shared_ptr<CompetitionMemory> memory { std::make_shared<CompetitionMemory>() };
        DrawClients draw_clients {};
        std::optional<BackgroundJob> reading {};
    };

public:
    class Hold {
    public:
        OpenRoster const& operator*() const { return m_state->roster; }
        OpenRoster const* operator->() const { return &m_state->roster; }

        // With the memory that all commands share.
        OpenCompetition competition_in(Connection& database) const { return { database, m_state->roster, m_state->memory }; }

        // One for the changes of start orders, one to hear of confirmed ones, so that neither waits for the other.
        std::shared_ptr<DrawLanClient> const& draw_changes() const { return m_state->draw_clients.changes; }
        std::shared_ptr<DrawLanClient> const& draw_news() const { return m_state->draw_clients.news; }

        // Ends all requests to the coordinator: this computer's part has changed, and what they hear may not hold any more.
        void renew_draw_clients() { std::exchange(m_state->draw_clients, {}).close(); }

        // Lets others work while this command writes a file. The roster must not be used any more.
        void release() { m_lock.unlock(); }

    private:
        friend DesktopDrawSession;

        Hold(BreakableMutex::Lock lock, OpenState& state)
            : m_lock(std::move(lock))
            , m_state(&state)
        {
        }

        BreakableMutex::Lock m_lock;
        OpenState* m_state;
    };

    // Waits for whoever holds the session. draw_locked when no roster is open.
    Result<Hold> hold();

    // Replaces the open roster and ends what runs for it, and what a killed program has left running in the database that comes with
    // the new one. The same roster with the same key stays as it is.
    Result<> open(OpenRoster, WorkspaceDatabases&, std::filesystem::path const& database);

    // Reads the journals, which takes long in a large competition, before the first save needs them. One that comes earlier reads
    // them itself.
    void read_journals_ahead(WorkspaceDatabases&, std::filesystem::path database);

    // Ends what commands wait for at other computers, and keeps the roster for what they still have to save. Never waits: who holds
    // the session at the moment may begin to wait afterwards.
    void leave_other_computers();

    // Ends everything that runs beside the commands and forgets the roster; when something ends with a failure, that is the
    // answer and the roster stays. A broken session ends as well, and answers storage_unavailable.
    Result<> stop_background_sessions();

    // Stopped and asked without holding the session.
    DrawLanCoordinator draw_coordinator;
    LanExchange score_lan { mark_exchange };
    LanExchange jumping_lan { protocol_exchange };
    WebExchange score_web { mark_exchange };
    WebExchange jumping_web { protocol_exchange };

private:
    Result<> stop_all();

    BreakableMutex m_mutex; // held by who holds the session; guards m_open
    std::optional<OpenState> m_open;
};

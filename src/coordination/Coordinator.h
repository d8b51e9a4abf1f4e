#pragma once

#include "base/BackgroundJob.h"
#include "coordination/DrawLanClient.h"
#include "coordination/DrawRoles.h"
#include "coordination/Succession.h"
#include "platform/Socket.h"
#include "roster/CompetitionHandle.h"

// What the operator of another computer needs to reach a coordinator.
struct DrawLanEndpoint {
    std::string address; // with the port
    std::string code;
    DrawLanMode mode { DrawLanMode::Normal };
    bool is_unused { false }; // no other computer has asked it for a while

    bool operator==(DrawLanEndpoint const&) const = default;
    static json::Table const fields;
};

// Where a protected coordinator finds its reserve, and what it makes sure of there.
struct DrawLanReserveAddress {
    Ipv4Endpoint address;
    std::string code; // as typed
    std::function<Result<>(DrawLanQuestion const&)> check {}; // may ask the reserve, and refuse the start, before the two connect
};

// This computer as the one that decides the start orders for the office. It answers the requests of the others on threads of
// its own until it is stopped.
class DrawLanCoordinator {
public:
    // The others ask every few seconds. Whoever is silent for so long is gone, or has another coordinator.
    explicit DrawLanCoordinator(std::chrono::milliseconds patience = std::chrono::seconds(30))
        : m_patience(patience)
    {
    }

    // The address is one of this computer's. draw_lan_busy while this computer or another program coordinates the
    // competition already, draw_unavailable when nobody can be listened to at the address. A reserve is promoted while it runs
    // as a relay; a protected coordinator has met its reserve before this returns. Where this computer's right to coordinate
    // can end, the coordination ends with it within a second. What becomes of orders from elsewhere is done before anybody is
    // answered, and not at all when the start fails.
    Result<DrawLanEndpoint> start(CompetitionHandle, Ipv4Endpoint const&, DrawLanMode = DrawLanMode::Normal, DrawLanReserveAddress const& = {}, DrawAdmission = {}, OrdersFromElsewhere = OrdersFromElsewhere::Keep);

    // Breaks off all exchanges and answers how the coordination ended. Nothing happens when there is none.
    Result<> stop();

    // Ends the waiting for the reserve, that of a start included, which then fails. Never waits.
    void leave_reserve();

    // Nothing while there is no coordination. Never waits.
    std::optional<DrawLanEndpoint> endpoint() const;

    // When this computer has last answered as a reserve, running or not: its coordinator gets every order from here.
    DrawLanClient::Clock::time_point relayed_at() const;

    // Whether this computer decides alone by now. A coordinator and its reserve hear of each other's orders.
    bool decides() const;

    // What another computer would get for the request. This one asks without the network, which may be down.
    // draw_unavailable while there is no coordination.
    Result<LanDrawResponse> answer(DrawLanRequest const&);

private:
    class Run;
    struct Running {
        BackgroundJob job;
        std::shared_ptr<Run> run;
    };

    Result<> stop_running();

    std::chrono::milliseconds const m_patience;
    std::mutex m_mutex; // one start or stop at a time
    mutable std::mutex m_running_mutex; // guards all below, and is held for a moment only
    std::optional<Running> m_running;
    DrawLanClient::Clock::time_point m_relayed_at { DrawLanClient::Clock::time_point::min() }; // until the last relay ended
    std::shared_ptr<DrawLanClient> m_requests_to_reserve;
};

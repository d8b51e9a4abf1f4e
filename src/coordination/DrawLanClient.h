#pragma once

#include <chrono>
#include <functional>
#include <mutex>
#include <stop_token>

#include "coordination/DrawMessages.h"
#include "lan/DrawExchange.h"
#include "lan/LanAddress.h"

// A coordinator's pairing code is 16 random bytes, which its operator reads to the other computers as 22 characters. Only
// who has the code and the competition's key can talk to the coordinator.
using PairingCode = std::array<std::uint8_t, 16>;
Bytes32 derive_pairing_key(Bytes32 const& competition_key, PairingCode const&);

// Where a computer sends its requests, and with what it proves itself there.
struct DrawLanPartner {
    Ipv4Endpoint address;
    std::string code; // as typed
    Bytes32 competition_key;
    Bytes32 package_digest;
    DrawAdmission admission {};
};

using DrawLanQuestion = std::function<Result<LanDrawResponse>(DrawLanRequest const&)>;

// draw_unavailable, as for a request without an answer.
WorkspaceError draw_lan_unanswered();

// Sends requests to a coordinator, one at a time, from any thread.
class DrawLanClient {
public:
    using Clock = std::chrono::steady_clock;
    struct Line {
        std::optional<std::string> id; // nothing while it has told of no order
        Clock::time_point asked_at; // before the last answer
    };
    struct Answer {
        Ipv4Endpoint from;
        Clock::time_point time;
        std::optional<Line> line; // under which the coordinator confirms orders (ConfirmedOrders.h), once it has said what is confirmed
    };

    // The coordinator's answer or refusal. draw_lan_busy while another request is under way, draw_locked once the client is
    // closed, draw_unavailable when there is no answer for whatever reason: then nobody knows whether the coordinator has done what
    // it was asked for, and the same request must be sent again. Only who asks for confirmed orders is told by
    // invalid_transfer_code that the code or the roster doesn't fit, which no waiting mends. Without the right to ask, that refusal.
    Result<LanDrawResponse> send(DrawLanPartner const&, DrawLanRequest const&);

    // Of a coordinator, with whatever, unless that was more than ten seconds ago: this computer follows it.
    std::optional<Answer> last_answer() const;

    // For good. Breaks off a request that is under way.
    void close() { m_stop.request_stop(); }

private:
    std::mutex m_exchange; // held by the request that is under way
    std::stop_source m_stop;
    mutable std::mutex m_last_answer_mutex;
    std::optional<Answer> m_last_answer;
};

#pragma once

#include <atomic>

#include "exchange/ExchangeJob.h"
#include "exchange/JournalExchange.h"
#include "roster/CompetitionHandle.h"

// Keeps the journals of two or more computers of the office in step. One is the host and listens; the others, its peers,
// connect every 1.2 seconds. Each connection is one exchange (lan/LanSession.h):
//
//     from   to     record
//     peer   host   fingerprint of its journal, "peer-fingerprint"
//     host   peer   likewise, "host-fingerprint"
//                   when the two differ:
//     peer   host   its exchange file, a frame of at most 16 MiB, "peer-packet"
//     host   peer   likewise, "host-packet", as the journal was before it got the other
//                   in any case:
//     peer   host   proof, "peer-ack"
//     host   peer   proof, "host-ack"
//
// Who can't take the other's journal breaks off. Where the two together are more than an exchange carries, the host sends its own all
// the same, so that both can say why; a journal that is too large by itself has a fingerprint of zeros, and none is sent. After
// either the peer waits for a minute.

// One exchange on a fresh connection. Hears of every journal that brought something new, and how many operations, as soon as
// they are saved.
Result<void, LanError> exchange_journals(Socket, LanMode, JournalExchange const&, CompetitionHandle const&, std::function<void(std::uint64_t)> const& on_received);

// Failures are shown in the status, and the exchange goes on until it is stopped.
class LanExchange : public ExchangeJob<DesktopScoreLanStatus> {
public:
    explicit LanExchange(JournalExchange const& journal)
        : m_journal(journal)
    {
    }

    std::uint16_t port() const { return m_journal.lan_port; }

    // The address is the host's, on both sides. Answers the status with which the exchange begins. score_sync_invalid while
    // one runs already, and where the host can't listen.
    Result<DesktopScoreLanStatus> start(CompetitionHandle, LanMode, Ipv4Endpoint const&);

    // A host that has long heard nothing waits for its peers again.
    DesktopScoreLanStatus status() const;

private:
    JournalExchange const& m_journal;
    std::atomic<int> m_conversations { 0 }; // of a host, with peers who have proven themselves
};

/*
 * Carries a journal between two computers over one socket, as often as a background job asks for
 * it. LanExchange::start makes a Run, which opens the listener of a host before the job begins;
 * the job then either serves callers or connects to the host again and again. Both ways end in
 * exchange_in, which needs a session already proven, compares fingerprints and swaps the files
 * only where they differ. What comes of it goes into a status that the job writes and
 * LanExchange::status reads, together with a count of the host's running conversations.
 */
#include "exchange/LanExchange.h"

#include <fmt/format.h>

#include "lan/LanCallers.h"
#include "platform/Clock.h"

using namespace std::chrono_literals;

// On the session of two computers that have proven themselves.
static Result<void, LanError> exchange_in(LanSession, LanMode, JournalExchange const&, CompetitionHandle const&, std::function<void(std::uint64_t)> const& on_received);

namespace {

constexpr std::chrono::milliseconds pause_between_exchanges = 1200ms;
constexpr std::chrono::milliseconds pause_after_too_large = 1min; // both journals fill the line each time, and for nothing
constexpr std::chrono::milliseconds first_pause_without_host = 100ms;
constexpr std::chrono::milliseconds longest_connecting = 700ms;
constexpr std::uint64_t longest_silence = 5000; // in milliseconds, for a host
constexpr Bytes32 fingerprint_of_too_large {}; // of a journal that no exchange carries

// The last return takes it that only a SocketError is left, so each LanRefusal needs its case
// above: one that fell through would make std::get throw.
std::string describe(LanError const& error)
{
    if (auto const* failure = std::get_if<WorkspaceError>(&error))
        return failure->message;
    if (auto const* refusal = std::get_if<LanRefusal>(&error)) {
        switch (*refusal) {
        case LanRefusal::unauthenticated:
            return "Не удалось подтвердить второе устройство. Откройте один и тот же файл состава на обоих компьютерах.";
        case LanRefusal::distrusted:
            return "Второе устройство прервало подключение. Проверьте, что на обоих компьютерах открыт один и тот же файл состава.";
        case LanRefusal::malformed:
            return "Второе устройство вернуло неподдерживаемый ответ обмена.";
        }
    }
    return std::get<SocketError>(error) == SocketError::timed_out
        ? "Соединение не ответило. Обмен повторится автоматически."
        : "Связь прервалась. Обмен повторится автоматически.";
}

// Whether the partner went away and may be back at once.
bool is_disconnection(LanError const& error)
{
    auto const* failure = std::get_if<SocketError>(&error);
    return failure && (*failure == SocketError::ended || *failure == SocketError::disconnected);
}

// Compares only the code, which each journal sets for itself. It decides two things: that a peer
// pauses for a minute, and that a host still sends its journal after it couldn't take the other.
bool is_too_large(LanError const& error, JournalExchange const& journal)
{
    auto const* failure = std::get_if<WorkspaceError>(&error);
    return failure && failure->code == journal.when_too_large;
}

// A host that has long heard nothing waits for its peers again.
bool is_connected(DesktopScoreLanStatus const& status, int conversations)
{
    // A peer stays connected until a failure changes the state. A host also needs a conversation
    // under way or a recent success: with none under way, one 4,000 ms ago is enough and one 6,000
    // ms ago is not. The state has to be tested first, as last_successful_at is sure to have a
    // value only once show_end has set both.
    return status.state == DesktopScoreLanState::Connected
        && (status.mode == LanMode::peer || conversations > 0 || utc_milliseconds() - *status.last_successful_at <= longest_silence);
}

// From one start to its stop. The status belongs to the exchange that started it.
class Run {
public:
    Run(JournalExchange const& journal, CompetitionHandle competition, Bytes32 const& package_digest, JobStatus<DesktopScoreLanStatus>& status, std::atomic<int>& conversations)
        : m_journal(journal)
        , m_competition(std::move(competition))
        , m_package_digest(package_digest)
        , m_status(status)
        , m_conversations(conversations)
    {
    }

    Result<> listen(Ipv4Endpoint const&);

    void be_host(std::stop_token const&);
    void be_peer_of(Ipv4Endpoint const& host, std::stop_token const&);

private:
    Result<LanSession, LanError> greet(Socket, std::stop_token const&);
    void count_received(std::uint64_t added);
    Result<void, LanError> show_end(Result<void, LanError>, std::stop_token const&);
    void show_failure(std::string message, std::stop_token const&);

    // The journal, the status and the count are references to what the LanExchange has, so a Run
    // may not outlive it.
    JournalExchange const& m_journal;
    CompetitionHandle m_competition;
    Bytes32 m_package_digest;
    JobStatus<DesktopScoreLanStatus>& m_status;
    std::atomic<int>& m_conversations;
    // The listener needs a token when it is opened, and the job's own comes only with be_host,
    // which passes its stop on to this one.
    std::stop_source m_stop_listening;
    std::optional<Listener> m_listener;
};

// Has to succeed before be_host, which uses m_listener without a test. Whatever the reason why the
// address can't be opened, the operator gets the same message with the port.
Result<> Run::listen(Ipv4Endpoint const& address)
{
    m_listener.emplace(TRY_OR(Listener::open(address, m_stop_listening.get_token()),
        WorkspaceError(ErrorCode::score_sync_invalid, fmt::format("Не удалось открыть обмен на этом адресе. Проверьте IPv4 компьютера и порт {}.", address.port))));
    return {};
}

void Run::be_host(std::stop_token const& stop)
{
    // Without this a stop of the job wouldn't reach the listener, which knows only the token of
    // m_stop_listening.
    std::stop_callback const interruption(stop, [&] { m_stop_listening.request_stop(); });
    do {
        serve_lan_callers(
            *m_listener, [&](Socket caller) { return greet(std::move(caller), stop); },
            [&](LanSession session) {
                // Counted while it lasts, so that a long exchange doesn't make the host look
                // abandoned when the latest success is more than five seconds old. exchange_in
                // turns standard exceptions into errors, so the count goes down after those as
                // well.
                ++m_conversations;
                auto outcome = exchange_in(std::move(session), LanMode::host, m_journal, m_competition, [&](auto added) { count_received(added); });
                --m_conversations;
                (void)show_end(std::move(outcome), stop);
            },
            [&](Ipv4Endpoint const& address) { m_status.change([&](DesktopScoreLanStatus& status) { status.address = address.text(); }); });
        // Reached when serving has ended. After a stop this shows nothing and the loop ends;
        // otherwise the same listener is served again after the pause.
        show_failure("Не удалось принять соединение по локальной сети.", stop);
    } while (sleep_unless_stopped(stop, pause_between_exchanges));
}

void Run::be_peer_of(Ipv4Endpoint const& host, std::stop_token const& stop)
{
    // Each round uses a fresh connection. Its outcome is shown in the status here and returned as
    // well, since the loop below chooses the pause by it.
    auto exchange = [&]() -> Result<void, LanError> {
        auto socket = Socket::connect(host, longest_connecting, stop);
        if (!socket) {
            show_failure("Ведущий недоступен. Обмен возобновится после восстановления связи.", stop);
            return fail(socket.error());
        }
        return show_end(exchange_journals(std::move(*socket), LanMode::peer, m_journal, m_competition, [&](auto added) { count_received(added); }), stop);
    };
    // The pause for the next disconnection only. It doubles while they follow one another: 100,
    // 200, 400, 800 and then 1,200 ms, where it stays.
    auto pause = first_pause_without_host;
    while (!stop.stop_requested()) {
        auto const outcome = exchange();
        if (!outcome && is_disconnection(outcome.error())) {
            sleep_unless_stopped(stop, pause);
            pause = std::min(2 * pause, pause_between_exchanges);
        } else {
            bool const is_hopeless = !outcome && is_too_large(outcome.error(), m_journal);
            sleep_unless_stopped(stop, is_hopeless ? pause_after_too_large : pause_between_exchanges);
            // After a success the next disconnection is retried quickly again, from 100 ms. After
            // any other failure it waits the full 1.2 seconds at once.
            pause = outcome ? first_pause_without_host : pause_between_exchanges;
        }
    }
}

// Somebody who has proven nothing says nothing about the connection with the others.
Result<LanSession, LanError> Run::greet(Socket caller, std::stop_token const& stop)
{
    auto session = LanSession::open(std::move(caller), LanMode::host, m_journal.lan_hello, m_competition.key(), m_package_digest);
    // With another peer connected, a failed greeting leaves the status as it is. With none, its
    // reason is shown, so that an operator whose computers have different rosters learns of it.
    if (!session && session.error() != LanError(SocketError::stopped) && !is_connected(m_status.read().status, m_conversations))
        show_failure(describe(session.error()), stop);
    return session;
}

void Run::count_received(std::uint64_t added)
{
    // Called as soon as a journal is taken, before the proofs at the end, so the count also holds
    // for an exchange that breaks off afterwards.
    m_status.change([&](DesktopScoreLanStatus& status) {
        status.received += added;
        ++status.revision;
    });
}

Result<void, LanError> Run::show_end(Result<void, LanError> outcome, std::stop_token const& stop)
{
    if (!outcome) {
        show_failure(describe(outcome.error()), stop);
    } else {
        // State and time are set in one change, on which is_connected relies. The old message
        // goes, or a past failure would still be shown beside a working connection.
        m_status.change([](DesktopScoreLanStatus& status) {
            status.state = DesktopScoreLanState::Connected;
            status.last_successful_at = utc_milliseconds();
            status.message.reset();
        });
    }
    return outcome;
}

// What a stop breaks off is no failure.
void Run::show_failure(std::string message, std::stop_token const& stop)
{
    if (stop.stop_requested())
        return;
    m_status.change([&](DesktopScoreLanStatus& status) {
        status.state = DesktopScoreLanState::Unavailable;
        status.message = std::move(message);
    });
}

}

static Result<void, LanError> exchange_in(LanSession session, LanMode mode, JournalExchange const& journal, CompetitionHandle const& handle, std::function<void(std::uint64_t)> const& on_received)
try {
    session.allow_for_slow_line(20s);
    // Written once and kept for the whole exchange: what is sent later is the file whose
    // fingerprint was announced, even if the journal has grown by then. A journal that is too
    // large doesn't end it yet, as the other side has to hear of that first.
    auto const own = handle.in_step(journal.write);
    if (!own && own.error().code != journal.when_too_large)
        return fail(own.error());
    auto const fingerprint = own ? own->file->fingerprint : fingerprint_of_too_large;
    Bytes32 other_fingerprint;
    // The two sides go in opposite order, so that one writes while the other reads and they don't
    // both wait.
    if (mode == LanMode::peer) {
        TRY(session.write_fingerprint("peer-fingerprint", fingerprint));
        other_fingerprint = TRY(session.read_fingerprint("host-fingerprint"));
    } else {
        other_fingerprint = TRY(session.read_fingerprint("peer-fingerprint"));
        TRY(session.write_fingerprint("host-fingerprint", fingerprint));
    }
    // Both have now seen both fingerprints and end with the same reason. Past this line own has a
    // value, which send relies on.
    if (fingerprint == fingerprint_of_too_large || other_fingerprint == fingerprint_of_too_large)
        return fail(WorkspaceError(journal.when_too_large));

    bool const differ = fingerprint != other_fingerprint;
    auto const send = [&](std::string_view label) { return session.write_frame(label, own->file->bytes, greatest_exchange_file); };
    auto const receive = [&](std::string_view label) -> Result<void, LanError> {
        auto const file = TRY(session.read_frame(label, greatest_exchange_file));
        // Different fingerprints and nothing new mean that this journal already has all of the
        // other and more. That is usual and no failure, as long as the other can still take what
        // it lacks.
        auto const added = TRY(handle.in_step([&](OpenCompetition& competition) { return journal.receive(competition, file); }));
        if (added > 0)
            on_received(added);
        else if (!TRY(handle.in_step(journal.has_room)))
            return fail(WorkspaceError(journal.when_too_large)); // the other lacks something, and can't take it
        return {};
    };
    if (mode == LanMode::peer) {
        if (differ) {
            TRY(send("peer-packet"));
            TRY(receive("host-packet"));
        }
        // Goes out only after the host's journal, if one was due, has been taken here.
        TRY(session.write_proof("peer-ack"));
        return session.read_proof("host-ack");
    }
    // Too large isn't returned yet. If the host has 12,000 operations and the peer 9,000 others,
    // the 21,000 exceed the limit of 20,000 on either side; the peer finds that out by itself only
    // if it still gets the host's file.
    auto const received = differ ? receive("peer-packet") : Result<void, LanError> {};
    if (!received && !is_too_large(received.error(), journal))
        return received;
    auto const answered = differ ? send("host-packet") : Result<void, LanError> {};
    // Kept back rather than returned, because a peer that has refused breaks off without its
    // proof. Were that reported first, the status would speak of a lost connection and not of the
    // size.
    auto const acknowledged = answered ? session.read_proof("peer-ack") : answered;
    TRY(received); // else the peer has refused for the same reason
    TRY(acknowledged);
    return session.write_proof("host-ack");
} catch (std::exception const&) {
    return fail(WorkspaceError(ErrorCode::storage_unavailable)); // the next exchange may have the memory for it
}

// The way in for a peer, which reads the package digest anew for each connection. The host reads
// it once in start and opens its sessions in greet.
Result<void, LanError> exchange_journals(Socket partner, LanMode mode, JournalExchange const& journal, CompetitionHandle const& handle, std::function<void(std::uint64_t)> const& on_received)
try {
    auto const package_digest = TRY(TRY(handle.open_step()).package_digest());
    auto session = TRY(LanSession::open(std::move(partner), mode, journal.lan_hello, handle.key(), package_digest));
    return exchange_in(std::move(session), mode, journal, handle, on_received);
} catch (std::exception const&) {
    return fail(WorkspaceError(ErrorCode::storage_unavailable));
}

Result<DesktopScoreLanStatus> LanExchange::start(CompetitionHandle competition, LanMode mode, Ipv4Endpoint const& host)
{
    return start_job("score-lan", "Сначала остановите текущий обмен по локальной сети.", [&]() -> Result<Beginning> {
        // Read before the competition is moved into the Run.
        auto const package_digest = TRY(TRY(competition.open_step()).package_digest());
        auto const run = std::make_shared<Run>(m_journal, std::move(competition), package_digest, m_status, m_conversations);
        // Done here and not in the job, so that an address that can't be opened is the answer of
        // start and no job begins.
        if (mode == LanMode::host)
            TRY(run->listen(host));
        return Beginning {
            {
                .mode = mode,
                .address = host.text(),
                .state = mode == LanMode::host ? DesktopScoreLanState::Waiting : DesktopScoreLanState::Connecting,
            },
            [=](std::stop_token const& stop) {
                if (mode == LanMode::host)
                    run->be_host(stop);
                else
                    run->be_peer_of(host, stop);
            },
        };
    });
}

DesktopScoreLanStatus LanExchange::status() const
{
    // Silence is no event that could write the status, so Waiting is worked out at each reading.
    // The stored state remains Connected.
    auto status = ExchangeJob::status();
    if (status.state == DesktopScoreLanState::Connected && !is_connected(status, m_conversations))
        status.state = DesktopScoreLanState::Waiting;
    return status;
}

/*
 * Exchanges the marks of an open copy with the service in three steps: the journal is written from
 * the copy, sent, and the reply is taken in. The copy is held for writing and for receiving but
 * not during the sending, so a slow service does not block it. Sending first uses the right of the
 * copy itself. If the service answers that an upgrade is required, an exchange that was not
 * started by the timer goes on with a pairing token. The JournalExchange supplies the paths, the
 * rules and the errors.
 */
#include "loans/ManagedScoreExchange.h"

#include "loans/LoanRequests.h"
#include "platform/Clock.h"
#include "service/CloudExchange.h"

static constexpr json::Field result_fields[] {
    json::field<&ManagedScoreExchangeResult::received>("received"),
    json::field<&ManagedScoreExchangeResult::completed_at>("completedAt"),
};
json::Table const ManagedScoreExchangeResult::fields { "ManagedScoreExchangeResult", json::closed, result_fields };

namespace {

// Keeps references only, so the state, the epoch and the journal exchange must outlive it. It
// lives within one call of exchange_scores_of_copy.
class Exchange {
public:
    Exchange(ApplicationState& state, std::string const& epoch, JournalExchange const& journal)
        : m_state(state)
        , m_epoch(epoch)
        , m_journal(journal)
    {
    }

    Result<std::string> write() const;
    Result<std::string> send(std::string const& journal, ExchangeStart) const;
    Result<std::uint64_t> receive(std::string_view reply) const;

private:
    // The right to the copy as the organiser confirms it. Nothing is held any more.
    Result<SlotAccess> confirm() const { return TRY(confirm_working_copy(m_state, m_epoch)).access; }
    Result<std::string> send_with_code(std::string const& journal) const;

    ApplicationState& m_state;
    std::string const& m_epoch;
    JournalExchange const& m_journal;
};

Result<std::string> Exchange::write() const
{
    auto const hold = TRY(hold_working_copy(m_state, m_epoch));
    // The roster needs at least one program under the rules of this journal. With none, or with no
    // programs at all, the exchange ends before anything is written.
    auto const has_results_here = [&](DesktopRosterProgram const& program) { return rules_of(program.discipline) == m_journal.rules; };
    if (std::ranges::none_of(hold.copy.slot->roster.roster.programs, has_results_here))
        return fail(m_journal.when_invalid);
    return work_in_copy(m_state, hold, m_journal.write_for_service);
}

Result<std::string> Exchange::send(std::string const& journal, ExchangeStart start) const
{
    // Confirmed before the account is locked. The temporary hold ends with this line, and only the
    // access is kept.
    auto const access = TRY(confirm());
    auto lock = TRY(use_account(m_state));
    // The journal is passed as a copy, so the same text is still there for send_with_code.
    auto reply = exchange_managed_scores(m_state.account, access, m_journal, journal);
    lock.unlock();
    if (reply)
        return std::move(*reply);
    switch (reply.error()) {
    case ManagedScoreFailure::Denied:
        // The organiser may know better why.
        TRY(confirm());
        return fail(ErrorCode::managed_access_denied);
    case ManagedScoreFailure::Stale:
        return fail(m_journal.when_stale);
    case ManagedScoreFailure::Unavailable:
        return fail(ErrorCode::managed_access_unavailable);
    case ManagedScoreFailure::Invalid:
        return fail(m_journal.when_invalid);
    // Leaves the switch, because this failure alone has a second way.
    case ManagedScoreFailure::UpgradeRequired:
        break;
    }
    // The timer gets the error and no pairing is asked for.
    if (start == ExchangeStart::ByTimer)
        return fail(ErrorCode::managed_exchange_upgrade_required);
    return send_with_code(journal);
}

Result<std::string> Exchange::send_with_code(std::string const& journal) const
{
    std::optional hold = TRY(confirm_working_copy(m_state, m_epoch));
    // Grant and roster are copied so that the hold can end before the pairing request.
    auto const grant = hold->access.grant;
    auto const roster = hold->copy.slot->roster.roster;
    hold.reset();
    auto lock = TRY(use_account(m_state));
    auto const pairing = TRY(of_account(pair_score_sync(m_state.account, grant, roster, m_journal)));
    lock.unlock();
    // The right may have ended while the pairing was under way, so it is confirmed again before
    // the journal goes out with the token.
    TRY(confirm());

    auto reply = exchange_journal(m_state.https, pairing.service_url, pairing.token, m_journal.service_path, journal, {}, m_state.surroundings.web_service_port);
    if (reply)
        return std::move(*reply);
    switch (reply.error()) {
    case CloudExchangeFailure::AccessEnded:
        return fail(ErrorCode::managed_access_denied);
    case CloudExchangeFailure::RosterStale:
        return fail(m_journal.when_stale);
    case CloudExchangeFailure::Rejected:
        return fail(m_journal.when_invalid);
    // Whatever else went wrong counts as the service being unavailable, and says nothing against
    // the right or the journal.
    default:
        return fail(ErrorCode::managed_access_unavailable);
    }
}

Result<std::uint64_t> Exchange::receive(std::string_view reply) const
{
    // The right is confirmed once more after the wait, so a reply is not taken into a copy whose
    // right has ended.
    auto const hold = TRY(confirm_working_copy(m_state, m_epoch));
    return work_in_copy(m_state, hold, [&](OpenCompetition& competition) { return m_journal.receive_reply(competition, reply); });
}

}

Result<ManagedScoreExchangeResult> exchange_scores_of_copy(ApplicationState& state, std::string const& epoch, JournalExchange const& journal_exchange, ExchangeStart start)
{
    // Held over all three steps. A second exchange is turned away at the gate and does not write a
    // journal while a reply is still due.
    auto const gate = TRY(enter(state.managed.exchange_gate));
    Exchange const exchange(state, epoch, journal_exchange);
    auto const journal = TRY(exchange.write());
    auto const reply = TRY(exchange.send(journal, start));
    auto const received = TRY(exchange.receive(reply));
    // The time is taken after the reply has been stored, so a failed exchange reports none.
    return ManagedScoreExchangeResult { received, utc_milliseconds() };
}

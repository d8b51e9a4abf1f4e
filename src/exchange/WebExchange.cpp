/*
 * Repeats an exchange with the web service until it is stopped or fails for good. Each round
 * writes the journal as text, sends it and gives the reply back to the journal; the loop around it
 * turns the outcome into the status and the next pause. Steps on the competition are taken before
 * and after the request, not around it.
 */
#include "exchange/WebExchange.h"

#include "platform/Clock.h"
#include "service/CloudExchange.h"

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds pause_between_exchanges = 3s;
constexpr std::chrono::milliseconds first_pause_without_service = 750ms;
constexpr std::chrono::milliseconds first_pause_after_failure = 6s;
constexpr std::chrono::milliseconds longest_pause = 24s;

// Why an exchange failed, as the operator sees it.
struct Failure {
    std::string_view message;
    // The least pause after this failure; repeated failures lengthen it.
    std::chrono::milliseconds first_pause { first_pause_after_failure };
    // Ends the job and shows Denied, as another try would bring the same answer.
    bool is_final { false };
};

constexpr Failure local_failure { "Не удалось сверить данные. Приложение повторит попытку." };

Failure describe(CloudExchangeFailure failure)
{
    constexpr std::string_view interrupted = "Связь с сайтом прервана. Обмен продолжится автоматически.";
    switch (failure) {
    case CloudExchangeFailure::NotConnected:
        return { interrupted, first_pause_without_service };
    case CloudExchangeFailure::Interrupted:
        return { interrupted };
    case CloudExchangeFailure::AccessEnded:
        return { .message = "Доступ к обмену завершился. Получите новый код на сайте.", .is_final = true };
    case CloudExchangeFailure::RosterStale:
        return {
            .message = "Состав изменился или соревнование отменено. Проверьте соревнование на сайте и сверьте новую выгрузку состава. Локальные записи сохранены.",
            .is_final = true,
        };
    case CloudExchangeFailure::Rejected:
        break;
    }
    return { "Сайт отклонил обмен. Приложение повторит попытку." };
}

// From one start to its stop. The status belongs to the exchange that started it.
struct Run {
    // The journal, the client and the status are only referred to and have to outlive the job.
    JournalExchange const& journal;
    CompetitionHandle competition;
    HttpsClient const& https;
    std::string origin;
    std::string token;
    JobStatus<WebExchangeStatus>& status;

    void exchange_until_stopped(std::stop_token const&) const;
    Result<std::uint64_t, Failure> exchange(std::stop_token const&) const;
};

void Run::exchange_until_stopped(std::stop_token const& stop) const
{
    std::chrono::milliseconds pause = 0ms; // after the latest failure
    while (true) {
        auto const added = exchange(stop);
        // What a stop breaks off is no failure.
        if (!added && stop.stop_requested())
            return;
        status.change([&](WebExchangeStatus& status) {
            if (!added) {
                status.state = added.error().is_final ? WebExchangeState::Denied : WebExchangeState::Unavailable;
                status.message = added.error().message;
                return;
            }
            status.state = WebExchangeState::Connected;
            status.message.reset();
            status.last_successful_at = utc_milliseconds();
            status.received += *added;
            // Goes up by one for a reply that brought something, however many operations it had.
            status.revision += *added > 0;
        });
        if (!added && added.error().is_final)
            return;
        // Doubles from the failure's own first pause up to the longest: 0.75, 1.5, 3, 6, 12 and 24
        // seconds without a connection, 6, 12 and 24 after other failures. If an interruption
        // follows the first 0.75, it is 6 and not 1.5. A success sets it back to zero.
        pause = added ? 0ms : std::min(std::max(added.error().first_pause, 2 * pause), longest_pause);
        if (!sleep_unless_stopped(stop, added ? pause_between_exchanges : pause))
            return;
    }
}

// Answers how many operations were new.
Result<std::uint64_t, Failure> Run::exchange(std::stop_token const& stop) const
try {
    auto const own = TRY_OR(competition.in_step(journal.write_for_service), local_failure);
    auto const reply = exchange_journal(https, origin, token, journal.service_path, own, stop);
    if (!reply)
        return fail(describe(reply.error()));
    // A reply that comes after the stop no longer gets into the journal. The failure returned here
    // isn't shown, as the caller looks for the stop first.
    if (stop.stop_requested())
        return fail(local_failure);
    return TRY_OR(competition.in_step([&](OpenCompetition& open) { return journal.receive_reply(open, *reply); }), local_failure);
} catch (std::exception const&) {
    return fail(local_failure); // the next exchange may have the memory for it
}

}

Result<WebExchangeStatus> WebExchange::start(CompetitionHandle competition, HttpsClient const& https, std::string origin, std::string token)
{
    // Tested before the job, since repeating wouldn't mend a wrong address or code.
    if (!HttpsOrigin::parse(origin) || !is_bearer_token(token))
        return fail(WorkspaceError(ErrorCode::score_sync_invalid, "Проверьте HTTPS-адрес сайта и код обмена."));
    return start_job("score-cloud", "Сначала остановите текущий обмен с сайтом.", [&]() -> Result<Beginning> {
        // The digest itself isn't needed; a competition that can't give one fails here and not in
        // every round.
        TRY(TRY(competition.open_step()).package_digest());
        auto const run = std::make_shared<Run const>(m_journal, std::move(competition), https, std::move(origin), std::move(token), m_status);
        return Beginning { { .state = WebExchangeState::Connecting }, [run](std::stop_token const& stop) { run->exchange_until_stopped(stop); } };
    });
}

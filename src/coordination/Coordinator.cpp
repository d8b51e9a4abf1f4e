#include "coordination/Coordinator.h"

#include "base/Base64Url.h"
#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawLanClient.h"
#include "coordination/DrawLeases.h"
#include "lan/DrawExchange.h"
#include "lan/LanCallers.h"
#include "platform/Random.h"

static constexpr json::Field endpoint_fields[] {
    json::field<&DrawLanEndpoint::address>("address"),
    json::field<&DrawLanEndpoint::code>("code"),
    json::field<&DrawLanEndpoint::mode>("mode"),
};
json::Table const DrawLanEndpoint::fields { "DrawLanEndpoint", json::closed, endpoint_fields };

namespace {

WorkspaceError conflict(std::string message)
{
    return { ErrorCode::draw_lan_conflict, std::move(message) };
}

// Whoever has a reserve, or is one, coordinates only together with it.
Result<> check_normal_start(OpenCompetition& competition)
{
    auto const role = TRY(read_draw_lan_return_phase(competition));
    if (role && !role->is_received)
        return fail(conflict("Запись на прежнем резерве завершена. Передайте файл основному координатору."));
    if (TRY(read_draw_lan_failover(competition)))
        return fail(conflict("Обычный запуск координатора недоступен после подключения резерва. Используйте подготовленный резерв."));
    return {};
}

// From one start to its stop.
class Run {
public:
    static Result<std::unique_ptr<Run>> start(CompetitionHandle, Ipv4Endpoint const&);

    DrawLanEndpoint const& endpoint() const { return m_endpoint; }

    // Until it is told to stop or the listener fails.
    Result<> serve(std::stop_token const&);

private:
    explicit Run(CompetitionHandle competition)
        : m_competition(std::move(competition))
    {
    }

    Result<Bytes> reply_to(ByteView request);
    Result<LanDrawResponse> answer(DrawLanRequest const&);

    CompetitionHandle m_competition;
    std::stop_source m_stop;
    std::optional<Listener> m_listener;
    DrawLanEndpoint m_endpoint;
    Bytes32 m_package_digest;
    Bytes32 m_pairing_key;
    std::string m_epoch_id;
    std::string m_line_id;
    std::optional<FileLock> m_lock;
    BreakableMutex m_answering; // one request at a time
};

Result<std::unique_ptr<Run>> Run::start(CompetitionHandle competition, Ipv4Endpoint const& address)
{
    std::unique_ptr<Run> run(new Run(std::move(competition)));
    auto step = TRY(run->m_competition.open_step());
    TRY(check_normal_start(step));
    run->m_listener.emplace(TRY_OR(Listener::open(address, run->m_stop.get_token()),
        WorkspaceError(ErrorCode::draw_unavailable, "Не удалось запустить координатор. Проверьте IPv4 этого компьютера и порт 47652.")));

    run->m_package_digest = TRY(step.package_digest());
    PairingCode code;
    TRY(fill_with_random_bytes(code));
    run->m_pairing_key = derive_pairing_key(step.key, code);
    run->m_endpoint = { address.text(), encode_base64url(code), DrawLanMode::Normal };

    run->m_line_id = TRY(ensure_draw_lan_line(step));
    run->m_epoch_id = TRY(random_uuid()).to_string();
    run->m_lock.emplace(TRY(claim_draw_lan_coordinator(step, run->m_epoch_id)));
    return run;
}

Result<> Run::serve(std::stop_token const& stop)
{
    std::stop_callback const interruption(stop, [&] { m_stop.request_stop(); });
    // Whoever breaks off or cannot prove himself is not told why, and nobody here is either.
    serve_lan_callers(*m_listener, [this](Socket caller) {
        (void)serve_draw_request_as_host(std::move(caller), m_pairing_key, m_package_digest, [this](ByteView request) { return reply_to(request); });
    });
    m_listener.reset();

    auto const lock = TRY(m_answering.lock());
    auto step = TRY(m_competition.open_step());
    return retire_draw_lan_coordinator_epoch(step, m_epoch_id);
}

Result<Bytes> Run::reply_to(ByteView text)
{
    DrawLanReply reply { DrawLanRejection { ErrorCode::draw_input_invalid } };
    if (auto const request = json::read<DrawLanRequest>(text_of(text))) {
        auto response = answer(*request);
        if (response)
            reply.status = DrawLanAnswer { std::move(*response) };
        else
            reply.status = DrawLanRejection { std::move(response).error() };
    }
    return join_bytes(json::write(reply));
}

Result<LanDrawResponse> Run::answer(DrawLanRequest const& request)
{
    auto const lock = TRY(m_answering.lock());
    if (m_stop.stop_requested())
        return fail(ErrorCode::draw_unavailable);
    auto step = TRY(m_competition.open_step());

    if (auto const* preview = std::get_if<DrawLanRequest::Preview>(&request.kind))
        return grant_draw_lan_lease(step, m_epoch_id, *preview);
    if (auto const* confirmation = std::get_if<DrawLanRequest::Confirm>(&request.kind))
        return confirm_draw_lan_candidate(step, m_epoch_id, *confirmation);
    if (auto const* release = std::get_if<DrawLanRequest::Release>(&request.kind))
        return release_draw_lan_lease(step, m_epoch_id, *release);
    if (auto const* pull = std::get_if<DrawLanRequest::PullConfirmed>(&request.kind))
        return LanDrawResponse { LanDrawResponse::ConfirmedSnapshot { TRY(serve_confirmed_pull(step, m_line_id, pull->program_id, pull->known)) } };
    return fail(conflict("Команда доступна только по коду подготовленного резерва."));
}

}

Result<DrawLanEndpoint> DrawLanCoordinator::start(CompetitionHandle competition, Ipv4Endpoint const& address)
{
    auto const lock = TRY(m_mutex.lock());
    if (endpoint())
        return fail(WorkspaceError(ErrorCode::draw_lan_busy, "Сначала дождитесь завершения текущего обмена с координатором."));
    TRY(stop_running());

    std::shared_ptr<Run> const run = TRY(Run::start(std::move(competition), address));
    auto job = TRY(BackgroundJob::start("draw-lan", [run](std::stop_token stop) { return run->serve(stop); }));
    std::lock_guard const running(m_running_mutex);
    m_running.emplace(std::move(job), run->endpoint());
    return run->endpoint();
}

Result<> DrawLanCoordinator::stop()
{
    auto const lock = TRY(m_mutex.lock());
    return stop_running();
}

std::optional<DrawLanEndpoint> DrawLanCoordinator::endpoint() const
{
    std::lock_guard const lock(m_running_mutex);
    return m_running && !m_running->job.has_ended() ? std::optional(m_running->endpoint) : std::nullopt;
}

Result<> DrawLanCoordinator::stop_running()
{
    std::unique_lock lock(m_running_mutex);
    auto running = std::exchange(m_running, {});
    lock.unlock();
    return running ? running->job.stop() : Result<> {};
}

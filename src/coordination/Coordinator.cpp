/*
 * Runs the coordination of start orders on this computer, from opening the listener to retiring
 * its epoch. A start claims the workspace under a file lock, takes the role that its mode asks for
 * and then serves callers in a background job. A request arrives as JSON and goes to answer(): a
 * protected coordinator passes it on to its reserve, a relay looks at its pairing first, and the
 * other modes turn to the workspace directly. In the outer class, m_mutex puts starts and stops in
 * order, while m_running_mutex is held only briefly, so that endpoint() need not wait for a start.
 */
#include "coordination/Coordinator.h"

#include <fmt/ranges.h>

#include "base/Base64Url.h"
#include "coordination/ConfirmedOrders.h"
#include "coordination/DrawLeases.h"
#include "draw/CoordinatorClaim.h"
#include "lan/LanCallers.h"
#include "platform/Random.h"

static constexpr json::Field endpoint_fields[] {
    json::field<&DrawLanEndpoint::address>("address"),
    json::field<&DrawLanEndpoint::code>("code"),
    json::field<&DrawLanEndpoint::mode>("mode"),
    json::field<&DrawLanEndpoint::is_unused>("isUnused").or_default().left_out(),
};
json::Table const DrawLanEndpoint::fields { "DrawLanEndpoint", json::closed, endpoint_fields };

// Bounds the memory for kept replies, since their keys are texts that other computers send.
static constexpr std::size_t most_given_orders = 200;

// It stands still while the computer sleeps, and so the others have time to ask again.
using Clock = std::chrono::steady_clock;

// From one start to its stop.
class DrawLanCoordinator::Run {
public:
    static Result<std::unique_ptr<Run>> start(CompetitionHandle, Ipv4Endpoint const&, DrawLanMode, DrawLanReserveAddress const&, std::shared_ptr<DrawLanClient>, DrawAdmission, OrdersFromElsewhere);

    DrawLanEndpoint endpoint() const
    {
        // The address is read apart because it may be replaced while the run serves. The rest of
        // m_endpoint stays as start() has set it.
        auto endpoint = m_endpoint;
        endpoint.address = m_address.read().status;
        return endpoint;
    }

    Clock::time_point asked_at() const { return m_asked_at; }
    Clock::time_point answered_at() const { return m_answered_at; }

    // Until it is told to stop or the listener fails.
    Result<> serve(std::stop_token const&);

    Result<std::string> answer(std::string_view request);

private:
    Run(CompetitionHandle competition, DrawAdmission admission)
        : m_competition(std::move(competition))
        , m_admission(std::move(admission))
    {
    }

    Result<> watch_right();
    Result<> claim(OrdersFromElsewhere);
    Result<> take_role(DrawLanReserveAddress const&);
    Result<> meet_reserve(DrawLanReserveAddress const&);
    Result<> retire();
    void break_off();
    void show_address(Ipv4Endpoint const& address)
    {
        m_address.change([&](std::string& shown) { shown = address.text(); });
    }

    WorkspaceError reserve_failure(fmt::format_string<std::string const&> text) const;
    Result<LanDrawResponse> ask_reserve(DrawLanRequest const&, WorkspaceError const& when_silent);
    Result<Bytes> reply_to(ByteView request);
    Result<LanDrawResponse> answer_from(OpenCompetition&, DrawLanRequest const&);
    Result<LanDrawResponse> answer_as_relay(OpenCompetition&, DrawLanRequest const&);

    CompetitionHandle m_competition;
    DrawAdmission m_admission;
    std::stop_source m_stop;
    std::optional<Listener> m_listener;
    DrawLanEndpoint m_endpoint; // without the address, which may change
    JobStatus<std::string> m_address;
    Bytes32 m_package_digest;
    Bytes32 m_pairing_key;
    std::string m_epoch_id;
    std::string m_line_id;
    std::optional<FileLock> m_lock;
    std::atomic<Clock::time_point> m_asked_at { Clock::now() }; // by another computer, or started
    std::atomic<Clock::time_point> m_answered_at { Clock::time_point::min() }; // another computer, and not with a refusal
    std::timed_mutex m_answering; // one request at a time
    std::map<std::string, std::string, std::less<>> m_given_orders; // the replies to pulls, by their requests
    // Of a protected coordinator.
    DrawLanPartner m_reserve;
    std::shared_ptr<DrawLanClient> m_requests_to_reserve;
    std::optional<BackgroundJob> m_watch; // ends before all else
};

// Callers may connect once the listener is open, but nobody is answered before serve() runs, so
// the claim and the role are settled by then.
Result<std::unique_ptr<DrawLanCoordinator::Run>> DrawLanCoordinator::Run::start(CompetitionHandle competition, Ipv4Endpoint const& address, DrawLanMode mode, DrawLanReserveAddress const& reserve, std::shared_ptr<DrawLanClient> requests_to_reserve, DrawAdmission admission, OrdersFromElsewhere orders)
{
    std::unique_ptr<Run> run(new Run(std::move(competition), std::move(admission)));
    // Has to be set before watch_right(), whose thread may call break_off() and close this client.
    run->m_requests_to_reserve = std::move(requests_to_reserve);
    TRY(run->watch_right());
    run->m_listener.emplace(TRY_OR(Listener::open(address, run->m_stop.get_token()),
        WorkspaceError(ErrorCode::draw_unavailable, "Не удалось запустить координатор. Проверьте IPv4 этого компьютера и порт 47652.")));
    PairingCode code;
    TRY(fill_with_random_bytes(code));
    run->m_endpoint = { {}, encode_base64url(code), mode };
    run->show_address(address);
    run->m_pairing_key = derive_pairing_key(run->m_competition.key(), code);

    TRY(run->claim(orders));
    run->m_reserve = { reserve.address, reserve.code, run->m_competition.key(), run->m_package_digest };
    auto const taken = run->take_role(reserve);
    // The claim is already committed here, so the epoch has to be retired explicitly. The caller
    // gets the error of the role, even if retiring fails too.
    if (!taken) {
        (void)run->retire(); // the next start does away with it as well
        return fail(taken.error());
    }
    return run;
}

// Asks once a second whether the right has ended, and breaks the run off when it has. It begins
// before the listener does, so a start that still waits for the reserve is ended as well.
Result<> DrawLanCoordinator::Run::watch_right()
{
    if (!m_admission.has_ended)
        return {};
    m_watch = TRY(BackgroundJob::start("draw-lan-right", [this](std::stop_token const& stop) -> Result<> {
        while (sleep_unless_stopped(stop, std::chrono::seconds(1))) {
            if (m_admission.has_ended()) {
                break_off();
                break;
            }
        }
        return {};
    }));
    return {};
}

Result<> DrawLanCoordinator::Run::claim(OrdersFromElsewhere orders)
{
    auto step = TRY(m_competition.open_step());
    m_package_digest = TRY(step.package_digest());
    m_epoch_id = TRY(random_uuid()).to_string();
    // Comes before the transaction and stays for the whole run, so the roles checked below cannot
    // be changed by another program that needs the same lock.
    m_lock.emplace(TRY(lock_draw_lan_coordinator_file(step.database)));
    auto transaction = TRY(Transaction::begin(step.database));
    TRY(check_draw_lan_start(step, m_endpoint.mode)); // another program may have changed the roles before the lock was ours
    m_line_id = TRY(take_over_start_orders(step, m_epoch_id, orders));
    TRY(transaction.commit());
    return {};
}

// Normal and Relay need nothing beyond the claim.
Result<> DrawLanCoordinator::Run::take_role(DrawLanReserveAddress const& reserve)
{
    if (m_endpoint.mode == DrawLanMode::Promoted)
        return m_competition.in_step(promote_draw_lan_failover);
    return m_endpoint.mode == DrawLanMode::Protected ? meet_reserve(reserve) : Result<> {};
}

// Asks for the proof of the reserve, records it here and then activates the reserve with the same
// proof. Silence or a refusal at any of the questions fails the start.
Result<> DrawLanCoordinator::Run::meet_reserve(DrawLanReserveAddress const& reserve)
{
    auto const silence = reserve_failure("Резервный компьютер {} не подтвердил связь. Проверьте, запущен ли на нём приём, его адрес, код и файл состава.");
    auto const offer = TRY(ask_reserve({ DrawLanRequest::RelayProof {} }, silence));
    auto const* offered = std::get_if<LanDrawResponse::RelayReady>(&offer.kind);
    if (!offered)
        return fail(draw_lan_conflict("Подключение должно вести к подготовленному резерву."));
    {
        // The step lives only in this block, so it is not held open while the reserve is asked
        // again over the network.
        auto step = TRY(m_competition.open_step());
        TRY(record_proxied_failover(step, offered->proof));
    }
    // Runs before the activation, so a refusal here means that this start has not paired the
    // reserve.
    if (reserve.check)
        TRY(reserve.check([&](DrawLanRequest const& request) { return ask_reserve(request, silence); }));
    auto const activation = TRY(ask_reserve({ DrawLanRequest::RelayActivate { offered->proof } }, silence));
    auto const* activated = std::get_if<LanDrawResponse::RelayReady>(&activation.kind);
    // The reserve sends the proof that it reads back from its own workspace after pairing. Another
    // one means that it is not paired as asked.
    if (!activated || activated->proof != offered->proof)
        return fail(draw_lan_conflict("Резерв не подтвердил свою рабочую копию."));
    return {};
}

Result<> DrawLanCoordinator::Run::retire()
{
    auto step = TRY(m_competition.open_step());
    TRY(retire_draw_lan_coordinator_epoch(step.database, m_epoch_id));
    return {};
}

// Only asks for the end and leaves the tidying up to serve(). The stop source reaches the listener
// and the requests that wait for the workspace; a wait for the reserve ends by closing the client.
void DrawLanCoordinator::Run::break_off()
{
    m_stop.request_stop();
    m_requests_to_reserve->close();
}

Result<> DrawLanCoordinator::Run::serve(std::stop_token const& stop)
{
    // If the stop was requested before this line, the callback runs at once, so an early stop is
    // not missed.
    std::stop_callback const interruption(stop, [&] { break_off(); });
    // Whoever breaks off or cannot prove himself is not told why, and nobody here is either.
    serve_lan_callers(
        *m_listener,
        [this](Socket caller) { return LanSession::open(std::move(caller), LanMode::host, m_admission.hello, m_pairing_key, m_package_digest); },
        [this](LanSession session) {
            (void)serve_draw_request_as_host(
                std::move(session), [this](ByteView request) { return reply_to(request); }, m_admission);
        },
        [this](Ipv4Endpoint const& address) { show_address(address); });
    m_listener.reset();

    // Waits for an answer that holds the mutex, so that the epoch is not retired in the middle of
    // it. The file lock is given back after that, whether or not retiring has succeeded.
    std::lock_guard const lock(m_answering);
    auto const retired = retire();
    m_lock.reset(); // this run is kept until somebody asks how it ended
    return retired;
}

// Whoever asks this computer is told which one to look at.
WorkspaceError DrawLanCoordinator::Run::reserve_failure(fmt::format_string<std::string const&> text) const
{
    auto const address = fmt::format("{}", fmt::join(m_reserve.address.address, "."));
    return { ErrorCode::draw_unavailable, fmt::format(text, address) };
}

Result<LanDrawResponse> DrawLanCoordinator::Run::ask_reserve(DrawLanRequest const& request, WorkspaceError const& when_silent)
{
    auto response = m_requests_to_reserve->send(m_reserve, request);
    // Only silence is reworded. Other errors pass unchanged.
    return !response && response.error() == draw_lan_unanswered() ? fail(when_silent) : std::move(response);
}

Result<Bytes> DrawLanCoordinator::Run::reply_to(ByteView request)
{
    // Counts a request that is refused below as well, because it shows that somebody is there. The
    // time of answering moves only when there is an answer.
    m_asked_at = Clock::now();
    auto const reply = answer(text_of(request));
    if (reply)
        m_answered_at = Clock::now();
    if (!reply && reply.error() == ErrorCode::draw_locked) // this computer has left its reserve and is about to stop
        return fail(reply.error());
    // Other errors travel as a rejection inside a reply, so whoever asked learns the reason.
    return join_bytes(reply ? *reply : json::write(DrawLanReply { DrawLanRejection { reply.error() } }));
}

static std::string write_answer(LanDrawResponse response)
{
    return json::write(DrawLanReply { DrawLanAnswer { std::move(response) } });
}

static bool is_for_relay(DrawLanRequest const& request)
{
    return std::holds_alternative<DrawLanRequest::RelayProof>(request.kind) || std::holds_alternative<DrawLanRequest::RelayActivate>(request.kind);
}

// Returns the JSON of a DrawLanAnswer. Refusals come back as errors, which reply_to() turns into
// rejections. Requests from the network and this computer's own both come through here.
Result<std::string> DrawLanCoordinator::Run::answer(std::string_view text)
{
    auto const request = TRY_OR(json::read<DrawLanRequest>(text), ErrorCode::draw_input_invalid);
    if (is_for_relay(request) && m_endpoint.mode != DrawLanMode::Relay)
        return fail(draw_lan_conflict("Команда доступна только по коду подготовленного резерва."));
    if (m_endpoint.mode == DrawLanMode::Protected) {
        // Without its turn, the request is refused as busy. The thread sanitizer knows only waits by this clock.
        std::unique_lock const turn(m_answering, std::chrono::system_clock::now() + std::chrono::seconds(1));
        // The reserve decides, and this branch does not open the own workspace.
        auto response = ask_reserve(request, reserve_failure("Резервный компьютер {} не отвечает. Без него порядок стартов никто не подтвердит."));
        // Passed on as it is, this error would make the other computer doubt the code of this
        // coordinator, which it has already proved to know.
        if (!response && response.error().code == ErrorCode::invalid_transfer_code) // the code was right at the start
            return fail(reserve_failure("Резервный компьютер {} не признаёт этот координатор: он сам стал координатором или был перезапущен."));
        return write_answer(TRY(std::move(response)));
    }

    std::lock_guard const lock(m_answering);
    // A request that waited for the mutex while the run was broken off ends here, before it
    // touches the workspace.
    if (m_stop.stop_requested())
        return fail(ErrorCode::draw_unavailable);

    // The others ask for confirmed orders every few seconds. Nobody else confirms any while this run has its lock, so the
    // answer stays the same until somebody asks for something else.
    bool const is_pull = std::holds_alternative<DrawLanRequest::PullConfirmed>(request.kind);
    // The key is the exact text, with the order that the other computer knows. Once it has stored
    // a newer one, its text differs and it does not get the reply to its earlier question.
    if (auto const given = m_given_orders.find(text); given != m_given_orders.end())
        return given->second;
    // A request that is no pull may change what is confirmed, so the map is emptied before it is
    // carried out. The limit empties it too: with 200 replies kept, one more new pull clears them
    // and leaves 1.
    if (!is_pull || m_given_orders.size() == most_given_orders)
        m_given_orders.clear();
    TRY(m_admission.check(LanMode::host)); // it may have ended while others were answered
    auto step = TRY(m_competition.open_step());
    auto reply = write_answer(TRY(m_endpoint.mode == DrawLanMode::Relay ? answer_as_relay(step, request) : answer_from(step, request)));
    if (is_pull)
        m_given_orders.emplace(text, reply);
    return reply;
}

// An activation pairs first and then gets the stored proof, while a request for the proof changes
// nothing. Orders are dealt with only in the state Paired, and then as by any other coordinator.
Result<LanDrawResponse> DrawLanCoordinator::Run::answer_as_relay(OpenCompetition& step, DrawLanRequest const& request)
{
    if (auto const* activation = std::get_if<DrawLanRequest::RelayActivate>(&request.kind))
        TRY(pair_draw_lan_failover(step, activation->proof));
    auto const reserve = TRY(read_draw_lan_failover(step));
    if (!reserve)
        return fail(ErrorCode::storage_unavailable);
    if (is_for_relay(request))
        return LanDrawResponse { LanDrawResponse::RelayReady { reserve->proof } };
    if (reserve->state != DrawLanReserveState::Paired)
        return fail(draw_lan_conflict("Резерв ожидает подключения с основного компьютера."));
    return answer_from(step, request);
}

Result<LanDrawResponse> DrawLanCoordinator::Run::answer_from(OpenCompetition& step, DrawLanRequest const& request)
{
    if (auto const* preview = std::get_if<DrawLanRequest::Preview>(&request.kind))
        return grant_draw_lan_lease(step, m_epoch_id, *preview);
    if (auto const* confirmation = std::get_if<DrawLanRequest::Confirm>(&request.kind))
        return confirm_draw_lan_candidate(step, m_epoch_id, *confirmation);
    if (auto const* release = std::get_if<DrawLanRequest::Release>(&request.kind))
        return release_draw_lan_lease(step, m_epoch_id, *release);
    // The relay commands do not get this far: answer() refuses them in other modes, and
    // answer_as_relay() returns before. std::get throws on any other kind, so a new kind of
    // request needs its branch above.
    auto const& pull = std::get<DrawLanRequest::PullConfirmed>(request.kind);
    return LanDrawResponse { LanDrawResponse::ConfirmedSnapshot { TRY(serve_confirmed_pull(step, m_line_id, pull.program_id, pull.known)) } };
}

// Holds m_mutex to the end, also while it waits for the reserve, so another start or a stop has to
// wait.
Result<DrawLanEndpoint> DrawLanCoordinator::start(CompetitionHandle competition, Ipv4Endpoint const& address, DrawLanMode mode, DrawLanReserveAddress const& reserve, DrawAdmission admission, OrdersFromElsewhere orders)
{
    TRY(admission.check(LanMode::host));
    std::lock_guard const lock(m_mutex);
    // The relay serves the same copy.
    auto const running = endpoint();
    // The only start allowed beside a running coordination is the promotion of a relay. A run
    // whose job has ended does not count, as endpoint() gives nothing for it.
    if (running && (mode != DrawLanMode::Promoted || running->mode != DrawLanMode::Relay))
        return fail(WorkspaceError(ErrorCode::draw_lan_busy, "Сначала дождитесь завершения текущего обмена с координатором."));
    // From here on the start can be told to leave the reserve, even before it has asked for it.
    auto const requests_to_reserve = std::make_shared<DrawLanClient>();
    {
        std::lock_guard const running_lock(m_running_mutex);
        m_requests_to_reserve = requests_to_reserve;
    }
    {
        // Comes before the relay is stopped, so a promotion that is refused here leaves it
        // serving.
        auto step = TRY(competition.open_step());
        TRY(check_draw_lan_start(step, mode));
    }
    // The relay has to give back its file lock before the new run can claim the workspace. If the
    // start fails after this, nothing is running any more.
    TRY(stop_running());
    std::shared_ptr<Run> const run = TRY(Run::start(std::move(competition), address, mode, reserve, requests_to_reserve, std::move(admission), orders));
    auto job = TRY(BackgroundJob::start("draw-lan", [run](std::stop_token stop) { return run->serve(stop); }));
    std::lock_guard const running_lock(m_running_mutex);
    m_running.emplace(std::move(job), run);
    return run->endpoint();
}

void DrawLanCoordinator::leave_reserve()
{
    std::lock_guard const lock(m_running_mutex);
    if (m_requests_to_reserve)
        m_requests_to_reserve->close();
}

Result<> DrawLanCoordinator::stop()
{
    // Has to come before the lock: a start that waits for the reserve holds m_mutex, and gives it
    // up only when its client is closed.
    leave_reserve();
    std::lock_guard const lock(m_mutex);
    return stop_running();
}

std::optional<DrawLanEndpoint> DrawLanCoordinator::endpoint() const
{
    std::lock_guard const lock(m_running_mutex);
    if (!m_running || m_running->job.has_ended())
        return std::nullopt;
    auto endpoint = m_running->run->endpoint();
    // With the default patience, a last request 29 seconds ago gives false and one 30 seconds ago
    // true. A new run counts from its creation, so it is not unused at once.
    endpoint.is_unused = Clock::now() - m_running->run->asked_at() >= m_patience;
    return endpoint;
}

DrawLanClient::Clock::time_point DrawLanCoordinator::relayed_at() const
{
    std::lock_guard const lock(m_running_mutex);
    bool const is_relay = m_running && m_running->run->endpoint().mode == DrawLanMode::Relay;
    // A relay that has answered nobody has the smallest time, so the maximum keeps that of an
    // earlier one.
    return is_relay ? std::max(m_relayed_at, m_running->run->answered_at()) : m_relayed_at;
}

bool DrawLanCoordinator::decides() const
{
    auto const own = endpoint();
    return own && (own->mode == DrawLanMode::Normal || own->mode == DrawLanMode::Promoted);
}

Result<LanDrawResponse> DrawLanCoordinator::answer(DrawLanRequest const& request)
{
    std::unique_lock lock(m_running_mutex);
    // The shared pointer keeps the run alive once the mutex is released, even if a stop drops it
    // meanwhile. Answering may take a while and must not hold up endpoint().
    auto const run = m_running && !m_running->job.has_ended() ? m_running->run : nullptr;
    lock.unlock();
    if (!run)
        return fail(ErrorCode::draw_unavailable);
    auto reply = TRY_OR(json::read<DrawLanReply>(TRY(run->answer(json::write(request)))), ErrorCode::storage_unavailable);
    // Refusals have left through TRY, so the reply holds an answer. As reply_to() is not involved,
    // the own questions do not move asked_at() or answered_at().
    return std::move(std::get<DrawLanAnswer>(reply.status).response);
}

Result<> DrawLanCoordinator::stop_running()
{
    // Read before locking, because relayed_at() takes the same mutex, which is not recursive. The
    // time would otherwise be lost with the run.
    auto const relayed_at = this->relayed_at();
    std::unique_lock lock(m_running_mutex);
    m_relayed_at = relayed_at;
    // Emptied before the job is stopped, so the mutex is free while the job ends and endpoint()
    // already gives nothing.
    auto running = std::exchange(m_running, {});
    lock.unlock();
    return running ? running->job.stop() : Result<> {};
}

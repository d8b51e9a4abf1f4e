/*
 * Carries one request to the coordinator in a session of its own and turns the outcome into a
 * response or a WorkspaceError. The pairing code and the competition's key give the session its
 * key; request and reply travel as JSON. A reply, even a rejection, is also recorded with its time
 * and with what it tells of the coordinator's line, and last_answer reads that record. One mutex
 * is held for the whole exchange, the other only while the record is touched, so last_answer never
 * waits for the network.
 */
#include "coordination/DrawLanClient.h"

#include "base/Base64Url.h"
#include "base/Text.h"
#include "platform/Sealing.h"

static constexpr std::chrono::seconds connect_limit { 2 }; // a lost opening packet is sent again after one

Bytes32 derive_pairing_key(Bytes32 const& competition_key, PairingCode const& code)
{
    // The label keeps this digest apart from other digests of the same key and code. Both
    // computers must join the same parts in the same order, or their keys differ.
    return sha256(join_bytes("trevalon.desktop-draw-lan:pairing:1", competition_key, code));
}

static Result<LanSession, LanError> open_session(DrawLanPartner const& partner, std::stop_token stop)
{
    // Spaces around a typed code are dropped. Text that still doesn't decode to a PairingCode is
    // refused without connecting.
    auto const code = decode_base64url_as<PairingCode>(trim(partner.code));
    if (!code)
        return fail(LanRefusal::unauthenticated);
    auto socket = TRY(Socket::connect(partner.address, connect_limit, std::move(stop)));
    return LanSession::open(std::move(socket), LanMode::peer, partner.admission.hello, derive_pairing_key(partner.competition_key, *code), partner.package_digest);
}

// Nothing when there is no answer.
static std::optional<DrawLanReply> exchange(LanSession session, DrawLanRequest const& request, DrawAdmission const& admission)
{
    auto const text = json::write(request);
    auto const reply = exchange_draw_request_as_peer(std::move(session), bytes_of(text), admission);
    if (!reply)
        return {};
    // A reply that can't be read counts as no answer, so send ends in draw_unavailable: the
    // coordinator may have acted all the same.
    auto read = json::read<DrawLanReply>(text_of(*reply));
    return read ? std::optional(std::move(*read)) : std::nullopt;
}

// To whom confirmed orders are to come. Who has sent an order asks again what became of it, whatever the reason.
static bool is_refused_for_good(LanError const& error, DrawLanRequest const& request)
{
    return error == LanError(LanRefusal::unauthenticated) && std::holds_alternative<DrawLanRequest::PullConfirmed>(request.kind);
}

// What the answer tells of its sender's line. Nobody takes an order of another line for one that he knows.
static void note_line(std::optional<DrawLanClient::Line>& line, DrawLanRequest const& request, DrawLanReply const& reply, DrawLanClient::Clock::time_point asked_at)
{
    auto const* pull = std::get_if<DrawLanRequest::PullConfirmed>(&request.kind);
    auto const* answer = std::get_if<DrawLanAnswer>(&reply.status);
    auto const* confirmed = answer ? std::get_if<LanDrawResponse::ConfirmedSnapshot>(&answer->response.kind) : nullptr;
    // Only a confirmed snapshot in answer to PullConfirmed tells of the line. After any other
    // exchange the line stays as it was.
    if (!pull || !confirmed)
        return;
    // The id known so far is kept unless this exchange names one. An empty snapshot for a request
    // with a known cursor confirms that cursor's coordinator; with neither, only asked_at moves
    // on.
    line = { line ? std::move(line->id) : std::nullopt, asked_at };
    if (confirmed->snapshot)
        line->id = confirmed->snapshot->cursor.coordinator_id;
    else if (pull->known)
        line->id = pull->known->coordinator_id;
}

WorkspaceError draw_lan_unanswered()
{
    return { ErrorCode::draw_unavailable, "Связь с координатором не подтверждена. Проверьте адрес, код и файл состава и повторите запрос." };
}

Result<LanDrawResponse> DrawLanClient::send(DrawLanPartner const& partner, DrawLanRequest const& request)
{
    TRY(partner.admission.check(LanMode::peer));
    // A second caller fails at once and doesn't wait for the first exchange to end.
    std::unique_lock const lock(m_exchange, std::try_to_lock);
    if (!lock)
        return fail(WorkspaceError(ErrorCode::draw_lan_busy, "Сначала дождитесь завершения текущего обмена с координатором."));
    auto const asked_at = Clock::now();
    auto session = open_session(partner, m_stop.get_token());
    auto reply = session ? exchange(std::move(*session), request, partner.admission) : std::nullopt;
    // Comes before the other outcomes, since a broken-off exchange would otherwise look like a
    // missing answer. Even a reply that has arrived is dropped once the client is closed.
    if (m_stop.stop_requested())
        return fail(ErrorCode::draw_locked);
    if (!session && is_refused_for_good(session.error(), request))
        return fail(WorkspaceError(ErrorCode::invalid_transfer_code, "Код допуска или файл состава не подошёл. Введите код, который координатор показывает сейчас, и откройте на обоих компьютерах один и тот же файл состава."));
    if (!reply)
        return fail(draw_lan_unanswered());
    {
        std::lock_guard const last_answer_lock(m_last_answer_mutex);
        // What was learned of the line is carried over only from the same address; another address
        // starts with nothing.
        auto line = m_last_answer && m_last_answer->from == partner.address ? std::move(m_last_answer->line) : std::nullopt;
        note_line(line, request, *reply, asked_at);
        m_last_answer = { partner.address, Clock::now(), std::move(line) };
    }
    if (auto* rejected = std::get_if<DrawLanRejection>(&reply->status))
        return fail(std::move(rejected->error));
    return std::move(std::get<DrawLanAnswer>(reply->status).response);
}

std::optional<DrawLanClient::Answer> DrawLanClient::last_answer() const
{
    std::lock_guard const lock(m_last_answer_mutex);
    // An answer 9.9 seconds old is still given, one of exactly 10 seconds is not. The steady clock
    // keeps changes of the system time out of this.
    bool const is_recent = m_last_answer && Clock::now() - m_last_answer->time < std::chrono::seconds(10);
    return is_recent ? m_last_answer : std::nullopt;
}

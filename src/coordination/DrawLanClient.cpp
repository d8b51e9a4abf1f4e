#include "coordination/DrawLanClient.h"

#include "base/Base64Url.h"
#include "base/Text.h"
#include "platform/Sealing.h"

static constexpr std::chrono::milliseconds connect_limit { 900 };

Bytes32 derive_pairing_key(Bytes32 const& competition_key, PairingCode const& code)
{
    return sha256(join_bytes("trevalon.desktop-draw-lan:pairing:1", competition_key, code));
}

static std::optional<PairingCode> parse_pairing_code(std::string_view text)
{
    auto const bytes = decode_base64url(trim(text));
    PairingCode code;
    if (!bytes || bytes->size() != code.size())
        return {};
    std::ranges::copy(*bytes, code.begin());
    return code;
}

static Result<DrawLanReply, LanError> exchange(DrawLanPartner const& partner, DrawLanRequest const& request, std::stop_token stop)
{
    auto const code = parse_pairing_code(partner.code);
    if (!code)
        return fail(LanRefusal::unauthenticated);
    auto socket = TRY(Socket::connect(partner.address, connect_limit, std::move(stop)));
    auto const text = json::write(request);
    auto const reply = TRY(exchange_draw_request_as_peer(std::move(socket), derive_pairing_key(partner.competition_key, *code), partner.package_digest, bytes_of(text), partner.admission));
    return TRY_OR(json::read<DrawLanReply>(text_of(reply)), LanRefusal::malformed);
}

static WorkspaceError not_admitted()
{
    return { ErrorCode::invalid_transfer_code, "Код допуска или файл состава не подошёл. Введите код, который другой компьютер показывает сейчас, и откройте на обоих один и тот же файл состава." };
}

WorkspaceError draw_lan_unanswered()
{
    return { ErrorCode::draw_unavailable, "Связь с координатором не подтверждена. Проверьте адрес, код и файл состава и повторите запрос." };
}

Result<LanDrawResponse> DrawLanClient::send(DrawLanPartner const& partner, DrawLanRequest const& request)
{
    TRY(partner.admission.check(LanMode::peer));
    std::unique_lock const lock(m_exchange, std::try_to_lock);
    if (!lock)
        return fail(WorkspaceError(ErrorCode::draw_lan_busy, "Сначала дождитесь завершения текущего обмена с координатором."));
    auto reply = exchange(partner, request, m_stop.get_token());
    if (m_stop.stop_requested())
        return fail(ErrorCode::draw_locked);
    if (!reply)
        return fail(reply.error() == LanError(LanRefusal::unauthenticated) ? not_admitted() : draw_lan_unanswered());
    {
        std::lock_guard const last_answer_lock(m_last_answer_mutex);
        m_last_answer = { partner.address, std::chrono::steady_clock::now() };
    }
    if (auto* rejected = std::get_if<DrawLanRejection>(&reply->status))
        return fail(std::move(rejected->error));
    return std::move(std::get<DrawLanAnswer>(reply->status).response);
}

std::optional<Ipv4Endpoint> DrawLanClient::followed_coordinator() const
{
    std::lock_guard const lock(m_last_answer_mutex);
    bool const is_recent = m_last_answer && std::chrono::steady_clock::now() - m_last_answer->time < std::chrono::seconds(10);
    return is_recent ? std::optional(m_last_answer->from) : std::nullopt;
}

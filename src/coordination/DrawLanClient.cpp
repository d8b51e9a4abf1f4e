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

// Nothing when there is no answer.
static std::optional<DrawLanReply> exchange(DrawLanPartner const& partner, DrawLanRequest const& request, std::stop_token stop)
{
    auto const code = parse_pairing_code(partner.code);
    if (!code)
        return {};
    auto socket = Socket::connect(partner.address, connect_limit, std::move(stop));
    if (!socket)
        return {};
    auto const text = json::write(request);
    auto const reply = exchange_draw_request_as_peer(std::move(*socket), derive_pairing_key(partner.competition_key, *code), partner.package_digest, bytes_of(text), partner.admission);
    if (!reply)
        return {};
    auto read = json::read<DrawLanReply>(text_of(*reply));
    return read ? std::optional(std::move(*read)) : std::nullopt;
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
        return fail(WorkspaceError(ErrorCode::draw_unavailable, "Связь с координатором не подтверждена. Проверьте адрес, код и файл состава и повторите запрос."));
    if (auto* rejected = std::get_if<DrawLanRejection>(&reply->status))
        return fail(std::move(rejected->error));
    return std::move(std::get<DrawLanAnswer>(reply->status).response);
}

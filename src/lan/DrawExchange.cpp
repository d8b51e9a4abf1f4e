#include "lan/DrawExchange.h"

static constexpr std::string_view draw_hello = "trevalon.desktop-draw-lan:1";
static constexpr std::size_t longest_text = 1 << 20;
static constexpr std::chrono::seconds time_limit { 8 };

Result<Bytes, LanError> send_draw_request(LanSession& session, ByteView request)
{
    session.set_time_limit(time_limit);
    TRY(session.write_frame("draw-request", request, longest_text));
    return session.read_frame("draw-reply", longest_text);
}

Result<void, LanError> answer_draw_request(LanSession& session, std::function<Result<Bytes>(ByteView request)> const& handler)
{
    session.set_time_limit(time_limit);
    auto const request = TRY(session.read_frame("draw-request", longest_text));
    auto const reply = TRY(handler(request));
    return session.write_frame("draw-reply", reply, longest_text);
}

Result<Bytes, LanError> exchange_draw_request_as_peer(Socket socket, Bytes32 const& key, Bytes32 const& binding, ByteView request)
{
    auto session = TRY(LanSession::open(std::move(socket), LanMode::peer, draw_hello, key, binding));
    return send_draw_request(session, request);
}

Result<void, LanError> serve_draw_request_as_host(Socket socket, Bytes32 const& key, Bytes32 const& binding, std::function<Result<Bytes>(ByteView request)> const& handler)
{
    auto session = TRY(LanSession::open(std::move(socket), LanMode::host, draw_hello, key, binding));
    return answer_draw_request(session, handler);
}

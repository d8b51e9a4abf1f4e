/*
 * Carries one draw request and its reply over an opened session: each side first meets its partner
 * under the admission, then repeats the check it got there around the exchange.
 */
#include "lan/DrawExchange.h"

static constexpr std::size_t longest_text = 1 << 20;
static constexpr std::chrono::seconds time_limit { 8 };

Result<Bytes, LanError> exchange_draw_request_as_peer(LanSession session, ByteView request, DrawAdmission const& admission)
{
    auto const check = TRY(admission.meet(session, LanMode::peer));
    session.set_time_limit(time_limit);
    TRY(check());
    TRY(session.write_frame("draw-request", request, longest_text));
    auto reply = TRY(session.read_frame("draw-reply", longest_text));
    TRY(check());
    return reply;
}

Result<void, LanError> serve_draw_request_as_host(LanSession session, std::function<Result<Bytes>(ByteView request)> const& handler, DrawAdmission const& admission)
{
    TRY(admission.check(LanMode::host));
    auto const check = TRY(admission.meet(session, LanMode::host));
    // The limit starts only after the meeting, so that doesn't use it up, but the handler's work
    // does count against it.
    session.set_time_limit(time_limit);
    auto const request = TRY(session.read_frame("draw-request", longest_text));
    TRY(check());
    auto const reply = TRY(handler(request));
    TRY(check());
    return session.write_frame("draw-reply", reply, longest_text);
}

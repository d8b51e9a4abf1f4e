#include "session/DesktopDrawSession.h"

void DesktopDrawSession::DrawClients::close() const
{
    changes->close();
    news->close();
}

Result<DesktopDrawSession::Hold> DesktopDrawSession::hold()
{
    auto lock = TRY(m_mutex.lock());
    if (!m_open)
        return fail(ErrorCode::draw_locked);
    return Hold { std::move(lock), *m_open };
}

Result<> DesktopDrawSession::open(OpenRoster roster)
{
    auto lock = TRY(m_mutex.lock());
    if (m_open && m_open->roster.roster.export_id == roster.roster.export_id && m_open->roster.key == roster.key)
        return {};
    TRY(stop_all());
    m_open = { std::move(roster) };
    return {};
}

Result<> DesktopDrawSession::stop_background_sessions()
{
    // A command may hold the session until the reserve has answered.
    draw_coordinator.leave_reserve();
    auto lock = m_mutex.lock_even_if_broken();
    TRY(stop_all());
    m_open.reset();
    return lock.is_broken() ? fail(ErrorCode::storage_unavailable) : Result<> {};
}

// Everything is stopped, whatever fails; the first failure is the answer.
Result<> DesktopDrawSession::stop_all()
{
    if (m_open)
        std::exchange(m_open->draw_clients, {}).close();
    std::array<Result<>, 5> const ends { draw_coordinator.stop(), score_lan.stop(), score_web.stop(), jumping_lan.stop(), jumping_web.stop() };
    for (auto const& end : ends)
        TRY(end);
    return {};
}

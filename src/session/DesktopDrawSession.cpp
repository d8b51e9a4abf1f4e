#include "session/DesktopDrawSession.h"

Result<DesktopDrawSession::Hold> DesktopDrawSession::hold()
{
    auto lock = TRY(m_mutex.lock());
    if (!m_roster)
        return fail(ErrorCode::draw_locked);
    return Hold { std::move(lock), *m_roster };
}

Result<> DesktopDrawSession::open(OpenRoster roster)
{
    auto lock = TRY(m_mutex.lock());
    if (!m_roster || m_roster->roster.export_id != roster.roster.export_id || m_roster->key != roster.key)
        m_roster = std::move(roster);
    return {};
}

Result<> DesktopDrawSession::stop_background_sessions()
{
    auto lock = m_mutex.lock_even_if_broken();
    m_roster.reset();
    return lock.is_broken() ? fail(ErrorCode::storage_unavailable) : Result<> {};
}

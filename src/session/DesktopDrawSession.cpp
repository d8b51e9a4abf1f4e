#include "session/DesktopDrawSession.h"

#include "coordination/OfficeSteps.h"
#include "jumping/ProtocolJournal.h"
#include "reserve/ReserveSteps.h"
#include "scores/ScoreJournal.h"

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

Result<> DesktopDrawSession::open(OpenRoster roster, WorkspaceDatabases& databases, std::filesystem::path const& database)
{
    auto lock = TRY(m_mutex.lock());
    if (m_open && m_open->roster.roster.export_id == roster.roster.export_id && m_open->roster.key == roster.key)
        return {};
    TRY(stop_all());
    auto connection = TRY(databases.borrow(database));
    OpenCompetition competition { connection, roster };
    TRY(end_coordination_of_dead_program(competition));
    // A copy that is damaged harms only the steps of the reserve.
    (void)keep_last_orders_of_copy({ competition, roster, database, databases, draw_coordinator });
    m_open = { std::move(roster) };
    return {};
}

void DesktopDrawSession::read_journals_ahead(WorkspaceDatabases& databases, std::filesystem::path database)
{
    auto const lock = m_mutex.lock();
    if (!lock || !m_open)
        return;
    CompetitionHandle const competition(databases, std::move(database), m_open->roster, m_open->memory);
    // What fails here fails again, and is told, where the journals are needed.
    auto reading = BackgroundJob::start("read-journals", [competition](std::stop_token const& stop) -> Result<> {
        auto step = TRY(competition.open_step());
        TRY(ScoreJournal::open(step, stop));
        TRY(ProtocolJournal::open(step, stop));
        return {};
    });
    if (reading)
        m_open->reading = std::move(*reading);
}

void DesktopDrawSession::leave_other_computers()
{
    draw_coordinator.leave_reserve();
    if (auto const lock = m_mutex.try_lock(); lock && m_open)
        m_open->draw_clients.close();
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
    // Names all members: a further one does not compile before it stands here, and whatever runs has to be stopped below.
    auto& [draw_coordinator, score_lan, jumping_lan, score_web, jumping_web, m_mutex, m_open] = *this;
    if (m_open)
        std::exchange(m_open->draw_clients, {}).close();
    std::array<Result<>, 5> const ends { draw_coordinator.stop(), score_lan.stop(), score_web.stop(), jumping_lan.stop(), jumping_web.stop() };
    for (auto const& end : ends)
        TRY(end);
    return {};
}

/*
 * Looks up a called command, hands it to the pool of workers and sends its result or its refusal
 * back through the call. The commands share one application state, and giving up the workspace of
 * a page that went away is also work for the pool. At the end a flag is set under a mutex, the
 * workers are waited for, and only then is the workspace abandoned.
 */
#include "commands/Dispatcher.h"

#include <fmt/format.h>

#include "workspace/SavedFiles.h"

namespace {

Answer answer(Refusal refusal)
{
    return { false, std::move(refusal.json) };
}

Answer perform(Command const& command, ApplicationState& state, Call& call)
{
    try {
        auto result = command.run(command, state, call);
        return result ? Answer { true, std::move(*result) } : answer(std::move(result).error());
    } catch (std::exception const&) {
        // An exception that left here would skip the answer, so the page is told of unavailable
        // storage whatever was thrown.
        return answer(WorkspaceError(ErrorCode::storage_unavailable));
    }
}

}

Dispatcher::Dispatcher(std::filesystem::path data_folder, CommandTable const& commands, Surroundings surroundings)
    : m_commands(commands)
    , m_state { std::move(data_folder), std::move(surroundings) }
{
}

void Dispatcher::dispatch(Call call)
{
    auto const* command = m_commands.find(call.name);
    if (!command)
        return call.answer(answer(fmt::format("Command {} not allowed by ACL", call.name)));
    std::unique_lock lock(m_mutex);
    if (m_closed) {
        lock.unlock();
        return call.answer(answer(WorkspaceError(ErrorCode::workspace_busy)));
    }
    // Handed over while m_mutex is held: a call either sees m_closed and is refused, or is with
    // the workers before close() begins to wait for them.
    m_workers.run([this, command, call = std::move(call)]() mutable { call.answer(perform(*command, m_state, call)); });
}

void Dispatcher::close_workspace(std::function<void()> then)
{
    std::lock_guard lock(m_mutex);
    // Once the end has begun, close() abandons the workspace itself, and then is not called.
    if (m_closed)
        return;
    m_workers.run([this, then = std::move(then)] {
        abandon_workspace(m_state);
        then();
    });
}

std::optional<std::filesystem::path> Dispatcher::find_backup_to_restore(std::string_view extension)
{
    if (m_state.scopes.is_open())
        return {};
    return find_latest_saved_file(m_state.data_folder, extension);
}

void Dispatcher::close()
{
    std::lock_guard const closing(m_closing);
    {
        // Held for the flag alone, so that calls arriving during the long wait below are refused
        // at once.
        std::lock_guard lock(m_mutex);
        m_closed = true;
    }
    m_state.https.stop();
    // The last commands may only now begin to wait for another computer. What they save needs the open roster until their end.
    do
        m_state.session.leave_other_computers();
    while (!m_workers.rests_within(std::chrono::milliseconds(100)));
    m_workers.finish();
    abandon_workspace(m_state);
}

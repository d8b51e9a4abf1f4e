#pragma once

#include "base/WorkerPool.h"
#include "commands/CommandTable.h"

// The program behind its window: runs the commands that the page calls, beside each other and beside the caller, who
// never waits for a database, a file or the network.
class Dispatcher {
public:
    explicit Dispatcher(std::filesystem::path data_folder, CommandTable const& = all_commands(), Surroundings = {});
    ~Dispatcher() { close(); }

    void dispatch(Call);

    // For a page that went away without closing its workspace: closes it as soon as no command runs in it.
    void close_workspace(std::function<void()> then);

    // For as long as a dialogue of the window lists files.
    WorkspaceDatabases::FileListing list_files() { return WorkspaceDatabases::FileListing(m_state.databases); }

    // The newest backup of this computer, of the kind with the extension. None while a competition is open, which takes only those of
    // other computers.
    std::optional<std::filesystem::path> find_backup_to_restore(std::string_view extension);
    std::filesystem::path const& data_folder() const { return m_state.data_folder; }

    // The end of the program: refuses further calls, lets the last commands save what they have begun to, and closes the workspace
    // once they have answered. No command waits for another computer or the web service any more. May be called again, also
    // meanwhile: returns when all of that is done.
    void close();

private:
    CommandTable const& m_commands;
    ApplicationState m_state;
    WorkerPool m_workers;
    std::mutex m_closing; // held by who closes, so that a second one waits for the end
    std::mutex m_mutex; // guards m_closed, after which the workers get no more work
    bool m_closed { false };
};

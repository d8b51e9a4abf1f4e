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

    // The end of the program: refuses further calls, ends what runs beside the commands, and returns when the last
    // command has answered.
    void close();

private:
    CommandTable const& m_commands;
    ApplicationState m_state;
    WorkerPool m_workers;
    std::mutex m_mutex;
    bool m_closed { false };
};

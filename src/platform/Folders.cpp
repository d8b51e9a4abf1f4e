/*
 * Finds the user's folders from the environment, creates them when they are missing, and starts
 * the desktop's file manager. The two public folder functions differ only in the variable, the
 * usual parent and the name that they give to own_folder.
 */
#include "platform/Folders.h"

#include <pwd.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <future>
#include <thread>

#include "platform/Files.h"

static std::filesystem::path home_folder()
{
    if (auto const* home = std::getenv("HOME"); home && *home)
        return home;
    auto const* user = getpwuid(getuid());
    return user ? user->pw_dir : "";
}

static Result<std::filesystem::path> own_folder(char const* variable, char const* usual_parent, char const* name)
{
    auto const* configured = std::getenv(variable);
    std::filesystem::path parent = configured ? configured : "";
    // An unset variable gives an empty path, which is not absolute, so it falls back to the home
    // folder just as a relative one does.
    if (!parent.is_absolute())
        parent = home_folder() / usual_parent;
    auto folder = parent / name;
    TRY(ensure_folder(folder));
    return folder;
}

Result<std::filesystem::path> data_folder()
{
    return own_folder("XDG_DATA_HOME", ".local/share", "local.trevalon.desktop");
}

Result<std::filesystem::path> keys_folder()
{
    return own_folder("XDG_CONFIG_HOME", ".config", "local.trevalon.keys");
}

Result<> show_in_file_manager(std::filesystem::path const& folder)
{
    if (!folder.is_absolute())
        return fail(ErrorCode::storage_unavailable);
    // Without a thread that waits for its end, it isn't begun.
    std::packaged_task<int()> open([path = folder.native()]() mutable {
        std::string program = "xdg-open";
        char* arguments[] { program.data(), path.data(), nullptr };
        pid_t process;
        // Stays -1 when the program can't be started, so that this counts as a failure like a bad
        // exit.
        int status = -1;
        if (posix_spawnp(&process, program.c_str(), nullptr, nullptr, arguments, environ) == 0)
            waitpid(process, &status, 0);
        return status;
    });
    auto status = open.get_future();
    // The thread owns its copy of the path, and the future of a packaged_task does not wait when
    // it is destroyed. So this function can return while the program still runs.
    std::thread(std::move(open)).detach();
    // Where xdg-open hands over to a running desktop it ends at once; otherwise it becomes the file manager and stays.
    if (status.wait_for(std::chrono::seconds(2)) == std::future_status::ready && status.get() != 0)
        return fail(ErrorCode::storage_unavailable);
    return {};
}

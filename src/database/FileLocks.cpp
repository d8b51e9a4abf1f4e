#include "database/FileLocks.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <map>
#include <mutex>
#include <new>

namespace {

// What the engine locks: in a database the bytes from 1 GiB on, in a -shm single bytes near the beginning. Whoever has
// either open holds a shared lock there, on a range and on a byte.
constexpr off_t database_locks = 0x40000000;
constexpr off_t users_of_database = database_locks + 2;
constexpr off_t count_of_users_of_database = 510;
constexpr off_t users_of_shared_memory = 128;

// The connections of this process share their locks on a database: the engine takes them with the file of one connection
// and may change or release them with that of another. It keeps the first file open until all locks are released, so all of
// them are taken with that one.
std::mutex lock_holders_mutex;
std::map<std::pair<dev_t, ino_t>, int> lock_holders;

int set_database_lock(int file, int command, struct flock& lock)
try {
    struct stat entry;
    if (fstat(file, &entry) != 0)
        return -1;
    std::pair const id { entry.st_dev, entry.st_ino };
    std::lock_guard guard(lock_holders_mutex);
    auto holder = lock_holders.find(id);
    bool const begins_to_hold = holder == lock_holders.end() && command != F_OFD_GETLK && lock.l_start == users_of_database;
    if (begins_to_hold)
        holder = lock_holders.emplace(id, file).first; // before the lock is taken, since there may be no memory for it
    auto const answer = fcntl(holder == lock_holders.end() ? file : holder->second, command, &lock);
    bool const ends_to_hold = answer == 0 ? command != F_OFD_GETLK && lock.l_len == 0 : begins_to_hold;
    if (ends_to_hold && holder != lock_holders.end())
        lock_holders.erase(holder);
    return answer;
} catch (std::bad_alloc const&) {
    errno = ENOLCK; // as when the system is short of memory for locks: the engine tries again
    return -1;
}

// In place of fcntl. The engine knows no exceptions: one that passed through it would leave its own mutexes locked.
int control_file(int file, int command, ...) noexcept
{
    std::va_list arguments;
    va_start(arguments, command);
    auto* argument = va_arg(arguments, void*);
    va_end(arguments);
    switch (command) {
    case F_SETLK:
        command = F_OFD_SETLK;
        break;
    case F_SETLKW:
        command = F_OFD_SETLKW;
        break;
    case F_GETLK:
        command = F_OFD_GETLK;
        break;
    default:
        return fcntl(file, command, argument);
    }
    auto& lock = *static_cast<struct flock*>(argument);
    lock.l_pid = 0;
    // Of the -shm a process has one open file. Only a database is released as a whole, from byte 0 to the end.
    if (lock.l_start < database_locks && lock.l_len != 0)
        return fcntl(file, command, &lock);
    return set_database_lock(file, command, lock);
}

}

bool lock_databases_by_open_file()
{
    static std::mutex mutex;
    static bool is_done = false;
    std::lock_guard const guard(mutex);
    auto* files = is_done ? nullptr : sqlite3_vfs_find(nullptr);
    if (files)
        is_done = files->xSetSystemCall(files, "fcntl", reinterpret_cast<sqlite3_syscall_ptr>(control_file)) == SQLITE_OK;
    return is_done;
}

bool is_database_file_in_use(std::filesystem::path const& path)
{
    auto const file = open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0)
        return false;
    bool is_in_use = false;
    for (auto [start, length] : { std::pair(users_of_database, count_of_users_of_database), std::pair(users_of_shared_memory, off_t { 1 }) }) {
        struct flock lock {
            .l_type = F_WRLCK, .l_whence = SEEK_SET, .l_start = start, .l_len = length
        };
        is_in_use |= fcntl(file, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
    }
    close(file);
    return is_in_use;
}

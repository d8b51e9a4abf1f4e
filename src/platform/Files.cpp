/*
 * Wraps the Linux calls for files and folders so that a link or a half-written file does not pass
 * for a proper one. Two inspections built on lstat say what stands at a path, and the code that
 * creates or locks something asks them first. New content goes through create, append and then
 * publish or replace: the bytes are synced first, the name is given next and the folder is synced
 * last, so that a name on the disk has its content behind it.
 */
#include "platform/Files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <utility>

namespace {

// Closes its descriptor at the end of the scope, so early returns leak nothing. It can't be
// copied, or two owners would close one number. release() hands the number to an object that
// outlives the function.
class Descriptor {
public:
    explicit Descriptor(int number)
        : m_number(number)
    {
    }
    Descriptor(Descriptor const&) = delete;
    ~Descriptor()
    {
        if (m_number >= 0)
            close(m_number);
    }

    explicit operator bool() const { return m_number >= 0; }
    operator int() const { return m_number; }
    int release() { return std::exchange(m_number, -1); }

private:
    int m_number;
};

// Only ENOENT counts as absent. A folder that may not be searched, for example, is a failure, so
// that nobody takes an unreadable place for a free one.
Result<std::optional<struct stat>> inspect_path_entry(std::filesystem::path const& path)
{
    struct stat entry;
    if (lstat(path.c_str(), &entry) == 0)
        // What is removed at this very moment is still seen, without a name.
        return entry.st_nlink > 0 ? std::optional(entry) : std::nullopt;
    if (errno == ENOENT)
        return std::nullopt;
    return fail(ErrorCode::storage_unavailable);
}

}

Result<bool> inspect_plain_file(std::filesystem::path const& path)
{
    auto entry = TRY(inspect_path_entry(path));
    // lstat describes a link itself, so a link to a regular file fails here too. With a second
    // hard link the content could change under another path.
    if (entry && (!S_ISREG(entry->st_mode) || entry->st_nlink != 1))
        return fail(ErrorCode::storage_unavailable);
    return entry.has_value();
}

Result<bool> inspect_folder(std::filesystem::path const& path)
{
    if (!path.is_absolute())
        return fail(ErrorCode::storage_unavailable);
    auto entry = TRY(inspect_path_entry(path));
    if (entry && !S_ISDIR(entry->st_mode))
        return fail(ErrorCode::storage_unavailable);
    return entry.has_value();
}

std::optional<std::int64_t> find_creation_time(std::filesystem::path const& path)
{
    struct statx entry;
    // statx can succeed without knowing this time; only the mask tells whether it was filled in.
    if (statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BTIME, &entry) != 0 || !(entry.stx_mask & STATX_BTIME))
        return std::nullopt;
    return entry.stx_btime.tv_sec;
}

Result<> ensure_folder(std::filesystem::path const& path)
{
    if (TRY(inspect_folder(path)))
        return {};
    std::error_code error;
    // Parents are made from the top down: with only /a there, a call for /a/b/c makes /a/b first,
    // then c. is_directory follows links, so a linked parent will do, unlike a linked last part.
    if (path.has_parent_path() && !std::filesystem::is_directory(path.parent_path(), error))
        TRY(ensure_folder(path.parent_path()));
    // EEXIST means that someone else was faster. Whether that made a folder is found out by the
    // inspection below.
    if (mkdir(path.c_str(), 0700) != 0 && errno != EEXIST)
        return fail(ErrorCode::storage_unavailable);
    if (!TRY(inspect_folder(path)))
        return fail(ErrorCode::storage_unavailable);
    return {};
}

Result<Bytes> read_file(std::filesystem::path const& path, std::size_t limit)
{
    // Without O_NONBLOCK, a pipe in the file's place would keep us waiting for its writer.
    Descriptor file { open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC) };
    // The checks ask the open file and not the path, so what was checked is what gets read, even
    // if the path changes meanwhile.
    struct stat entry;
    if (!file || fstat(file, &entry) != 0 || !S_ISREG(entry.st_mode) || static_cast<std::size_t>(entry.st_size) > limit)
        return fail(ErrorCode::storage_unavailable);
    Bytes content(static_cast<std::size_t>(entry.st_size));
    for (std::size_t size = 0; size < content.size();) {
        auto count = read(file, content.data() + size, content.size() - size);
        // The size was fixed above, so an early end means that the file has shrunk, and a part is
        // not returned as the whole. An interrupted read starts over.
        if (count == 0 || (count < 0 && errno != EINTR))
            return fail(ErrorCode::storage_unavailable);
        if (count > 0)
            size += static_cast<std::size_t>(count);
    }
    return content;
}

Result<PendingFile> PendingFile::create(std::filesystem::path const& folder)
{
    if (!TRY(inspect_folder(folder)))
        return fail(ErrorCode::storage_unavailable);
    // O_TMPFILE makes a file without a name, which the kernel drops with its last descriptor.
    // Where that fails, mkostemp below makes one with a name.
    Descriptor file { open(folder.c_str(), O_TMPFILE | O_WRONLY | O_NOFOLLOW | O_CLOEXEC, 0600) };
    if (file)
        return PendingFile(folder, file.release(), "");

    auto path = (folder / ".tmpXXXXXX").native();
    Descriptor named_file { mkostemp(path.data(), O_CLOEXEC) };
    if (!named_file)
        return fail(ErrorCode::storage_unavailable);
    return PendingFile(folder, named_file.release(), std::filesystem::path(path).filename());
}

PendingFile::PendingFile(PendingFile&& other) noexcept
    : m_folder(std::move(other.m_folder))
    , m_descriptor(std::exchange(other.m_descriptor, -1))
    , m_temporary_name(std::exchange(other.m_temporary_name, {}))
{
}

PendingFile::~PendingFile()
{
    if (m_descriptor >= 0)
        close(m_descriptor);
    // publish and replace clear this name once the file has its final one, so only an abandoned
    // file is removed.
    if (!m_temporary_name.empty())
        unlink((m_folder / m_temporary_name).c_str());
}

Result<> PendingFile::append(ByteView content)
{
    while (!content.empty()) {
        // write may take only a part: if it takes 4096 of 10000 bytes, the loop goes on with the
        // other 5904.
        auto count = write(m_descriptor, content.data(), content.size());
        if (count < 0 && errno != EINTR)
            return fail(ErrorCode::storage_unavailable);
        if (count > 0)
            content = content.subspan(static_cast<std::size_t>(count));
    }
    return {};
}

Result<> PendingFile::flush()
{
    return fsync(m_descriptor) == 0 ? Result<> {} : fail(ErrorCode::storage_unavailable);
}

// Fails when the name is taken.
static bool name_file(int file, int folder, std::string const& name)
{
    // The entry in /proc is itself a link to the open file, so it must be followed. linkat never
    // replaces anything, which publish relies on.
    return linkat(AT_FDCWD, ("/proc/self/fd/" + std::to_string(file)).c_str(), folder, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

Result<> PendingFile::publish(std::string const& name)
{
    Descriptor folder { open(m_folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC) };
    if (!folder)
        return fail(ErrorCode::storage_unavailable);
    // Content before name: otherwise a power cut could leave the name with missing content.
    TRY(flush());
    auto const* temporary_name = m_temporary_name.c_str();
    bool is_named = m_temporary_name.empty()
        ? name_file(m_descriptor, folder, name)
        : renameat2(folder, temporary_name, folder, name.c_str(), RENAME_NOREPLACE) == 0;
    if (!is_named && errno == EINVAL) // the file system can only rename over what is there
        is_named = linkat(folder, temporary_name, folder, name.c_str(), 0) == 0 && unlinkat(folder, temporary_name, 0) == 0;
    if (!is_named)
        return fail(ErrorCode::storage_unavailable);
    m_temporary_name.clear();
    // The name is an entry of the folder and is sure to last only when that is synced too. If this
    // fails, the name is withdrawn again.
    if (fsync(folder) != 0) {
        unlinkat(folder, name.c_str(), 0);
        return fail(ErrorCode::storage_unavailable);
    }
    return {};
}

// Only a file with a name can take another one's place. A program that was killed in between has left it under this one.
static std::string name_before_replacing(std::string const& name)
{
    return name + ".new";
}

Result<> PendingFile::replace(std::string const& name)
{
    Descriptor folder { open(m_folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC) };
    if (!folder)
        return fail(ErrorCode::storage_unavailable);
    TRY(flush());
    if (m_temporary_name.empty()) {
        auto temporary_name = name_before_replacing(name);
        // What a killed run has left would make linkat fail. This is also why two writers must not
        // work at once: one would remove the other's file.
        unlinkat(folder, temporary_name.c_str(), 0);
        if (!name_file(m_descriptor, folder, temporary_name))
            return fail(ErrorCode::storage_unavailable);
        m_temporary_name = std::move(temporary_name);
    }
    if (renameat(folder, m_temporary_name.c_str(), folder, name.c_str()) != 0)
        return fail(ErrorCode::storage_unavailable);
    m_temporary_name.clear();
    // The old file is gone by now, so unlike in publish nothing is taken back when this fails.
    return fsync(folder) == 0 ? Result<> {} : fail(ErrorCode::storage_unavailable);
}

Result<> remove_replaced_file(std::filesystem::path const& path)
{
    for (auto const& name : { path.native(), name_before_replacing(path) }) {
        if (unlink(name.c_str()) != 0 && errno != ENOENT)
            return fail(ErrorCode::storage_unavailable);
    }
    return {};
}

Result<PendingFolder> PendingFolder::create(std::filesystem::path const& parent, std::string const& prefix)
{
    auto path = (parent / (prefix + "XXXXXX")).native();
    if (!TRY(inspect_folder(parent)) || !mkdtemp(path.data()))
        return fail(ErrorCode::storage_unavailable);
    return PendingFolder(std::move(path));
}

PendingFolder::PendingFolder(PendingFolder&& other) noexcept
    : m_temporary_path(std::exchange(other.m_temporary_path, {}))
{
}

PendingFolder::~PendingFolder()
{
    std::error_code ignored;
    if (!m_temporary_path.empty())
        std::filesystem::remove_all(m_temporary_path, ignored);
}

Result<> PendingFolder::publish(std::string const& name)
{
    Descriptor parent { open(m_temporary_path.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC) };
    Descriptor folder { open(m_temporary_path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC) };
    if (!parent || !folder || fsync(folder) != 0)
        return fail(ErrorCode::storage_unavailable);
    auto const path = m_temporary_path.parent_path() / name;
    bool is_named = renameat2(parent, m_temporary_path.filename().c_str(), parent, name.c_str(), RENAME_NOREPLACE) == 0;
    // A plain rename would silently replace an empty folder, so the name is looked up first.
    // Someone else could take it between the two steps.
    if (!is_named && errno == EINVAL) // as above
        is_named = !TRY(inspect_path_entry(path)) && rename(m_temporary_path.c_str(), path.c_str()) == 0;
    if (!is_named)
        return fail(ErrorCode::storage_unavailable);
    m_temporary_path.clear();
    if (fsync(parent) != 0)
        return fail(ErrorCode::storage_unavailable);
    return {};
}

Result<FileLock> FileLock::acquire(std::filesystem::path const& path)
{
    TRY(inspect_plain_file(path));
    Descriptor file { open(path.c_str(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600) };
    if (!file || !TRY(inspect_plain_file(path)))
        return fail(ErrorCode::storage_unavailable);
    // The lock belongs to this opening of the file and not to the process, so a second acquire in
    // the same program gets workspace_busy as well.
    if (flock(file, LOCK_EX | LOCK_NB) != 0)
        return fail(errno == EWOULDBLOCK ? ErrorCode::workspace_busy : ErrorCode::storage_unavailable);
    return FileLock(file.release());
}

FileLock::FileLock(FileLock&& other) noexcept
    : m_descriptor(std::exchange(other.m_descriptor, -1))
{
}

FileLock& FileLock::operator=(FileLock&& other) noexcept
{
    // The lock held so far passes to the other object and is released when that one is destroyed,
    // not at the assignment.
    std::swap(m_descriptor, other.m_descriptor);
    return *this;
}

FileLock::~FileLock()
{
    if (m_descriptor >= 0)
        close(m_descriptor);
}

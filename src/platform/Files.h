#pragma once

#include <filesystem>
#include <optional>

#include "base/Bytes.h"
#include "base/Result.h"

// Files and folders of the program. Links are never followed in the last part of a path: what may stand there is a
// plain file or a folder, and anything else is a failure. Every failure is storage_unavailable unless stated otherwise.

// Whether a regular file stands there that has no second name.
Result<bool> inspect_plain_file(std::filesystem::path const&);

// Whether a folder stands there. The path must be absolute.
Result<bool> inspect_folder(std::filesystem::path const&);

// When the file came to this computer, in seconds since 1970: a copy of it is a new file. Nothing where the file system does
// not keep that.
std::optional<std::int64_t> find_creation_time(std::filesystem::path const&);

// Creates the folder, and missing parents, for this user alone, unless it is there.
Result<> ensure_folder(std::filesystem::path const&);

// The content of a regular file of at most `limit` bytes.
Result<Bytes> read_file(std::filesystem::path const&, std::size_t limit);

// Removes a file that PendingFile::replace writes. One that isn't there is no failure.
Result<> remove_replaced_file(std::filesystem::path const&);

// A file that appears under its name only when it is whole and on the disk. Until then it has no name, and vanishes with
// this object or with the program, however that ends.
class PendingFile {
public:
    static Result<PendingFile> create(std::filesystem::path const& folder);
    PendingFile(PendingFile&&) noexcept;
    PendingFile& operator=(PendingFile&&) = delete;
    ~PendingFile();

    std::filesystem::path const& folder() const { return m_folder; }

    Result<> append(ByteView);

    // Whatever may still go wrong with the content shows here at the latest.
    Result<> flush();

    // Gives the file its name. Fails when the name is taken: nothing is ever replaced.
    Result<> publish(std::string const& name);

    // Likewise, in place of the file that has the name. At every moment, that of a kill included, one of the two is there and whole.
    // For one writer at a time.
    Result<> replace(std::string const& name);

private:
    PendingFile(std::filesystem::path folder, int descriptor, std::string temporary_name)
        : m_folder(std::move(folder))
        , m_descriptor(descriptor)
        , m_temporary_name(std::move(temporary_name))
    {
    }

    std::filesystem::path m_folder;
    int m_descriptor;
    std::string m_temporary_name; // only on a file system that has no files without names
};

// A folder that appears under its name only when everything is in it. Until then it stands beside it under the name
// `prefix` and six random characters, and vanishes with this object.
class PendingFolder {
public:
    static Result<PendingFolder> create(std::filesystem::path const& parent, std::string const& prefix);
    PendingFolder(PendingFolder&&) noexcept;
    PendingFolder& operator=(PendingFolder&&) = delete;
    ~PendingFolder();

    std::filesystem::path const& temporary_path() const { return m_temporary_path; }

    // Its files must be closed and on the disk. Fails when the name is taken. Whoever else makes folders there must be kept
    // away meanwhile: some file systems cannot tell by themselves that a name is taken.
    Result<> publish(std::string const& name);

private:
    explicit PendingFolder(std::filesystem::path temporary_path)
        : m_temporary_path(std::move(temporary_path))
    {
    }

    std::filesystem::path m_temporary_path;
};

// Holds a lock file for this object alone, against other processes and against this one.
class FileLock {
public:
    // Creates the file when it is missing. Does not wait: a lock that is held is workspace_busy.
    static Result<FileLock> acquire(std::filesystem::path const&);
    FileLock(FileLock&&) noexcept;
    FileLock& operator=(FileLock&&) noexcept;
    ~FileLock();

private:
    explicit FileLock(int descriptor)
        : m_descriptor(descriptor)
    {
    }

    int m_descriptor;
};

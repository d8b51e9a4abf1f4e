/*
 * Creates a uniquely named folder on construction and deletes it with its contents on destruction.
 */
#pragma once

#include <cstdlib>
#include <filesystem>

// A folder that vanishes with this object.
class TemporaryFolder {
public:
    explicit TemporaryFolder(std::filesystem::path const& parent = std::filesystem::temp_directory_path())
    {
        // mkdtemp writes the final name over the X characters, so it needs a buffer of its own.
        auto name = (parent / "trevalon-XXXXXX").native();
        path = ::mkdtemp(name.data());
    }
    TemporaryFolder(TemporaryFolder const&) = delete;
    ~TemporaryFolder() { std::filesystem::remove_all(path); }

    std::filesystem::path path;
};

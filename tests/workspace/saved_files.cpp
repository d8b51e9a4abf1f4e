/*
 * Checks how SavedFileFolder puts files in the backups folder of a workspace. The save helper goes
 * through create_file, append and publish, and the first error ends it. The tests then look at the
 * real directories, both for what was written and for what must not be there.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "../support/TemporaryFolder.h"
#include "workspace/SavedFiles.h"

namespace fs = std::filesystem;

static constexpr SavedFileFolder backups { "backups", ErrorCode::backup_writing_failed };

static Result<SavedFileLocation> save(fs::path const& workspace, std::string_view content)
{
    auto file = TRY(backups.create_file(workspace, "trevalon-", ".copy"));
    TRY(file.append(bytes_of(content)));
    return file.publish();
}

TEST(SavedFiles, GetNamesOfTheirOwnBesideTheWorkspace)
{
    TemporaryFolder workspace;
    auto first = save(workspace.path, "первый").value();
    auto second = save(workspace.path, "второй").value();
    EXPECT_EQ(first.directory, workspace.path / "backups");
    // The prefix has 9 characters and the suffix 5, which leaves 36 for the part that tells files
    // apart.
    EXPECT_TRUE(first.filename.starts_with("trevalon-") && first.filename.ends_with(".copy") && first.filename.size() == 9 + 36 + 5) << first.filename;
    EXPECT_NE(first.filename, second.filename);
    EXPECT_EQ(text_of(read_file(workspace.path / "backups" / first.filename, 100).value()), "первый");

    // What is given up leaves nothing behind.
    ASSERT_TRUE(backups.create_file(workspace.path, "trevalon-", ".copy").value().append(bytes_of("третий")));
    // The third file was dropped unpublished when its statement ended, so the two published ones
    // remain.
    EXPECT_EQ(std::distance(fs::directory_iterator(workspace.path / "backups"), {}), 2);
}

TEST(SavedFiles, AreNotWrittenThroughLinksOrIntoAVanishedWorkspace)
{
    TemporaryFolder folder;
    fs::create_directories(folder.path / "elsewhere");
    for (auto const* name : { "link", "file" })
        fs::create_directory(folder.path / name);
    fs::create_directory_symlink(folder.path / "elsewhere", folder.path / "link/backups");
    std::ofstream(folder.path / "file/backups") << "x";
    fs::create_directory_symlink(folder.path / "elsewhere", folder.path / "linked workspace");
    // In turn, backups is a link, backups is a plain file, the workspace itself is a link, and the
    // workspace was never created.
    for (auto const* name : { "link", "file", "linked workspace", "vanished" }) {
        EXPECT_EQ(save(folder.path / name, "x").error(), ErrorCode::backup_writing_failed) << name;
        EXPECT_EQ(backups.show(folder.path / name).error(), ErrorCode::backup_writing_failed) << name;
    }
    // Both links lead here, so a write through either would show.
    EXPECT_TRUE(fs::is_empty(folder.path / "elsewhere"));
    EXPECT_FALSE(fs::exists(folder.path / "vanished"));
}

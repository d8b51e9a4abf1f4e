/*
 * Checks the file layer on a real Linux file system: files that appear whole or replace others,
 * inspection that refuses links, locks, the data folder and the call to the file manager. Each
 * test gets a temporary folder and compares what is left in it, because a leftover is as much a
 * failure as a wrong result. Pending files are written first and get their name by publish, which
 * refuses a taken name, or by replace, which takes it over. Some tests change the environment or
 * fork, so they depend on the process they run in.
 */
#include <gtest/gtest.h>

#include <fcntl.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "../support/TemporaryFolder.h"
#include "platform/Files.h"
#include "platform/Folders.h"

namespace fs = std::filesystem;

class Files : public testing::Test {
protected:
    // The order of a directory's entries is not fixed, so whole lists are compared only where one
    // name at most is expected.
    std::vector<std::string> names() const
    {
        std::vector<std::string> names;
        for (auto const& entry : fs::directory_iterator(folder))
            names.push_back(entry.path().filename());
        return names;
    }

    // Must stay before folder, which refers to its path: members are initialised in the order of
    // their declaration.
    TemporaryFolder const temporary;
    fs::path const& folder = temporary.path;
};

TEST_F(Files, AppearWholeOrNotAtAll)
{
    {
        auto file = PendingFile::create(folder).value();
        ASSERT_TRUE(file.append(bytes_of("одна, ")));
        ASSERT_TRUE(file.append(bytes_of("вторая")));
        ASSERT_TRUE(file.publish("report"));
    }
    {
        auto rival = PendingFile::create(folder).value();
        ASSERT_TRUE(rival.append(bytes_of("другая")));
        // Publishing never overwrites. The rival is destroyed at the end of its scope, and its
        // content must leave no second name in the folder.
        EXPECT_EQ(rival.publish("report").error(), ErrorCode::storage_unavailable);
    }
    EXPECT_EQ(names(), std::vector<std::string> { "report" });
    EXPECT_EQ(text_of(read_file(folder / "report", 64).value()), "одна, вторая");
    // The text has 22 bytes, as each Cyrillic letter takes two. A file above the limit is refused
    // and not cut short.
    EXPECT_FALSE(read_file(folder / "report", 8));

    fs::create_directory_symlink(folder, folder / "link");
    EXPECT_FALSE(PendingFile::create(folder / "link"));
    EXPECT_FALSE(PendingFile::create(folder / "missing"));
}

TEST_F(Files, TakeThePlaceOfOthersWithoutAGap)
{
    auto const replace = [&](std::string_view content) {
        auto file = PendingFile::create(folder).value();
        return file.append(bytes_of(content)) && file.replace("note");
    };
    ASSERT_TRUE(replace("старая"));
    // A leftover under the name that a replacement uses on its way must not stop the next one, and
    // must be gone afterwards.
    std::ofstream(folder / "note.new") << "of a program that was killed";
    std::atomic<bool> done { false };
    int gaps = 0;
    std::thread reader([&] {
        // Adds one for each failed read. The counter needs no atomic because it is looked at only
        // after the join.
        while (!done)
            gaps += !read_file(folder / "note", 64);
    });
    for (int i = 0; i < 50; ++i)
        EXPECT_TRUE(replace("новая"));
    done = true;
    reader.join();
    EXPECT_EQ(gaps, 0);
    EXPECT_EQ(text_of(read_file(folder / "note", 64).value()), "новая");
    EXPECT_EQ(names(), std::vector<std::string> { "note" });

    std::ofstream(folder / "note.new") << "of another one";
    // Removes the leftover together with the file. The second call finds neither, and that is a
    // success as well.
    EXPECT_TRUE(remove_replaced_file(folder / "note"));
    EXPECT_TRUE(remove_replaced_file(folder / "note"));
    EXPECT_TRUE(names().empty());
}

// NTFS and network folders know neither files without names nor renaming that replaces nothing.
TEST_F(Files, AppearOnFileSystemsThatCanDoLess)
{
    // A seccomp filter cannot be taken off again, so it is put on a child and the tests after this
    // one keep all their calls.
    auto const process = fork();
    if (process == 0) {
        constexpr auto call = offsetof(seccomp_data, nr);
        constexpr auto flags = offsetof(seccomp_data, args[2]);
        // Jumps count from the next instruction. The call renameat2 skips three and lands on the
        // EINVAL, and any call but openat skips three from its own check and is allowed. For
        // openat the flags are loaded, and only those of a file without a name fail. O_TMPFILE
        // contains O_DIRECTORY, which is masked out, or opening an ordinary folder would fail as
        // well.
        sock_filter rules[] {
            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, call),
            BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_renameat2, 3, 0),
            BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 3),
            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, flags),
            BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, O_TMPFILE & ~O_DIRECTORY, 0, 1),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EINVAL),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        };
        sock_fprog const program { std::size(rules), rules };
        // Without the first call the kernel refuses a filter from a process that has no
        // privileges.
        bool works = prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) == 0 && prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program) == 0;
        // In the first round the names are free, in the second they are taken: publishing must
        // then fail for the file and the folder, while replacing works both times.
        for (bool is_free : { true, false }) {
            works &= PendingFile::create(folder).value().publish("report").has_value() == is_free;
            works &= PendingFile::create(folder).value().replace("note").has_value();
            works &= PendingFolder::create(folder, ".staging-").value().publish("slot").has_value() == is_free;
        }
        // Leaves without running the rest of the test program or its cleanup, which belong to the
        // parent. Only the exit status tells the parent how it went.
        _exit(works ? 0 : 1);
    }
    int status = -1;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
    // The report, the note and the slot. The refused attempts of the second round have left
    // nothing behind.
    EXPECT_EQ(names().size(), 3);
}

TEST_F(Files, LeaveNothingBehindWhenTheProgramIsKilled)
{
    // Tries whether the file system knows files without names, since elsewhere a pending file does
    // have one and the check below would fail.
    if (int file = open(folder.c_str(), O_TMPFILE | O_WRONLY, 0600); file < 0 || close(file) != 0)
        GTEST_SKIP() << "this file system has no files without names";
    auto file = PendingFile::create(folder).value();
    ASSERT_TRUE(file.append(bytes_of("половина")));
    // The file is still open and half written, but has no name. The kernel frees such a file when
    // its last descriptor closes, which a killed process does as well.
    EXPECT_TRUE(names().empty());
}

TEST_F(Files, AreInspectedWithoutFollowingLinks)
{
    std::ofstream(folder / "plain") << "x";
    std::ofstream(folder / "twice") << "x";
    fs::create_hard_link(folder / "twice", folder / "second name");
    fs::create_symlink(folder / "plain", folder / "link");
    fs::create_directory_symlink(folder, folder / "folder link");

    // There are three answers: true for a plain file, false for nothing there, and an error for
    // whatever is there but is something else. A file with a second hard link is among the errors,
    // as it can be changed under another name.
    EXPECT_EQ(inspect_plain_file(folder / "plain"), true);
    EXPECT_EQ(inspect_plain_file(folder / "missing"), false);
    for (auto const* name : { "twice", "link", "." })
        EXPECT_FALSE(inspect_plain_file(folder / name).has_value()) << name;
    EXPECT_FALSE(read_file(folder / "link", 64));

    EXPECT_EQ(inspect_folder(folder), true);
    EXPECT_EQ(inspect_folder(folder / "missing"), false);
    for (auto const& path : { folder / "plain", folder / "folder link", fs::path("relative") })
        EXPECT_FALSE(inspect_folder(path).has_value()) << path;
}

// As the journals of a database, which come and go beside it.
TEST_F(Files, MayVanishWhileTheyAreInspected)
{
    std::atomic<bool> done { false };
    std::thread other([&] {
        while (!done) {
            std::ofstream(folder / "journal") << "x";
            fs::remove(folder / "journal");
        }
    });
    int failures = 0;
    // Present and missing are both good answers. Only an error counts, as would come from a file
    // that vanishes between two looks at it.
    for (int i = 0; i < 20000; ++i)
        failures += !inspect_plain_file(folder / "journal");
    done = true;
    other.join();
    EXPECT_EQ(failures, 0);
}

TEST_F(Files, LocksExcludeThisProcessToo)
{
    {
        auto lock = FileLock::acquire(folder / "lock");
        ASSERT_TRUE(lock);
        // A lock that belongs to the whole process, as those of fcntl with F_SETLK do, would be
        // granted a second time here.
        EXPECT_EQ(FileLock::acquire(folder / "lock").error(), ErrorCode::workspace_busy);
    }
    EXPECT_TRUE(FileLock::acquire(folder / "lock"));
    fs::create_symlink(folder / "lock", folder / "link");
    // The lock is free at this point, so the error comes from the link and is not workspace_busy.
    EXPECT_EQ(FileLock::acquire(folder / "link").error(), ErrorCode::storage_unavailable);
}

TEST_F(Files, OfTheProgramLieInTheUsersDataFolder)
{
    setenv("HOME", folder.c_str(), 1);
    // A relative path in this variable is ignored, and the default below the home folder is used.
    setenv("XDG_DATA_HOME", "relative", 1);
    EXPECT_EQ(data_folder().value(), folder / ".local/share/local.trevalon.desktop");
    setenv("XDG_DATA_HOME", (folder / "data").c_str(), 1);
    EXPECT_EQ(data_folder().value(), folder / "data/local.trevalon.desktop");
    struct stat entry;
    // Asking for the folder has also created it, with its missing parent, and for the user alone.
    ASSERT_EQ(stat((folder / "data/local.trevalon.desktop").c_str(), &entry), 0);
    EXPECT_EQ(entry.st_mode & 0777, 0700);
}

// The path reaches the desktop as one argument, whatever it is made of.
TEST_F(Files, AreShownInTheFileManager)
{
    // The test's folder comes first in the search path, so the script written below is found in
    // place of the real xdg-open.
    setenv("PATH", (folder.native() + ":" + std::getenv("PATH")).c_str(), 1);
    auto strange = folder / "$(touch x); 'папка'";
    auto set_program = [&](std::string const& script) {
        std::ofstream(folder / "xdg-open") << "#!/bin/sh\n" + script;
        fs::permissions(folder / "xdg-open", fs::perms::owner_all);
    };
    // Writes down its first argument without a line break, so the comparison shows that no shell
    // has split or run any of it. The file is read at once, which works only because the call
    // waits for the program to end.
    set_program("printf %s \"$1\" > '" + folder.native() + "/shown'");
    ASSERT_TRUE(show_in_file_manager(strange));
    EXPECT_EQ(text_of(read_file(folder / "shown", 4096).value()), strange.native());

    set_program("exit 3");
    // The exit status of the program counts, not only that it could be started.
    EXPECT_EQ(show_in_file_manager(strange).error(), ErrorCode::storage_unavailable);
    EXPECT_EQ(show_in_file_manager("relative").error(), ErrorCode::storage_unavailable);
}

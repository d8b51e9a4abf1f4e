/*
 * Checks the file behind the authorization store: what an update keeps, what happens when the file
 * or its key is damaged or missing, and whether several programs can update it at once. The tests
 * go through the store's own update or through calls that read it, such as listing the slots, and
 * change the file directly only to harm it. A store that cannot be read must report itself
 * unavailable and must not begin anew, since the slots beside it would then be lost.
 */
#include <fstream>
#include <thread>

#include "ManagedTest.h"

namespace fs = std::filesystem;

class AuthorizationStoreTest : public ManagedTest {
protected:
    // Changes the state and then reports an error from the same step, as a wrong code does.
    Result<> fail_after_counting()
    {
        return storage.store.update([](Authorization& authorization) -> Result<> {
            authorization.state.attempts.count_failure(authorization.now);
            return fail(ErrorCode::managed_operator_code_invalid);
        });
    }

    Result<std::uint32_t> failures()
    {
        return storage.store.update([](Authorization& authorization) -> Result<std::uint32_t> { return authorization.state.attempts.failures; });
    }

    // Initialised from the storage of the base class, which is complete before the members of this
    // class are.
    fs::path const file = storage.root() / "authorization.sqlite3";
};

TEST_F(AuthorizationStoreTest, KeepsWhatAFailingStepHasCounted)
{
    EXPECT_EQ(fail_after_counting().error(), ErrorCode::managed_operator_code_invalid);
    // The failure is returned to the caller, and yet the count is stored. If an error undid the
    // step, guessing would never lead to a wait.
    EXPECT_EQ(failures(), 1);
    auto const id = read_installation_id(storage).value();
    ManagedStorage anew { AuthorizationStore(storage.root()), databases };
    EXPECT_EQ(read_installation_id(anew), id);
    EXPECT_EQ(id.size(), 64);
}

// Whatever happens to its file, the store is either what it was, or refuses to work and stays as it is.
TEST_F(AuthorizationStoreTest, SurvivesDamage)
{
    auto const slot = install("Кубок").slot_id;
    auto const id = read_installation_id(storage).value();
    auto const whole = read_file(file, 1 << 20).value();
    auto const write = [&](ByteView content) {
        fs::remove(file);
        std::ofstream(file, std::ios::binary) << text_of(content);
    };
    int refused = 0;
    // Flips one bit at each of the first 200 bytes and then at every 149th. The bit is the
    // position modulo 8: position 200 loses bit 0, position 349 bit 5, so all eight take their
    // turn.
    for (std::size_t position = 0; position < whole.size(); position += position < 200 ? 1 : 149) {
        auto damaged = whole;
        damaged[position] ^= 1 << position % 8;
        write(damaged);
        auto const entries = list_managed_slots(storage);
        // Damage in a place that carries nothing may go unnoticed, but then the content must be
        // exactly what it was.
        if (entries) {
            ASSERT_EQ(entries->size(), 1) << position;
            ASSERT_EQ(read_installation_id(storage), id) << position;
            continue;
        }
        ++refused;
        ASSERT_EQ(entries.error(), ErrorCode::managed_access_unavailable) << position;
        // A refused file is left byte for byte as it was, neither repaired nor replaced.
        ASSERT_EQ(read_file(file, 1 << 20), damaged) << position;
    }
    // Without this the loop would also pass if no damage were ever noticed.
    EXPECT_GT(refused, 20);

    for (auto const& content : { ByteView(whole).first(whole.size() / 2), ByteView(whole).first(0), ByteView() }) {
        write(content);
        EXPECT_EQ(list_managed_slots(storage).error(), ErrorCode::managed_access_unavailable);
    }
    // A missing file beside existing slots is a loss, not a first start, so the list is not simply
    // empty.
    fs::remove(file);
    EXPECT_EQ(list_managed_slots(storage).error(), ErrorCode::managed_access_unavailable);
    fs::remove(file);
    fs::create_directory(file);
    EXPECT_EQ(list_managed_slots(storage).error(), ErrorCode::managed_access_unavailable);
    fs::remove(file);
    write(whole);
    EXPECT_EQ(list_managed_slots(storage)->at(0).id, slot);
}

// The folder was copied to another user or computer, or the user has lost his key.
TEST_F(AuthorizationStoreTest, OpensForItsUserAlone)
{
    install("Кубок");
    auto const key_file = home.path / "config/local.trevalon.keys/data-protection.key";
    fs::rename(key_file, home.path / "key");
    EXPECT_EQ(list_managed_slots(storage).error(), ErrorCode::managed_access_unavailable);
    // The missing key must not be replaced by a new one, which could never open the old store.
    EXPECT_FALSE(exists(key_file));
    // With another configuration folder a new store works with a key of its own, while the first
    // one stays closed under it.
    setenv("XDG_CONFIG_HOME", (home.path / "other").c_str(), 1);
    ManagedStorage other { AuthorizationStore(home.path / "other/managed-workspaces"), databases };
    EXPECT_TRUE(read_installation_id(other));
    EXPECT_EQ(list_managed_slots(storage).error(), ErrorCode::managed_access_unavailable);

    setenv("XDG_CONFIG_HOME", (home.path / "config").c_str(), 1);
    fs::rename(home.path / "key", key_file);
    // The right key is back, but others may read it, and that is enough to refuse it.
    fs::permissions(key_file, fs::perms::group_read, fs::perm_options::add);
    EXPECT_EQ(list_managed_slots(storage).error(), ErrorCode::managed_access_unavailable);
    fs::permissions(key_file, fs::perms::group_read, fs::perm_options::remove);
    EXPECT_EQ(list_managed_slots(storage)->size(), 1);
}

TEST_F(AuthorizationStoreTest, TakesOneStepAfterTheOther)
{
    std::vector<std::thread> programs;
    for (int program = 0; program < 4; ++program) {
        programs.emplace_back([&] {
            ManagedStorage own { AuthorizationStore(storage.root()), databases };
            for (int step = 0; step < 10; ++step) {
                EXPECT_TRUE(own.store.update([](Authorization& authorization) -> Result<> {
                    ++authorization.state.attempts.failures;
                    return {};
                }));
            }
        });
    }
    for (auto& program : programs)
        program.join();
    // Four threads with ten steps each. An update that read the count before another had written
    // it would lose a step, and the sum would be lower.
    EXPECT_EQ(failures(), 40);
}

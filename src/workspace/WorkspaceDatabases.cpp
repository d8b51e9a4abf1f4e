#include "workspace/WorkspaceDatabases.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

using namespace std::chrono_literals;

using Clock = std::chrono::steady_clock;

// With what closing takes, a database is whole a second after its last use.
static constexpr auto patience = 500ms;

static ino_t file_number(std::filesystem::path const& path)
{
    struct stat entry;
    return lstat(path.c_str(), &entry) == 0 ? entry.st_ino : 0;
}

WorkspaceDatabases::OpenDatabase::OpenDatabase(Connection connection, std::filesystem::path path)
    : Connection(std::move(connection))
    , m_path(std::move(path))
    , m_journal_path(journal_of(m_path))
    , m_index_path(journal_index_of(m_path))
    , m_files(find_files())
{
}

WorkspaceDatabases::Files WorkspaceDatabases::OpenDatabase::find_files() const
{
    return { file_number(m_path), file_number(m_journal_path), file_number(m_index_path) };
}

// The engine writes the journal into the database when the last connection closes, and removes it by its name.
WorkspaceDatabases::OpenDatabase::~OpenDatabase()
{
    if (!handle())
        return;
    auto const files = find_files();
    if (files == m_files)
        return;
    if ((files.journal && files.journal != m_files.journal) || (files.index && files.index != m_files.index)) {
        // Another program has begun a journal there.
        sqlite3_db_config(handle(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);
        return;
    }
    // This may not be the last connection, and whoever opens the database next does not find this journal.
    sqlite3_wal_checkpoint_v2(handle(), nullptr, SQLITE_CHECKPOINT_FULL, nullptr, nullptr);
    if (files.database != m_files.database) {
        // It must not get into the database that was put in the place of the other.
        unlink(m_journal_path.c_str());
        unlink(m_index_path.c_str());
    }
}

bool WorkspaceDatabases::OpenDatabase::is_of_use()
{
    // A transaction that could not be ended would keep everyone from saving. Closing the connection ends it.
    return sqlite3_txn_state(handle(), nullptr) == SQLITE_TXN_NONE && find_files() == m_files
        && read_workspace_schema_version(*this) == workspace_schema_version && can_write(*this);
}

BorrowedDatabase::~BorrowedDatabase()
{
    if (!handle())
        return;
    try {
        m_owner->take_back(std::move(*this));
    } catch (std::bad_alloc const&) {
        // It is closed, and the next borrower opens another one.
    }
}

WorkspaceDatabases::WorkspaceDatabases()
    : m_closing([this](std::stop_token const& stop) { close_forgotten_databases(stop); })
{
}

Result<BorrowedDatabase> WorkspaceDatabases::borrow(std::filesystem::path const& path)
{
    while (auto database = take_idle_database(path)) {
        if (database->is_of_use())
            return BorrowedDatabase(std::move(*database), *this);
    }
    return BorrowedDatabase(OpenDatabase(TRY(open_workspace_database(path)), path), *this);
}

std::optional<WorkspaceDatabases::OpenDatabase> WorkspaceDatabases::take_idle_database(std::filesystem::path const& path)
{
    std::lock_guard lock(m_mutex);
    auto const found = std::find_if(m_idle_databases.rbegin(), m_idle_databases.rend(), [&](auto& idle) { return idle.database.path() == path; });
    if (found == m_idle_databases.rend())
        return {};
    auto database = std::move(found->database);
    m_idle_databases.erase(std::prev(found.base()));
    return database;
}

void WorkspaceDatabases::take_back(OpenDatabase database)
{
    if (!database.is_of_use())
        return;
    std::lock_guard lock(m_mutex);
    if (m_file_listings > 0)
        return;
    m_idle_databases.push_back({ std::move(database), Clock::now() });
    m_became_idle.notify_one();
}

void WorkspaceDatabases::close(std::filesystem::path const& path)
{
    close_idle_databases([&](auto& idle) { return idle.database.path() == path; });
}

void WorkspaceDatabases::close_idle()
{
    close_idle_databases([](auto&) { return true; });
}

// Returns when they are closed, those included that another thread was closing already.
void WorkspaceDatabases::close_idle_databases(std::function<bool(IdleDatabase const&)> const& which)
{
    std::lock_guard closing(m_closing_mutex);
    std::list<IdleDatabase> closed;
    std::lock_guard lock(m_mutex);
    for (auto idle = m_idle_databases.begin(); idle != m_idle_databases.end();) {
        auto const next = std::next(idle);
        if (which(*idle))
            closed.splice(closed.end(), m_idle_databases, idle);
        idle = next;
    }
}

void WorkspaceDatabases::close_forgotten_databases(std::stop_token const& stop)
{
    std::unique_lock lock(m_mutex);
    while (!stop.stop_requested()) {
        if (!m_became_idle.wait(lock, stop, [&] { return !m_idle_databases.empty(); }))
            return;
        m_became_idle.wait_until(lock, stop, m_idle_databases.front().since + patience, [] { return false; });
        lock.unlock();
        close_idle_databases([](auto& idle) { return Clock::now() >= idle.since + patience; });
        lock.lock();
    }
}

WorkspaceDatabases::FileListing::FileListing(WorkspaceDatabases& databases)
    : m_databases(databases)
{
    {
        std::lock_guard lock(databases.m_mutex);
        ++databases.m_file_listings;
    }
    databases.close_idle();
}

WorkspaceDatabases::FileListing::~FileListing()
{
    std::lock_guard lock(m_databases.m_mutex);
    --m_databases.m_file_listings;
}

/*
 * Runs small statements against a fresh database in memory and checks what the query functions
 * return, bind, refuse and roll back. Rows pass from the engine through a reader, which is either
 * a method of Row or a lambda, into a single value or a container. Failures come back as results,
 * and one helper turns them into short texts so that the kind and its numbers are compared at
 * once. The last test also captures the error stream to see what is logged.
 */
#include <fmt/format.h>
#include <gtest/gtest.h>

#include <map>

#include "database/Query.h"

namespace {

// The test framework builds a new fixture for each test, so no table outlives the test that made
// it.
struct Queries : testing::Test {
    Connection connection = Connection::open_in_memory().value();
};

std::string describe(DatabaseError const& error)
{
    switch (error.kind) {
    case DatabaseError::NoRows:
        return "no rows";
    case DatabaseError::InvalidParameterCount:
        return fmt::format("parameters {} of {}", error.position, error.value);
    case DatabaseError::InvalidColumnIndex:
        return fmt::format("index {}", error.position);
    case DatabaseError::InvalidColumnType:
        return fmt::format("type of {} is {}", error.text, error.value);
    case DatabaseError::IntegerOutOfRange:
        return fmt::format("range {}", error.value);
    case DatabaseError::InvalidUtf8:
        return "utf-8";
    case DatabaseError::RowRejected:
        return "rejected";
    case DatabaseError::EngineFailure:
        // SQLite keeps the primary result code in the low byte of an extended one: 275 & 0xff is
        // 19, a constraint failure.
        return fmt::format("engine {}", error.value & 0xff);
    }
    return "";
}

}

TEST_F(Queries, ReadColumnsOnlyAsWhatTheyAre)
{
    auto read = [&](std::string const& column, auto reader) -> std::string {
        auto value = query_one_row(connection, "SELECT " + column + " AS c", {}, reader);
        if (!value)
            return describe(value.error());
        // A reader of optional values is recognised at compile time by has_value(), so that a
        // stored NULL shows as "absent" and not as "read".
        if constexpr (requires { value->has_value(); })
            return value->has_value() ? "present" : "absent";
        else
            return "read";
    };
    EXPECT_EQ(read("0", &Row::column_u32), "read");
    EXPECT_EQ(read("4294967295", &Row::column_u32), "read");
    EXPECT_EQ(read("4294967296", &Row::column_u32), "range 4294967296");
    EXPECT_EQ(read("-1", &Row::column_optional_u32), "range -1");
    EXPECT_EQ(read("NULL", &Row::column_optional_u32), "absent");
    // An aggregate over no rows still gives one row, holding NULL. The appended "AS c" names the
    // subquery here.
    EXPECT_EQ(read("max(1) FROM (SELECT 1 WHERE 0)", &Row::column_optional_u32), "absent");
    EXPECT_EQ(read("x'00'", &Row::column_bytes), "read");
    // The numbers are the type codes of SQLite: 1 integer, 2 float, 3 text, 4 blob, 5 null.
    EXPECT_EQ(read("'a'", &Row::column_bytes), "type of c is 3");
    EXPECT_EQ(read("x'00'", &Row::column_text), "type of c is 4");
    EXPECT_EQ(read("NULL", &Row::column_text), "type of c is 5");
    EXPECT_EQ(read("NULL", &Row::column_optional_text), "absent");
    EXPECT_EQ(read("CAST(x'ff' AS TEXT)", &Row::column_optional_text), "utf-8");
    EXPECT_EQ(read("1.0", &Row::column_i64), "type of c is 2");
    EXPECT_EQ(read("NULL", &Row::column_flag), "type of c is 5");
    EXPECT_EQ(read("1", [](Row const& row) { return row.column_u32(1); }), "index 1");
    // Both columns have the wrong type, and the first failure is the one reported. That column has
    // no alias, so its name is its own text, "1".
    EXPECT_EQ(read("1, 'b'", [](Row const& row) { return std::pair { row.column_text(0), row.column_bytes(1) }; }), "type of 1 is 1");
    EXPECT_EQ(read("1", [](Row const&) -> DatabaseResult<int> { return fail(DatabaseError { DatabaseError::RowRejected }); }), "rejected");
}

TEST_F(Queries, BindEveryKindOfValue)
{
    // A column of type ANY in a STRICT table keeps a value as it was bound, so typeof() shows the
    // binding itself without any conversion.
    ASSERT_TRUE(execute_batch(connection, "CREATE TABLE t (a ANY, b ANY) STRICT"));
    auto insert = [&](SqlValue a, SqlValue b) { return execute_statement_with_params(connection, "INSERT INTO t VALUES (?1, ?2)", { a, b }); };
    // Empty values must stay values: the empty text is text and the empty bytes are a blob,
    // neither is NULL.
    EXPECT_EQ(insert("", Bytes {}), 1);
    EXPECT_EQ(insert(std::optional<std::string>(), -5), 1);
    EXPECT_EQ(insert(std::optional<std::uint32_t>(7), 0.5), 1);
    auto rows = query_all_rows(connection, "SELECT typeof(a) || ' ' || typeof(b) FROM t ORDER BY rowid", {}, &Row::column_text);
    EXPECT_EQ(rows.value(), (std::vector<std::string> { "text blob", "null integer", "integer real" }));

    // Rows are copied by their values, whatever they are.
    auto copied = query_all_rows(connection, "SELECT a, b FROM t", {}, [&](Row const& row) {
        // The select may meet rows that this statement has just added. The count stops the copying
        // at six, so the three rows are copied once each and the loop ends.
        return execute_statement_with_params(connection, "INSERT INTO t SELECT ?1, ?2 WHERE (SELECT COUNT(*) FROM t) < 6", { row.column_value(0), row.column_value(1) });
    });
    ASSERT_TRUE(copied);
    // GROUP BY treats NULLs as equal, so the row with a NULL finds its copy as well and three
    // pairs are counted.
    EXPECT_EQ(query_one_row(connection, "SELECT COUNT(*) FROM (SELECT a, b FROM t GROUP BY a, b HAVING COUNT(*) = 2)", {}, &Row::column_u32), 3u);
}

TEST_F(Queries, RefuseWhatDoesNotFitBeforeItRuns)
{
    ASSERT_TRUE(execute_batch(connection, "CREATE TABLE t (a)"));
    auto execute = [&](std::string_view sql, Parameters parameters) {
        return describe(execute_statement_with_params(connection, sql, parameters).error());
    };
    // The first number is how many parameters were given, the second how many the statement takes.
    EXPECT_EQ(execute("INSERT INTO t VALUES (?1), (?2)", { 1 }), "parameters 1 of 2");
    EXPECT_EQ(execute("INSERT INTO t VALUES (1)", { 1 }), "parameters 1 of 0");
    // Code 21 is SQLITE_MISUSE. It answers a second statement, a statement that returns rows and a
    // text without any statement.
    EXPECT_EQ(execute("INSERT INTO t VALUES (1); DELETE FROM t", {}), "engine 21");
    EXPECT_EQ(execute("INSERT INTO t VALUES (1) RETURNING a", {}), "engine 21");
    EXPECT_EQ(execute(" -- nothing", {}), "engine 21");
    // The count of 0 proves that none of the refused inserts ran, not even the first of two
    // statements. A comment after the semicolon is no second statement.
    EXPECT_EQ(query_one_row(connection, "SELECT COUNT(*) FROM t; -- the end", {}, &Row::column_u32), 0u);
}

TEST_F(Queries, CollectAllRowsOrNone)
{
    auto const* numbers = "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10) SELECT i, i % 3 FROM n";
    EXPECT_EQ(query_optional_row(connection, numbers, {}, &Row::column_u32).value(), 1u);
    EXPECT_EQ(query_optional_row(connection, "SELECT 1 WHERE 0", {}, &Row::column_u32).value(), std::nullopt);
    EXPECT_EQ(describe(query_one_row(connection, "SELECT 1 WHERE 0", {}, &Row::column_u32).error()), "no rows");

    // The remainder is the key and a later row replaces an earlier one: 3, 6 and 9 share the key
    // 0, and 9 stays.
    auto last_by_remainder = query_all_rows<std::map<std::uint32_t, std::uint32_t>>(connection, numbers, {}, [](Row const& row) { return std::pair(row.column_u32(1), row.column_u32(0)); });
    EXPECT_EQ(last_by_remainder.value(), (std::map<std::uint32_t, std::uint32_t> { { 0, 9 }, { 1, 10 }, { 2, 8 } }));

    std::uint32_t seen = 0;
    // The reader may fail with an error of its own type. The query passes it on and stops there:
    // seen stays 5 though ten rows were on offer.
    auto failing = query_all_rows(connection, numbers, {}, [&](Row const& row) -> Result<std::uint32_t> {
        seen = row.column_u32(0);
        if (seen == 5)
            return fail(ErrorCode::draw_stale);
        return seen;
    });
    EXPECT_EQ(failing.error(), ErrorCode::draw_stale);
    EXPECT_EQ(seen, 5u);
}

TEST_F(Queries, LeaveNothingOfAFailedTransaction)
{
    // The deferred key is checked at the commit, so the insert of a child without a parent
    // succeeds and the commit is what fails.
    ASSERT_TRUE(execute_batch(connection, "PRAGMA foreign_keys = ON; CREATE TABLE p (id INTEGER PRIMARY KEY); CREATE TABLE c (p REFERENCES p DEFERRABLE INITIALLY DEFERRED)"));
    // Leaving before the commit, by the plain return or by TRY, destroys the transaction, and the
    // tests below expect that to roll it back.
    auto insert_child = [&](bool commit) -> Result<> {
        auto transaction = TRY(Transaction::begin(connection));
        TRY(execute_statement_with_params(connection, "INSERT INTO c VALUES (1)", {}));
        if (!commit)
            return fail(ErrorCode::draw_stale);
        TRY(transaction.commit());
        return {};
    };
    EXPECT_EQ(insert_child(false).error(), ErrorCode::draw_stale);
    EXPECT_EQ(insert_child(true).error(), ErrorCode::storage_unavailable);
    // SQLite keeps a transaction open when its commit fails on a deferred key. Autocommit is on
    // again only if the rollback was made, and without it the next begin would fail.
    EXPECT_TRUE(sqlite3_get_autocommit(connection.handle()));
    EXPECT_EQ(query_one_row(connection, "SELECT COUNT(*) FROM c", {}, &Row::column_u32), 0u);
    ASSERT_TRUE(execute_batch(connection, "INSERT INTO p VALUES (1)"));
    EXPECT_TRUE(insert_child(true));
}

TEST_F(Queries, TellTheMaintainerWhyTheyFailOnceAndNothingOfWhatIsKept)
{
    ASSERT_TRUE(execute_batch(connection, "CREATE TABLE riders (name TEXT CONSTRAINT \"a\nname\" CHECK (length(name) < 5))"));
    auto insert = [&](char const* name) -> Result<> {
        TRY(execute_statement_with_params(connection, "INSERT INTO riders VALUES (?1)", { name }));
        return {};
    };
    testing::internal::CaptureStderr();
    EXPECT_FALSE(insert("Лаптева"));
    EXPECT_FALSE(insert("Белова"));
    // Both names are longer than four letters and fail the same check, but one line is written. It
    // holds neither name, and the line break in the constraint's name has become a space, so the
    // entry stays on one line.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "trevalon: database: CHECK constraint failed: a name (275)\n");
}

/*
 * Prepares a single SQL statement, binds its values, steps through its rows and reads their
 * columns by strict type. The order is prepare, bind, then step until it answers false; in
 * between, a Row looks at the same sqlite3_stmt without owning it. Engine failures are returned at
 * once, whereas a Row notes a failed read and hands out an empty value, so its failure() must be
 * asked before the values are used.
 */
#include "database/Statement.h"

#include <limits>

#include "base/Text.h"

// Const, with a mutable field behind it, because readers get the row as a const reference.
void Row::note(DatabaseError failure) const
{
    if (!m_failure)
        m_failure = std::move(failure);
}

bool Row::has_class(int position, int storage_class) const
{
    if (position < 0 || position >= column_count()) {
        note({ DatabaseError::InvalidColumnIndex, position });
        return false;
    }
    // Asked before the value is fetched, since a fetch as another type may convert the column and
    // blur its class.
    auto found = sqlite3_column_type(m_statement, position);
    if (found != storage_class)
        note({ DatabaseError::InvalidColumnType, position, found, sqlite3_column_name(m_statement, position) });
    return found == storage_class;
}

// False for a position out of range, so that the optional reads go on to the plain ones, which
// note the bad index instead of passing it off as NULL.
bool Row::is_null(int position) const
{
    return position >= 0 && position < column_count() && sqlite3_column_type(m_statement, position) == SQLITE_NULL;
}

std::int64_t Row::column_i64(int position) const
{
    return has_class(position, SQLITE_INTEGER) ? sqlite3_column_int64(m_statement, position) : 0;
}

std::uint32_t Row::column_u32(int position) const
{
    // A column of the wrong class gives 0 here, which passes the range test; the type failure
    // stays the one noted. Of real integers, 4294967295 passes, while -1 and 4294967296 are noted.
    auto value = column_i64(position);
    if (value >= 0 && value <= std::numeric_limits<std::uint32_t>::max())
        return static_cast<std::uint32_t>(value);
    note({ DatabaseError::IntegerOutOfRange, position, value });
    return 0;
}

std::optional<std::uint32_t> Row::column_optional_u32(int position) const
{
    if (is_null(position))
        return std::nullopt;
    return column_u32(position);
}

bool Row::column_flag(int position) const
{
    return column_i64(position) != 0;
}

std::string Row::column_text(int position) const
{
    if (!has_class(position, SQLITE_TEXT))
        return {};
    auto const* text = reinterpret_cast<char const*>(sqlite3_column_text(m_statement, position));
    // The length comes from the engine, not from a terminator, so a text with a zero byte inside
    // is kept whole.
    std::string value(text, static_cast<std::size_t>(sqlite3_column_bytes(m_statement, position)));
    if (is_valid_utf8(value))
        return value;
    note({ DatabaseError::InvalidUtf8, position });
    return {};
}

std::optional<std::string> Row::column_optional_text(int position) const
{
    if (is_null(position))
        return std::nullopt;
    return column_text(position);
}

Bytes Row::column_bytes(int position) const
{
    if (!has_class(position, SQLITE_BLOB))
        return {};
    auto const* bytes = static_cast<std::uint8_t const*>(sqlite3_column_blob(m_statement, position));
    return Bytes(bytes, bytes + sqlite3_column_bytes(m_statement, position));
}

// NULL is an ordinary answer here and notes nothing. Unlike column_text, this does not check a
// text for UTF-8.
SqlValue Row::column_value(int position) const
{
    if (position < 0 || position >= column_count()) {
        note({ DatabaseError::InvalidColumnIndex, position });
        return std::nullopt;
    }
    // Called once the pointer has been fetched: that fetch settles the form of the value whose
    // bytes are counted.
    auto size = [&] { return static_cast<std::size_t>(sqlite3_column_bytes(m_statement, position)); };
    switch (sqlite3_column_type(m_statement, position)) {
    case SQLITE_INTEGER:
        return sqlite3_column_int64(m_statement, position);
    case SQLITE_FLOAT:
        return sqlite3_column_double(m_statement, position);
    case SQLITE_TEXT: {
        auto const* text = reinterpret_cast<char const*>(sqlite3_column_text(m_statement, position));
        return std::string_view(text, size());
    }
    case SQLITE_BLOB: {
        auto const* bytes = static_cast<std::uint8_t const*>(sqlite3_column_blob(m_statement, position));
        return ByteView(bytes, size());
    }
    default:
        return std::nullopt;
    }
}

// Reads the connection's latest error, so it must run before another call on that connection
// replaces it.
static DatabaseError last_failure(sqlite3* connection)
{
    return DatabaseError::engine_failure(sqlite3_extended_errcode(connection), sqlite3_errmsg(connection));
}

DatabaseResult<Statement> Statement::prepare(Connection& connection, std::string_view sql)
{
    // Compiles the first statement in sql and cuts it off the front, leaving the rest for the next
    // call. Blanks or a comment alone compile to a null statement without an error.
    auto prepare_next = [&]() -> DatabaseResult<Statement> {
        sqlite3_stmt* statement = nullptr;
        char const* rest = nullptr;
        auto code = sqlite3_prepare_v2(connection.handle(), sql.data(), static_cast<int>(sql.size()), &statement, &rest);
        if (code != SQLITE_OK)
            return fail(last_failure(connection.handle()));
        sql.remove_prefix(static_cast<std::size_t>(rest - sql.data()));
        return Statement(statement);
    };
    auto refuse = [](char const* why) { return fail(DatabaseError::engine_failure(SQLITE_MISUSE, why)); };

    auto statement = TRY(prepare_next());
    if (!statement.m_statement)
        return refuse("the text holds no statement");
    // "SELECT 1; -- note" passes, because its rest compiles to null. "SELECT 1; SELECT 2" is
    // refused before either has run.
    if (!sql.empty() && TRY(prepare_next()).m_statement)
        return refuse("the text holds more than one statement");
    return statement;
}

DatabaseResult<> Statement::bind(Parameters parameters)
{
    auto* statement = m_statement.get();
    auto values = parameters.values();
    auto expected = sqlite3_bind_parameter_count(statement);
    // The engine counts up to the highest number used: ?1 written twice needs one value, ?3 alone
    // needs three. Without this check a missing value would silently be NULL.
    if (static_cast<int>(values.size()) != expected)
        return fail(DatabaseError { DatabaseError::InvalidParameterCount, static_cast<int>(values.size()), expected });

    // The engine refuses to bind while a statement is under way. The result is ignored, as it
    // would only repeat the failure of an earlier step.
    sqlite3_reset(statement);
    // SQLITE_STATIC means that nothing is copied. The list of values may go after bind, but the
    // texts and bytes to which they point must stay until the last step.
    struct Binder {
        sqlite3_stmt* statement;
        int position;

        int operator()(std::monostate) const { return sqlite3_bind_null(statement, position); }
        int operator()(std::int64_t number) const { return sqlite3_bind_int64(statement, position, number); }
        int operator()(double number) const { return sqlite3_bind_double(statement, position, number); }
        // An empty view may have no address, which the engine would take for NULL.
        int operator()(std::string_view text) const { return sqlite3_bind_text64(statement, position, text.empty() ? "" : text.data(), text.size(), SQLITE_STATIC, SQLITE_UTF8); }
        int operator()(ByteView bytes) const { return sqlite3_bind_blob64(statement, position, bytes.empty() ? "" : static_cast<void const*>(bytes.data()), bytes.size(), SQLITE_STATIC); }
    };
    // Parameters count from 1, unlike the columns of a Row.
    for (int position = 1; auto const& value : values) {
        if (std::visit(Binder { statement, position++ }, value.storage()) != SQLITE_OK)
            return fail(last_failure(sqlite3_db_handle(m_statement.get())));
    }
    return {};
}

// Once this has answered false, a further call without bind would start the statement over and run
// it again.
DatabaseResult<bool> Statement::step()
{
    switch (sqlite3_step(m_statement.get())) {
    case SQLITE_ROW:
        return true;
    case SQLITE_DONE:
        return false;
    default:
        return fail(last_failure(sqlite3_db_handle(m_statement.get())));
    }
}

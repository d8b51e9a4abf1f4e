/*
 * Runs statements for their effect alone, either one with parameters through Statement or a whole
 * text through sqlite3_exec.
 */
#include "database/Query.h"

DatabaseResult<std::int64_t> execute_statement_with_params(Connection& connection, std::string_view sql, Parameters parameters)
{
    auto statement = TRY(Statement::prepare(connection, sql));
    // Checked before the first step, so a refused statement has changed nothing.
    if (statement.returns_rows())
        return fail(DatabaseError::engine_failure(SQLITE_MISUSE, "the statement returns rows"));
    TRY(statement.bind(parameters));
    TRY(statement.step());
    // INSERT, UPDATE and DELETE set this count; other statements leave it alone.
    return sqlite3_changes64(connection.handle());
}

DatabaseResult<> execute_batch(Connection& connection, std::string const& sql)
{
    auto code = sqlite3_exec(connection.handle(), sql.c_str(), nullptr, nullptr, nullptr);
    if (code != SQLITE_OK)
        return fail(DatabaseError::engine_failure(code, sqlite3_errmsg(connection.handle())));
    return {};
}

#pragma once

#include "base/Collect.h"
#include "database/Statement.h"

// How stores read and write. Each call prepares its statement, runs it and releases it.
//
// Parameters stand in braces in the order of ?1, ?2 and so on; their number must be the statement's. What makes a value
// of a row is a function of the Row, or, where only the first column counts, a read of Row itself:
//
//     auto digest = TRY(query_optional_row(connection, "SELECT package_digest FROM ... WHERE ...", { id }, &Row::column_bytes));
//
// A function of the row that may fail by itself returns a Result; the query then fails with that kind of error.

namespace detail {

template<typename Reader>
auto read_row(Row const& row, Reader& reader)
{
    if constexpr (std::is_invocable_v<Reader&, Row const&>)
        return std::invoke(reader, row);
    else
        return std::invoke(reader, row, 0);
}

template<typename Answer>
struct RowAnswer {
    using Value = Answer;
    using Error = DatabaseError;
};
template<typename T, typename E>
struct RowAnswer<Result<T, E>> {
    using Value = T;
    using Error = E;
};

template<typename Reader>
using RowValue = typename RowAnswer<decltype(read_row(std::declval<Row const&>(), std::declval<Reader&>()))>::Value;
template<typename Reader>
using RowError = typename RowAnswer<decltype(read_row(std::declval<Row const&>(), std::declval<Reader&>()))>::Error;

// The value of the statement's next row, or nothing behind the last one.
template<typename Reader>
Result<std::optional<RowValue<Reader>>, RowError<Reader>> next_row(Statement& statement, Reader& reader)
{
    if (!TRY(statement.step()))
        return std::nullopt;
    auto row = statement.row();
    auto answer = read_row(row, reader);
    if (row.failure())
        return fail(*row.failure());
    if constexpr (std::is_same_v<decltype(answer), RowValue<Reader>>)
        return answer;
    else
        return TRY(std::move(answer));
}

}

// The first row, or nothing when there is none. Rows behind it are not looked at.
template<typename Reader>
Result<std::optional<detail::RowValue<Reader>>, detail::RowError<Reader>> query_optional_row(Connection& connection, std::string_view sql, Parameters parameters, Reader reader)
{
    auto statement = TRY(Statement::prepare(connection, sql));
    TRY(statement.bind(parameters));
    return detail::next_row(statement, reader);
}

// The first row. None is a failure, DatabaseError::NoRows.
template<typename Reader>
Result<detail::RowValue<Reader>, detail::RowError<Reader>> query_one_row(Connection& connection, std::string_view sql, Parameters parameters, Reader reader)
{
    auto value = TRY(query_optional_row(connection, sql, parameters, std::move(reader)));
    if (!value)
        return fail(DatabaseError { DatabaseError::NoRows });
    return std::move(*value);
}

// All rows in their order, or the first failure. Give a map as the collection where the reader makes pairs.
template<typename Collection = void, typename Reader>
auto query_all_rows(Connection& connection, std::string_view sql, Parameters parameters, Reader reader)
    -> Result<std::conditional_t<std::is_void_v<Collection>, std::vector<detail::RowValue<Reader>>, Collection>, detail::RowError<Reader>>
{
    auto statement = TRY(Statement::prepare(connection, sql));
    TRY(statement.bind(parameters));
    std::conditional_t<std::is_void_v<Collection>, std::vector<detail::RowValue<Reader>>, Collection> rows;
    while (auto value = TRY(detail::next_row(statement, reader)))
        add_to_collection(rows, std::move(*value));
    return rows;
}

// Runs a statement that returns no rows. The answer is the number of rows that it changed.
DatabaseResult<std::int64_t> execute_statement_with_params(Connection&, std::string_view sql, Parameters);

// Runs a text of any number of statements without parameters.
DatabaseResult<> execute_batch(Connection&, std::string const& sql);

template<typename Reader>
auto read_pragma_value(Connection& connection, std::string const& name, Reader reader)
{
    return query_one_row(connection, "PRAGMA " + name, {}, std::move(reader));
}

// For pragmas that answer with the value now in force.
template<typename Reader>
auto update_pragma_and_read(Connection& connection, std::string const& name, std::string const& value, Reader reader)
{
    return query_one_row(connection, "PRAGMA " + name + " = " + value, {}, std::move(reader));
}

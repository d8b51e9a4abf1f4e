#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "database/Connection.h"
#include "database/SqlValue.h"

// The row on which a statement stands, read by position (from 0) and type. Nothing is converted: an integer is not read
// as a text, nor a text as bytes.
//
// A read that the column does not satisfy gives an empty value and is remembered; the query then fails with the first
// such failure, so a reader of rows needs no checks of its own:
//
//     [](Row const& row) { return StoredDraw { row.column_u32(0), row.column_bytes(1) }; }
class Row {
public:
    explicit Row(sqlite3_stmt* statement)
        : m_statement(statement)
    {
    }

    std::int64_t column_i64(int position) const;
    std::uint32_t column_u32(int position) const;
    std::optional<std::uint32_t> column_optional_u32(int position) const;
    // True for every integer but 0.
    bool column_flag(int position) const;
    std::string column_text(int position) const;
    std::optional<std::string> column_optional_text(int position) const;
    Bytes column_bytes(int position) const;
    // Of any class, borrowed until the row is left.
    SqlValue column_value(int position) const;

    int column_count() const { return sqlite3_column_count(m_statement); }
    std::optional<DatabaseError> const& failure() const { return m_failure; }

private:
    bool has_class(int position, int storage_class) const;
    bool is_null(int position) const;
    void note(DatabaseError) const;

    sqlite3_stmt* m_statement;
    mutable std::optional<DatabaseError> m_failure;
};

// One prepared statement, for what runs many times or walks over rows. Everything else reads better through
// database/Query.h.
class Statement {
public:
    // The text must hold exactly one statement.
    static DatabaseResult<Statement> prepare(Connection&, std::string_view sql);

    // Starts the statement anew. The values must live as long as the statement runs.
    DatabaseResult<> bind(Parameters);
    // Whether there is a further row.
    DatabaseResult<bool> step();
    Row row() const { return Row(m_statement.get()); }

    bool returns_rows() const { return sqlite3_column_count(m_statement.get()) > 0; }

private:
    struct Finalize {
        void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
    };

    explicit Statement(sqlite3_stmt* statement)
        : m_statement(statement)
    {
    }

    std::unique_ptr<sqlite3_stmt, Finalize> m_statement;
};

#pragma once

#include <string>

#include "base/Result.h"

// Why the database did not do or answer what it was asked.
//
// The operator is never told more than storage_unavailable, and TRY in an operation that fails with a WorkspaceError
// hands a DatabaseError on as exactly that. What the engine said of it then goes to the standard error.
struct DatabaseError {
    enum Kind {
        NoRows,
        InvalidParameterCount, // position: how many were given, value: how many the statement has
        InvalidColumnIndex, // position
        InvalidColumnType, // position, value: the storage class found, text: the column's name
        IntegerOutOfRange, // position, value
        InvalidUtf8, // position
        RowRejected, // by a rule of whoever read the row
        EngineFailure, // value: the engine's result code, text: its message
    };

    Kind kind;
    int position { 0 };
    std::int64_t value { 0 };
    std::string text {};

    static DatabaseError engine_failure(int code, std::string message)
    {
        return { .kind = EngineFailure, .value = code, .text = std::move(message) };
    }

    operator WorkspaceError() const;
};

template<typename T = void>
using DatabaseResult = Result<T, DatabaseError>;

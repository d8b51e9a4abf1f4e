#pragma once

#include <string>
#include <variant>

#include "base/Result.h"

// Why the database did not do or answer what it was asked.
//
// The operator is never told more than storage_unavailable, and TRY in an operation that fails with a WorkspaceError
// hands a DatabaseError on as exactly that.
struct DatabaseError {
    struct NoRows { };
    struct InvalidParameterCount {
        int supplied;
        int expected;
    };
    struct InvalidColumnIndex {
        int position;
    };
    struct InvalidColumnType {
        int position;
        std::string column;
        int storage_class; // as the engine numbers them
    };
    struct IntegerOutOfRange {
        int position;
        std::int64_t value;
    };
    struct InvalidUtf8 {
        int position;
    };
    // The reader of a row refused a value by a rule of its own.
    struct RowRejected { };
    struct EngineFailure {
        int code;
        std::string message;
    };

    std::variant<NoRows, InvalidParameterCount, InvalidColumnIndex, InvalidColumnType, IntegerOutOfRange, InvalidUtf8, RowRejected, EngineFailure> reason;

    template<typename Reason>
    Reason const* as() const { return std::get_if<Reason>(&reason); }

    operator WorkspaceError() const { return ErrorCode::storage_unavailable; }
};

template<typename T = void>
using DatabaseResult = Result<T, DatabaseError>;

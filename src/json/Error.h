#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "base/Result.h"

namespace json {

// Why a text or a value is not the record that was asked for. Users never see the message, except where a type's reader
// has one of its own.
struct Error {
    enum class Kind : std::uint8_t {
        MissingKey,
        DuplicateKey,
        UnknownKey,
        WrongType,
        OutOfRange,
        ArrayLength,
        ListLength,
        UnknownVariant,
        InvalidText,
        Syntax,
    };

    Kind kind;
    std::string message;

    // Where the reader stopped: the line from 1, and the bytes of that line that it had taken. Both are 0 for what was
    // read from a parsed value.
    std::size_t line { 0 };
    std::size_t column { 0 };

    bool operator==(Error const&) const = default;
};

template<typename T = void>
using Result = ::Result<T, Error>;

}

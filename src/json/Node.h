#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "json/Error.h"

namespace json {

// One value of a document that is being read. The nodes of a document stand in one row: an array or object is followed
// by its contents (an object by key, value, key, value), so that any value is skipped in one step.
//
// A malformed text has a Broken node wherever its end is missing. Reading it gives the syntax error, and an earlier fault
// is still met first.
struct Node {
    enum class Kind : std::uint8_t {
        Broken,
        Null,
        Boolean,
        Unsigned,
        Negative,
        Float,
        String,
        Array,
        Object,
    };

    Kind kind;
    bool is_escaped { false }; // a string whose text has an escape sequence
    bool is_whole { false }; // a Float of digits only, too large for the integers
    std::uint32_t size { 0 }; // bytes of a string, elements of an array, members of an object
    std::uint32_t span { 1 }; // nodes up to the next value
    std::uint32_t offset { no_text }; // in the text, where the parser met it
    union {
        bool boolean;
        std::uint64_t unsigned_number;
        std::int64_t negative_number;
        double float_number;
        char const* characters;
    };

    static constexpr std::uint32_t no_text = UINT32_MAX;

    std::string_view text() const { return { characters, size }; }
    Node const* begin() const { return this + 1; }
    Node const* end() const { return this + span; }
    Node const& next() const { return *(this + span); }
    bool is_from_text() const { return offset != no_text; }
};

// How a value is read and written by code that does not know its type.
using ReadFunction = Result<> (*)(Node const&, void* value);
using WriteFunction = void (*)(std::string& out, void const* value);

// Errors about a node. Every one of them is the syntax error when the text breaks off at the node.
Error error_at(Node const&, Error::Kind, std::string message);
Error wrong_type(Node const&, std::string_view expected);
Error out_of_range(Node const&, std::string_view expected);
Error surplus_elements(Node const& array, Node const& first_surplus);

}

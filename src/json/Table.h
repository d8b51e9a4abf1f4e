#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "json/Node.h"

namespace json {

class TypeScript;

// One field of a record. Made with json::field, which knows the member and its type.
struct Field {
    std::string_view key;
    void* (*member)(void* record);
    ReadFunction read;
    WriteFunction write;
    std::string (*typescript)(TypeScript&); // the type of its value
    bool (*is_absent)(void const* value) { [](void const*) { return false; } };

    enum class Missing : std::uint8_t {
        Refused,
        Absent, // an optional; the array form has a null in its place
        Default, // the member keeps its initial value; the array form may end before it
    };
    Missing missing { Missing::Refused };
    bool is_left_out { false };
    std::uint32_t maximum_length { UINT32_MAX };

    // An optional whose key must be given, with null for no value.
    constexpr Field present() const
    {
        auto field = *this;
        field.missing = Missing::Refused;
        return field;
    }
    // A missing key leaves the member as the record initialises it.
    constexpr Field or_default() const
    {
        auto field = *this;
        field.missing = Missing::Default;
        return field;
    }
    // Not written while it holds nothing: an absent optional, false, an empty text or list.
    constexpr Field left_out() const
    {
        auto field = *this;
        field.is_left_out = true;
        return field;
    }
    // A longer list is refused.
    constexpr Field at_most(std::uint32_t elements) const
    {
        auto field = *this;
        field.maximum_length = elements;
        return field;
    }
};

enum UnknownKeys : bool {
    closed, // are refused
    open, // are skipped
};

// The fields of a record in their order, which is the order of writing and of the array form. The constructor runs while
// the program is compiled, so that a table can be used before main.
struct Table {
    std::string_view name;
    UnknownKeys unknown_keys;
    std::span<Field const> fields;

    consteval Table(std::string_view name, UnknownKeys unknown_keys, std::span<Field const> fields)
        : name(name)
        , unknown_keys(unknown_keys)
        , fields(fields)
    {
        if (fields.size() > maximum_fields)
            throw "a record has at most 64 fields";
    }

    static constexpr std::size_t maximum_fields = 64;
};

// The table of a record that cannot name it itself, because its folder stands above this one.
template<typename T>
struct TableOf {
};

template<>
struct TableOf<WorkspaceError> {
    static const Table fields;
    static WorkspaceError blank() { return ErrorCode::invalid_name; }
};

// One alternative of a tagged record. Made with json::variant.
struct Variant {
    std::string_view tag;
    std::size_t index;
    Table const& table;
    void* (*emplace)(void* record);
    void const* (*get)(void const* record); // null when the record holds another one
};

// A record whose tag says which fields follow.
struct Variants {
    std::string_view name;
    std::string_view tag_key;
    std::span<Variant const> alternatives;

    consteval Variants(std::string_view name, std::string_view tag_key, std::span<Variant const> alternatives)
        : name(name)
        , tag_key(tag_key)
        , alternatives(alternatives)
    {
        for (std::size_t i = 0; i < alternatives.size(); ++i) {
            if (alternatives[i].index != i)
                throw "the alternatives stand in the order of the std::variant";
        }
    }
};

}

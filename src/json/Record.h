#pragma once

// Records and JSON. A record is a plain struct with a table of its fields; reading it from text or from a parsed value,
// the array form and writing all come from that table.
//
//   struct DesktopDrawBreak {
//       std::uint16_t after_position;
//       std::optional<std::uint32_t> duration_seconds;
//       static const json::Table fields;
//       bool operator==(DesktopDrawBreak const&) const = default;
//   };
//
//   // in the .cpp
//   constexpr json::Field draw_break[] {
//       json::field<&DesktopDrawBreak::after_position>("afterPosition"),
//       json::field<&DesktopDrawBreak::duration_seconds>("durationSeconds"),
//   };
//   const json::Table DesktopDrawBreak::fields { "DesktopDrawBreak", json::closed, draw_break };
//
//   json::Result<DesktopDrawBreak> from_text = json::read<DesktopDrawBreak>(text);
//   json::Result<DesktopDrawBreak> from_tree = json::read<DesktopDrawBreak>(value);
//   std::string text = json::write(record);     // compact, keys in the order of the table
//   json::Value value = json::to_value(record); // a tree, keys in ascending order
//   json::Result<json::Value> parsed = json::parse(text);
//
// A closed record refuses unknown keys, an open one skips them. A field must be given, unless it is an optional: then a
// missing key and null both mean absent, and absent is written as null. A field that deviates says so:
//
//   json::field<&R::points>("points").present()                    an optional whose key must be given, null or not
//   json::field<&R::trusted>("trusted").or_default()               when missing, as the struct initialises it
//   json::field<&R::is_gone>("isGone").left_out()                  not written while absent, false or empty
//   json::field<&R::clock>("clock").at_most(64)                    a longer list is refused
//   json::field<&R::export_id, json::PlainString>("exportId")      read and written by a codec of its own (json/Type.h)
//
// An error names what it concerns, and for a text where (json/Error.h). The first fault in the order of the text counts. A
// text that repeats a key is no record; json::parse keeps the last of the two.
//
// Types of fields: bool, integers, double, std::string, Uuid, Decimal, json::Value, Bytes and arrays of bytes (as arrays
// of numbers), std::vector, std::optional, std::pair and std::tuple (as arrays), records, and enumerations, which need
// nothing but their names in order, beside the enumeration:
//
//   constexpr std::array<std::string_view, 2> spellings(Channel) { return { "production", "test" }; }
//
// Where a tag says which fields follow, the record wraps a std::variant. An alternative without a table is a tag alone.
//
//   struct Reply {
//       std::variant<Accepted, Rejected> answer;
//       static const json::Variants variants;
//   };
//   constexpr json::Variant reply[] {
//       json::variant<&Reply::answer, Accepted>("ok"),
//       json::variant<&Reply::answer, Rejected>("rejected"),
//   };
//   const json::Variants Reply::variants { "Reply", "status", reply };
//
// A record of core/ or base/ gets its table in the folder that needs it, in a header beside its declaration there:
//
//   template<>
//   struct json::TableOf<ComputeResponse> {
//       static const json::Table fields;
//   };

#include <concepts>
#include <string>
#include <string_view>
#include <variant>

#include "json/Error.h"
#include "json/Table.h"
#include "json/Type.h"
#include "json/TypeScript.h"
#include "json/Value.h"

namespace json {

namespace detail {

template<typename Member>
struct MemberOf;
template<typename R, typename T>
struct MemberOf<T R::*> {
    using Record = R;
    using Value = T;
};

template<auto member>
void* access(void* record)
{
    return &(static_cast<typename MemberOf<decltype(member)>::Record*>(record)->*member);
}

Result<> read_text(std::string_view text, ReadFunction, void* value);
Result<> read_value(Value const&, ReadFunction, void* value);

}

template<auto member, typename Codec = Type<typename detail::MemberOf<decltype(member)>::Value>>
constexpr Field field(std::string_view key)
{
    using T = typename detail::MemberOf<decltype(member)>::Value;
    Field field { .key = key, .member = detail::access<member>, .read = read_as<T, Codec>, .write = write_as<T, Codec>, .typescript = name_in<T, Codec> };
    if constexpr (CanBeAbsent<Codec, T>)
        field.is_absent = is_absent_as<T, Codec>;
    if constexpr (IsOptional<T>)
        field.missing = Field::Missing::Absent;
    return field;
}

// An alternative without a table of its own is a tag alone.
inline constexpr Table tag_alone { "", open, {} };

template<auto member, typename Alternative>
constexpr Variant variant(std::string_view tag)
{
    using Record = typename detail::MemberOf<decltype(member)>::Record;
    using Held = typename detail::MemberOf<decltype(member)>::Value;
    constexpr auto index = []<typename... All>(std::variant<All...> const*) {
        std::size_t index = 0;
        (void)((std::same_as<All, Alternative> || (++index, false)) || ...);
        return index;
    }(static_cast<Held const*>(nullptr));
    constexpr Table const& table = []() -> Table const& {
        if constexpr (HasTable<Alternative>)
            return table_of<Alternative>();
        else
            return tag_alone;
    }();
    static_assert(HasTable<Alternative> || std::is_empty_v<Alternative>);
    return {
        .tag = tag,
        .index = index,
        .table = table,
        .emplace = [](void* record) -> void* { return &(static_cast<Record*>(record)->*member).template emplace<index>(); },
        .get = [](void const* record) -> void const* { return std::get_if<index>(&(static_cast<Record const*>(record)->*member)); },
    };
}

Result<Value> parse(std::string_view text);

// Reads a record, or a value of any type that a field may have, from a whole JSON text.
template<typename T>
Result<T> read(std::string_view text)
{
    auto value = blank<T>();
    TRY(detail::read_text(text, read_as<T>, &value));
    return value;
}

template<typename T, std::same_as<Value> V>
Result<T> read(V const& parsed)
{
    auto value = blank<T>();
    TRY(detail::read_value(parsed, read_as<T>, &value));
    return value;
}

// Compact text, the keys in the order of the table.
template<typename T>
std::string write(T const& value)
{
    std::string text;
    text.reserve(128);
    Type<T>::write(text, value);
    return text;
}

namespace detail {

Value value_of_own_text(std::string_view text);

}

// The same as a tree, which orders its keys itself.
template<typename T>
Value to_value(T const& value)
{
    return detail::value_of_own_text(write(value));
}
}

/*
 * Chooses at compile time how a type is read and written, through specialisations of Type, and
 * turns that choice into plain function pointers. read_as and write_as wrap a codec behind void
 * pointers; tables, lists and tuples store or pass these, so the loops over them are compiled once
 * and not for each type. Containers call the codec of their elements, so nested types work as soon
 * as the innermost one has a codec. Readers return a Result, while writers append to a string.
 */
#pragma once

#include <array>
#include <concepts>
#include <limits>
#include <optional>
#include <ranges>
#include <span>
#include <string>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/Bytes.h"
#include "base/Spelling.h"
#include "base/Uuid.h"
#include "core/Decimal.h"
#include "json/Node.h"
#include "json/Table.h"
#include "json/Value.h"

// How the types of fields are read and written. A type that is not here gets a specialisation of Type, or a field names
// a codec of its own: a struct with the same two functions.
namespace json {

// Left undefined, so a field of an unsupported type does not compile.
template<typename T>
struct Type;

// The comparison is exact, so a struct that merely has a data member called `fields` of another
// type is not taken for a record.
template<typename T>
concept HasOwnTable = std::same_as<decltype(T::fields), Table const>;
// The general TableOf is empty, so naming its `fields` fails and the concept is false. A
// specialisation must be declared before the type is first tested, as a compiler may remember the
// earlier answer.
template<typename T>
concept HasTable = HasOwnTable<T> || std::same_as<decltype(TableOf<T>::fields), Table const>;
template<typename T>
concept HasVariants = std::same_as<decltype(T::variants), Variants const>;
// char is left out and has no codec, whereas std::uint8_t and std::int8_t are different types and
// count as numbers.
template<typename T>
concept Integer = std::integral<T> && !std::same_as<T, bool> && !std::same_as<T, char>;
// Only the specialisation for std::optional declares is_optional; for other types the expression
// is invalid, which makes the concept false.
template<typename T>
concept IsOptional = Type<T>::is_optional;
// Asks whether the codec can tell an empty value. Where it cannot, as for integers, the field
// keeps the default answer false, and left_out() has no effect: a zero is still written.
template<typename Codec, typename T>
concept CanBeAbsent = std::same_as<decltype(Codec::is_absent(std::declval<T const&>())), bool>;

// A table in the type itself wins over one in TableOf.
template<HasTable T>
constexpr Table const& table_of()
{
    if constexpr (HasOwnTable<T>)
        return T::fields;
    else
        return TableOf<T>::fields;
}

// A value to read into.
template<typename T>
T blank()
{
    // The braces also zero members that have no initialiser. A type without a default constructor,
    // such as WorkspaceError, must supply blank() in its TableOf.
    if constexpr (std::default_initializable<T>)
        return T {};
    else
        return TableOf<T>::blank();
}

// A string as it stands in the document.
Result<std::string_view> read_text(Node const&);
Result<std::uint64_t> read_unsigned(Node const&, std::uint64_t maximum);
Result<std::int64_t> read_signed(Node const&, std::int64_t minimum, std::int64_t maximum);

template<typename T, typename Codec = Type<T>>
Result<> read_as(Node const& node, void* value)
{
    // The pointer must have been made from a T: the cast checks nothing, so the codec and the
    // address have to come from the same place, as they do in json::field.
    return Codec::read(node, *static_cast<T*>(value));
}

template<typename T, typename Codec = Type<T>>
void write_as(std::string& out, void const* value)
{
    Codec::write(out, *static_cast<T const*>(value));
}

template<typename T, typename Codec = Type<T>>
bool is_absent_as(void const* value)
{
    return Codec::is_absent(*static_cast<T const*>(value));
}

void write_text(std::string& out, std::string_view);
void write_number(std::string& out, std::uint64_t);
void write_number(std::string& out, std::int64_t);
void write_number(std::string& out, double);

template<>
struct Type<bool> {
    static Result<> read(Node const&, bool&);
    static void write(std::string& out, bool value) { out += value ? "true" : "false"; }
    static bool is_absent(bool value) { return !value; }
};

template<Integer T>
struct Type<T> {
    using Limits = std::numeric_limits<T>;

    // The limits of T go along as the accepted range, which is what makes the narrowing casts
    // below lossless. On an error TRY returns before the assignment, so the value keeps what it
    // had.
    static Result<> read(Node const& node, T& value)
    {
        if constexpr (std::unsigned_integral<T>)
            value = static_cast<T>(TRY(read_unsigned(node, Limits::max())));
        else
            value = static_cast<T>(TRY(read_signed(node, Limits::min(), Limits::max())));
        return {};
    }
    static void write(std::string& out, T value)
    {
        // Widened explicitly because write_number has overloads for two integer types and double;
        // a std::uint32_t would convert equally well to each of them, and the call would be
        // ambiguous.
        write_number(out, static_cast<std::conditional_t<std::unsigned_integral<T>, std::uint64_t, std::int64_t>>(value));
    }
};

template<>
struct Type<double> {
    static Result<> read(Node const&, double&);
    static void write(std::string& out, double value) { write_number(out, value); }
};

template<>
struct Type<std::string> {
    static Result<> read(Node const&, std::string&);
    static void write(std::string& out, std::string const& value) { write_text(out, value); }
    static bool is_absent(std::string const& value) { return value.empty(); }
};

// A codec for texts that must stand in the JSON as they are, without escape sequences.
struct PlainString : Type<std::string> {
    // Hides the reader of the base only; writing and is_absent are inherited, so left_out() works
    // with this codec too.
    static Result<> read(Node const&, std::string&);
};

template<>
struct Type<Uuid> {
    static Result<> read(Node const&, Uuid&);
    static void write(std::string& out, Uuid const&);
};

// A codec for identifiers that must stand in the JSON as they are written.
struct CanonicalUuid : Type<Uuid> {
    static Result<> read(Node const&, Uuid&);
};

template<>
struct Type<Decimal> {
    static Result<> read(Node const&, Decimal&);
    static void write(std::string& out, Decimal const&);
};

template<>
struct Type<Value> {
    static Result<> read(Node const&, Value&);
    static void write(std::string& out, Value const&);
};

template<typename T>
struct Type<std::optional<T>> {
    static constexpr bool is_optional = true;

    static Result<> read(Node const& node, std::optional<T>& value)
    {
        // What is absent within an optional optional is null; without its key the whole is absent.
        if (node.kind == Node::Kind::Null && !IsOptional<T>) {
            // Null also clears a value that was there before, for instance one set by the record's
            // own initialiser.
            value.reset();
            return {};
        }
        // The value is created first and read in place, so after an error the optional may hold a
        // partly read value.
        return Type<T>::read(node, value.emplace(blank<T>()));
    }
    // An optional optional is written as null both when the whole is absent and when only the
    // inner one is. A field with left_out() keeps them apart, as it omits only the first case.
    static void write(std::string& out, std::optional<T> const& value)
    {
        if (value)
            Type<T>::write(out, *value);
        else
            out += "null";
    }
    static bool is_absent(std::optional<T> const& value) { return !value; }
};

// Appends a blank element to a list and gives its place.
using AppendFunction = void* (*)(void* list);
Result<> read_list(Node const&, void* list, AppendFunction, ReadFunction);
void write_list(std::string& out, void const* elements, std::size_t count, std::size_t element_size, WriteFunction);

template<typename T>
struct Type<std::vector<T>> {
    static Result<> read(Node const& node, std::vector<T>& value)
    {
        // The list read replaces the old one, so elements from an initialiser or an earlier
        // reading do not stay in front.
        value.clear();
        // The lambda captures nothing and so converts to a function pointer; it gets the list as
        // its argument and restores the type itself.
        return read_list(
            node, &value, [](void* list) -> void* { return &static_cast<std::vector<T>*>(list)->emplace_back(blank<T>()); }, read_as<T>);
    }
    static void write(std::string& out, std::vector<T> const& value)
    {
        // Needs contiguous elements. std::vector<bool> packs its bits and has no data(), so it
        // cannot be a field.
        write_list(out, value.data(), value.size(), sizeof(T), write_as<T>);
    }
    static bool is_absent(std::vector<T> const& value) { return value.empty(); }
};

Result<> read_bytes(Node const&, std::span<std::uint8_t>);

template<std::size_t size>
struct Type<std::array<std::uint8_t, size>> {
    static Result<> read(Node const& node, std::array<std::uint8_t, size>& value) { return read_bytes(node, value); }
    static void write(std::string& out, std::array<std::uint8_t, size> const& value) { write_list(out, value.data(), size, 1, write_as<std::uint8_t>); }
};

// The target address together with the reader for its type, which lets read_tuple walk elements of
// different types in one loop.
struct TupleElement {
    ReadFunction read;
    void* value;
};
Result<> read_tuple(Node const&, std::span<TupleElement const>);

// Pairs and tuples: an array of exactly their elements.
template<typename T, typename... Elements>
struct TupleType {
    static Result<> read(Node const& node, T& value)
    {
        // Lists the elements in their order in the tuple, which is their order in the array. The
        // temporary array lives until the call returns, so the span over it stays valid.
        return std::apply([&](auto&... elements) { return read_tuple(node, std::array { TupleElement { read_as<Elements>, &elements }... }); }, value);
    }
    static void write(std::string& out, T const& value)
    {
        out += '[';
        // A comma follows each element, and the last one is then overwritten by the bracket: 1 and
        // "a" give [1,"a", and then [1,"a"]. This needs at least one element.
        std::apply([&](auto const&... elements) { ((Type<Elements>::write(out, elements), out += ','), ...); }, value);
        out.back() = ']';
    }
};

template<typename First, typename Second>
struct Type<std::pair<First, Second>> : TupleType<std::pair<First, Second>, First, Second> {
};

template<typename... Elements>
struct Type<std::tuple<Elements...>> : TupleType<std::tuple<Elements...>, Elements...> {
};

// An enumeration is written by name (base/Spelling.h).
Result<std::size_t> read_name(Node const&, std::span<std::string_view const> names);

template<HasSpellings E>
struct Type<E> {
    static Result<> read(Node const& node, E& value)
    {
        // E {} only selects the overload of spellings. The position of a name becomes the value of
        // the enumerator, so enumerators must count up from zero without gaps, in the order of
        // their names.
        static constexpr auto names = spellings(E {});
        value = static_cast<E>(TRY(read_name(node, names)));
        return {};
    }
    static void write(std::string& out, E value) { write_text(out, name_of(value)); }
};

template<>
struct Type<ErrorCode> {
    static Result<> read(Node const&, ErrorCode&);
    static void write(std::string& out, ErrorCode code) { write_text(out, error_code_name(code)); }
};

Result<> read_record(Node const&, Table const&, void* record);
void write_record(std::string& out, Table const&, void const* record);

// A type may have `fields` or `variants`, but not both: neither specialisation is more specific
// than the other, so the choice would be ambiguous.
template<HasTable T>
struct Type<T> {
    static Result<> read(Node const& node, T& record) { return read_record(node, table_of<T>(), &record); }
    static void write(std::string& out, T const& record) { write_record(out, table_of<T>(), &record); }
};

Result<> read_tagged(Node const&, Variants const&, void* record);
void write_tagged(std::string& out, Variants const&, void const* record);

template<HasVariants T>
struct Type<T> {
    static Result<> read(Node const& node, T& record) { return read_tagged(node, T::variants, &record); }
    static void write(std::string& out, T const& record) { write_tagged(out, T::variants, &record); }
};

}

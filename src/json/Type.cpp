/*
 * Reads and writes the values inside records: texts, numbers, identifiers, decimals, whole trees,
 * lists and tuples. A reader checks the kind of the node first, then the range or spelling, and
 * returns an error that points at the node. Trees and lists recurse: Type<Value> reads an array
 * through read_list, which calls back into Type<Value> for the elements. Writers append to a
 * shared string and never fail, so the caller decides what stands around a value.
 */
#include "json/Type.h"

#include <fmt/format.h>

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>

namespace json {

using Kind = Node::Kind;

// Gives a view, not a string of its own; a caller that keeps the text must copy it.
Result<std::string_view> read_text(Node const& node)
{
    if (node.kind != Kind::String)
        return fail(wrong_type(node, "a string"));
    return node.text();
}

// The maximum has to be that of an unsigned type, because the name in the message is derived from
// its width: 255 has 8 bits and gives "u8".
Result<std::uint64_t> read_unsigned(Node const& node, std::uint64_t maximum)
{
    if (node.kind == Kind::Unsigned && node.unsigned_number <= maximum)
        return node.unsigned_number;
    auto const expected = fmt::format("u{}", std::bit_width(maximum));
    // A whole number that does not fit is out of range, anything else is the wrong type. For a u8,
    // 300 and -1 are out of range, while a string or true is the wrong type.
    if (node.kind == Kind::Unsigned || node.kind == Kind::Negative || node.is_whole)
        return fail(out_of_range(node, expected));
    return fail(wrong_type(node, expected));
}

Result<std::int64_t> read_signed(Node const& node, std::int64_t minimum, std::int64_t maximum)
{
    // Numbers from zero up arrive as unsigned. cmp_less_equal compares across signedness by value,
    // so a number beyond the signed range is not mistaken for a negative one, and the cast that
    // follows cannot overflow.
    if (node.kind == Kind::Unsigned && std::cmp_less_equal(node.unsigned_number, maximum))
        return static_cast<std::int64_t>(node.unsigned_number);
    if (node.kind == Kind::Negative && node.negative_number >= minimum)
        return node.negative_number;
    // The sign takes one more bit than the maximum shows: 127 has 7 bits and gives "i8".
    auto const expected = fmt::format("i{}", std::bit_width(static_cast<std::uint64_t>(maximum)) + 1);
    if (node.kind == Kind::Unsigned || node.kind == Kind::Negative || node.is_whole)
        return fail(out_of_range(node, expected));
    return fail(wrong_type(node, expected));
}

void write_text(std::string& out, std::string_view text)
{
    // The two strings run in parallel: the position of a character in the first is that of its
    // letter in the second. A line feed is at 4, where the letter is n. Change them only together.
    constexpr std::string_view escaped = "\"\\\b\t\n\f\r";
    constexpr std::string_view letters = "\"\\btnfr";
    out += '"';
    // Without the cast, bytes from 0x80 up would be negative where char is signed, and so below
    // 0x20. With it, UTF-8 sequences pass through unchanged.
    auto const must_be_escaped = [](char c) { return static_cast<unsigned char>(c) < 0x20 || c == '"' || c == '\\'; };
    for (auto plain = text.begin(); plain != text.end();) {
        // Copies the run up to the next special character in one go. If there is none, the loop
        // must end before that character is looked at.
        auto const special = std::find_if(plain, text.end(), must_be_escaped);
        out.append(plain, special);
        if (special == text.end())
            break;
        if (auto const letter = escaped.find(*special); letter != escaped.npos) {
            out += '\\';
            out += letters[letter];
        } else {
            fmt::format_to(std::back_inserter(out), "\\u{:04x}", *special);
        }
        plain = special + 1;
    }
    out += '"';
}

namespace {

template<typename Number>
void append_number(std::string& out, Number number)
{
    // Enough for the longest results: 20 characters for a 64-bit integer and 24 for a double such
    // as -2.2250738585072014e-308. to_chars adds no terminator, so the returned pointer marks the
    // end.
    char digits[32];
    out.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
}

}

void write_number(std::string& out, std::uint64_t number) { append_number(out, number); }
void write_number(std::string& out, std::int64_t number) { append_number(out, number); }

void write_number(std::string& out, double number)
{
    // JSON has no spelling for infinity or NaN.
    if (!std::isfinite(number)) {
        out += "null";
        return;
    }
    // The string may already hold other members, so the search for a point or an exponent begins
    // at this number. 5 is written as 5.0, while 0.5 and 1e+30 stay as they are.
    auto const start = out.size();
    append_number(out, number);
    // It reads back as a floating-point number.
    if (out.find_first_of(".e", start) == out.npos)
        out += ".0";
}

Result<> Type<bool>::read(Node const& node, bool& value)
{
    if (node.kind != Kind::Boolean)
        return fail(wrong_type(node, "a boolean"));
    value = node.boolean;
    return {};
}

Result<> Type<double>::read(Node const& node, double& value)
{
    // Whole numbers are accepted for a double too. Beyond 2^53 they may be rounded:
    // 9007199254740993 becomes 9007199254740992.
    if (node.kind == Kind::Unsigned)
        value = static_cast<double>(node.unsigned_number);
    else if (node.kind == Kind::Negative)
        value = static_cast<double>(node.negative_number);
    else if (node.kind != Kind::Float)
        return fail(wrong_type(node, "f64"));
    else if (!std::isfinite(node.float_number))
        return fail(out_of_range(node, "f64"));
    else
        value = node.float_number;
    return {};
}

Result<> Type<std::string>::read(Node const& node, std::string& value)
{
    value = TRY(read_text(node));
    return {};
}

Result<> PlainString::read(Node const& node, std::string& value)
{
    // Refuses the spelling, not the content: a text whose letters are given as escapes fails even
    // if it decodes to an acceptable one.
    if (node.is_escaped)
        return fail(wrong_type(node, "a string without escape sequences"));
    return Type<std::string>::read(node, value);
}

// Shared by both codecs for identifiers, which differ only in the parse function and so in the
// forms they accept. The value is assigned only after parsing succeeds.
static Result<> read_uuid(Node const& node, Uuid& value, std::optional<Uuid> (*parse)(std::string_view))
{
    auto const text = TRY(read_text(node));
    auto const uuid = parse(text);
    if (!uuid)
        return fail(error_at(node, Error::Kind::InvalidText, fmt::format("{} не является идентификатором UUID", text)));
    value = *uuid;
    return {};
}

Result<> Type<Uuid>::read(Node const& node, Uuid& value) { return read_uuid(node, value, Uuid::parse_any_form); }
Result<> CanonicalUuid::read(Node const& node, Uuid& value) { return read_uuid(node, value, Uuid::parse_canonical); }

void Type<Uuid>::write(std::string& out, Uuid const& value) { write_text(out, value.to_string()); }

Result<> Type<Decimal>::read(Node const& node, Decimal& value)
{
    // A number is refused even if it would fit, with a message of its own that asks for a string
    // such as "68.472", because a browser's JSON parser could lose the third decimal. The number
    // is written out again to be shown in that message.
    if (node.kind == Kind::Unsigned || node.kind == Kind::Negative || node.kind == Kind::Float) {
        std::string number;
        node.kind == Kind::Unsigned       ? write_number(number, node.unsigned_number)
            : node.kind == Kind::Negative ? write_number(number, node.negative_number)
                                          : write_number(number, node.float_number);
        return fail(error_at(node, Error::Kind::WrongType, fmt::format("величина {} передана числом; ожидается строка вида \"68.472\", иначе третий знак теряется при разборе JSON в браузере", number)));
    }
    if (node.kind != Kind::String)
        return fail(wrong_type(node, "десятичное число строкой, не более трёх знаков после запятой, например \"68.472\""));
    auto const decimal = Decimal::parse(node.text());
    if (!decimal) {
        std::string message = "не удалось разобрать величину ";
        // Quotes and escapes the refused text, so that control characters in it stay visible in
        // the message.
        write_text(message, node.text());
        return fail(error_at(node, Error::Kind::InvalidText, std::move(message)));
    }
    value = *decimal;
    return {};
}

void Type<Decimal>::write(std::string& out, Decimal const& value) { write_text(out, value.to_string()); }

Result<> Type<Value>::read(Node const& node, Value& value)
{
    switch (node.kind) {
    case Kind::Broken:
        return fail(wrong_type(node, "a value"));
    case Kind::Null:
        value = {};
        break;
    case Kind::Boolean:
        value = node.boolean;
        break;
    case Kind::Unsigned:
        value = node.unsigned_number;
        break;
    case Kind::Negative:
        value = node.negative_number;
        break;
    case Kind::Float: {
        double number;
        // Goes through the reader for doubles so that a number that is not finite is refused here
        // as well.
        TRY(Type<double>::read(node, number));
        value = number;
        break;
    }
    case Kind::String:
        value = node.text();
        break;
    case Kind::Array: {
        Value::Array array;
        TRY(Type<Value::Array>::read(node, array));
        value = std::move(array);
        break;
    }
    case Kind::Object: {
        Value::Object object;
        for (auto const* key = node.begin(); key != node.end(); key = &key->next().next()) {
            auto const text = TRY(read_text(*key));
            // The index operator gives the existing entry when a key is repeated, and the second
            // value replaces the first: {"a":1,"a":2} ends with a as 2. Records refuse the same
            // text in read_members.
            TRY(read(key->next(), object[std::string(text)]));
        }
        value = std::move(object);
        break;
    }
    }
    return {};
}

void Type<Value>::write(std::string& out, Value const& value)
{
    // The lambda is compiled once for each type a Value can hold. Null and objects are written
    // here; the rest goes to the codec of the type held, which for an array leads back to this
    // function for its elements.
    value.visit([&]<typename T>(T const& held) {
        if constexpr (std::same_as<T, std::monostate>) {
            out += "null";
        } else if constexpr (std::same_as<T, Value::Object>) {
            char before = '{';
            for (auto const& [key, member] : held) {
                out += before;
                write_text(out, key);
                out += ':';
                write(out, member);
                before = ',';
            }
            // The opening brace is written together with the first member, so an empty object
            // needs both here.
            out += held.empty() ? "{}" : "}";
        } else {
            Type<T>::write(out, held);
        }
    });
}

// The array must have exactly as many elements as there are bytes to fill; too few and too many
// are separate errors.
Result<> read_bytes(Node const& node, std::span<std::uint8_t> bytes)
{
    if (node.kind != Kind::Array)
        return fail(wrong_type(node, "an array"));
    auto const* element = node.begin();
    for (auto& byte : bytes) {
        if (element == node.end())
            return fail(error_at(node, Error::Kind::ArrayLength, fmt::format("found {} elements, expected an array of length {}", node.size, bytes.size())));
        // Stepping by a single node, where other loops use next(), relies on a number having no
        // nodes below it. An element that is not a byte returns with its error before the step
        // matters.
        TRY(Type<std::uint8_t>::read(*element++, byte));
    }
    if (element != node.end())
        return fail(surplus_elements(node, *element));
    return {};
}

Result<> read_list(Node const& node, void* list, AppendFunction append, ReadFunction read)
{
    if (node.kind != Kind::Array)
        return fail(wrong_type(node, "a sequence"));
    // Each element is appended blank and read in place before the next one is added. Its address
    // must not be kept longer, since a growing list may move its elements.
    for (auto const* element = node.begin(); element != node.end(); element = &element->next())
        TRY(read(*element, append(list)));
    return {};
}

// The elements must lie next to each other, element_size bytes apart, and be of the type that the
// write function expects.
void write_list(std::string& out, void const* elements, std::size_t count, std::size_t element_size, WriteFunction write)
{
    out += '[';
    for (std::size_t i = 0; i < count; ++i) {
        if (i > 0)
            out += ',';
        write(out, static_cast<std::byte const*>(elements) + i * element_size);
    }
    out += ']';
}

Result<> read_tuple(Node const& node, std::span<TupleElement const> elements)
{
    // A function rather than a string, so that the text is put together only when an error needs
    // it.
    auto const expected = [&] { return fmt::format("a tuple of size {}", elements.size()); };
    if (node.kind != Kind::Array)
        return fail(wrong_type(node, expected()));
    auto const* value = node.begin();
    for (auto const& element : elements) {
        if (value == node.end())
            return fail(error_at(node, Error::Kind::ArrayLength, fmt::format("found {} elements, expected {}", node.size, expected())));
        TRY(element.read(*value, element.value));
        value = &value->next();
    }
    if (value != node.end())
        return fail(surplus_elements(node, *value));
    return {};
}

}

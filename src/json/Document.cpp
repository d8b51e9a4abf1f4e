#include "json/Document.h"

#include <rapidjson/error/en.h>
#include <rapidjson/reader.h>

#include <algorithm>
#include <charconv>
#include <limits>

namespace json {

// The text as the parser takes it, and the place where it puts the strings that it finds there. While it is inside a string
// or a number it works on a copy, so that its events find the stream at the start of that string or number.
struct TextStream {
    using Ch = char;

    char const* begin;
    char const* end;
    char const* at;
    char* strings;

    Ch Peek() const { return at == end ? '\0' : *at; }
    Ch Take() { return at == end ? '\0' : *at++; }
    std::size_t Tell() const { return at - begin; }

    Ch* PutBegin() { return strings; }
    void Put(Ch c) { *strings++ = c; }
    std::size_t PutEnd(Ch* string) { return strings - string; }
};

}

template<>
struct rapidjson::StreamTraits<json::TextStream> {
    enum { copyOptimization = 1 };
};

namespace json {

namespace {

constexpr std::size_t maximum_depth = 128;

// The parser completes a character that the end of the text cuts off with up to three zero bytes, before it refuses it.
constexpr std::size_t longest_cut_character = 3;

Node text_node(std::string_view text)
{
    return { .kind = Node::Kind::String, .size = static_cast<std::uint32_t>(text.size()), .characters = text.data() };
}

// A surrogate half that was written as an escape sequence comes out as an encoded one, which no UTF-8 text has.
bool has_surrogate(std::string_view text)
{
    for (auto at = text.find('\xed'); at != text.npos; at = text.find('\xed', at + 1)) {
        if (static_cast<unsigned char>(text[at + 1]) >= 0xa0)
            return true;
    }
    return false;
}

}

// Receives the parser's events and lays down the nodes.
struct TextReader {
    Document& document;
    TextStream stream;
    std::size_t maximum_depth;
    std::vector<std::uint32_t> open {};
    char const* fault { nullptr };

    bool add(Node node)
    {
        node.offset = static_cast<std::uint32_t>(stream.Tell());
        document.m_nodes.push_back(node);
        return true;
    }
    bool refuse(char const* reason)
    {
        fault = reason;
        return false;
    }

    bool begin(Node::Kind kind)
    {
        if (open.size() == maximum_depth)
            return refuse("The document nests too deep.");
        add({ .kind = kind });
        open.push_back(static_cast<std::uint32_t>(document.m_nodes.size() - 1));
        return true;
    }
    bool end(std::uint32_t size)
    {
        auto& container = document.m_nodes[open.back()];
        container.size = size;
        container.span = static_cast<std::uint32_t>(document.m_nodes.size() - open.back());
        open.pop_back();
        return true;
    }

    bool Null() { return add({ .kind = Node::Kind::Null }); }
    bool Bool(bool value) { return add({ .kind = Node::Kind::Boolean, .boolean = value }); }
    bool Uint(unsigned value) { return Uint64(value); }
    bool Uint64(std::uint64_t value) { return add({ .kind = Node::Kind::Unsigned, .unsigned_number = value }); }
    bool Int(int value) { return Int64(value); }
    bool Int64(std::int64_t value)
    {
        return value < 0 ? add({ .kind = Node::Kind::Negative, .negative_number = value }) : Uint64(value);
    }
    bool Double(double nearly)
    {
        // The parser's own conversion is not exact to the last digit. It stays for what is too large or too small.
        Node node { .kind = Node::Kind::Float, .float_number = nearly };
        auto const number_end = std::from_chars(stream.at, stream.end, node.float_number).ptr;
        node.is_whole = std::none_of(stream.at, number_end, [](char c) { return c == '.' || c == 'e' || c == 'E'; });
        return add(node);
    }
    bool String(char const* text, rapidjson::SizeType length, bool)
    {
        auto node = text_node({ text, length });
        // A text with an escape sequence is shorter than what stands in the document, and up to that sequence the same.
        node.is_escaped = std::string_view(stream.at + 1, length).find('\\') != std::string_view::npos;
        if (node.is_escaped && has_surrogate(node.text()))
            return refuse("Half of a surrogate pair.");
        return add(node);
    }
    bool Key(char const* text, rapidjson::SizeType length, bool copy) { return String(text, length, copy); }
    bool StartObject() { return begin(Node::Kind::Object); }
    bool EndObject(rapidjson::SizeType members) { return end(members); }
    bool StartArray() { return begin(Node::Kind::Array); }
    bool EndArray(rapidjson::SizeType elements) { return end(elements); }
    bool RawNumber(char const*, rapidjson::SizeType, bool) { return false; } // only on request

    template<unsigned flags>
    void run()
    {
        rapidjson::Reader parser;
        auto result = parser.Parse<flags | rapidjson::kParseIterativeFlag | rapidjson::kParseInsituFlag>(stream, *this);
        if (!result.IsError() && stream.at == stream.end)
            return;
        if (result.IsError()) {
            stream.at = stream.begin + result.Offset();
            if (!fault)
                fault = rapidjson::GetParseError_En(result.Code());
        } else {
            fault = "Text behind the end of the document."; // a zero byte ends the text for the parser
        }
        while (!open.empty()) {
            break_off();
            end(1);
        }
        break_off();
    }
    void break_off() { add({ .kind = Node::Kind::Broken, .characters = fault }); }
};

Document::Document(std::string_view text, Source source)
    : m_text(text)
    , m_strings(std::make_unique_for_overwrite<char[]>(text.size() + longest_cut_character))
{
    m_nodes.reserve(std::min(text.size() / 8 + 4, std::size_t { 1 } << 16)); // what a record takes
    auto const* const begin = text.data();
    TextReader reader { *this, { begin, begin + text.size(), begin, m_strings.get() }, source == Source::Foreign ? maximum_depth : std::numeric_limits<std::size_t>::max() };
    if (text.size() >= Node::no_text) {
        reader.fault = "The document is too long.";
        reader.break_off();
    } else if (source == Source::Foreign) {
        reader.run<rapidjson::kParseValidateEncodingFlag>();
    } else {
        reader.run<rapidjson::kParseNoFlags>();
    }
}

Document::Document(Value const& value)
{
    append(value);
}

void Document::append(Value const& value)
{
    auto const index = m_nodes.size();
    m_nodes.push_back({ .kind = Node::Kind::Null });
    auto const node = [&]() -> Node& { return m_nodes[index]; };
    value.visit([&]<typename T>(T const& held) {
        if constexpr (std::same_as<T, bool>) {
            node() = { .kind = Node::Kind::Boolean, .boolean = held };
        } else if constexpr (std::same_as<T, std::uint64_t>) {
            node() = { .kind = Node::Kind::Unsigned, .unsigned_number = held };
        } else if constexpr (std::same_as<T, std::int64_t>) {
            node() = { .kind = Node::Kind::Negative, .negative_number = held };
        } else if constexpr (std::same_as<T, double>) {
            node() = { .kind = Node::Kind::Float, .float_number = held };
        } else if constexpr (std::same_as<T, std::string>) {
            node() = text_node(held);
        } else if constexpr (std::same_as<T, Value::Array>) {
            for (auto const& element : held)
                append(element);
            node().kind = Node::Kind::Array;
            node().size = static_cast<std::uint32_t>(held.size());
        } else if constexpr (std::same_as<T, Value::Object>) {
            for (auto const& [key, member] : held) {
                m_nodes.push_back(text_node(key));
                append(member);
            }
            node().kind = Node::Kind::Object;
            node().size = static_cast<std::uint32_t>(held.size());
        }
    });
    node().span = static_cast<std::uint32_t>(m_nodes.size() - index);
}

Result<> Document::read(ReadFunction read, void* value) const
{
    auto const& root = m_nodes.front();
    auto result = read(root, value);
    if (result && &root.next() != m_nodes.data() + m_nodes.size())
        result = fail(wrong_type(root.next(), "the end of the document"));
    if (!result && root.is_from_text()) {
        // Until here the column counts from the start of the text.
        auto const taken = m_text.substr(0, result.error().column);
        result.error().line = 1 + std::ranges::count(taken, '\n');
        result.error().column = taken.size() - (taken.rfind('\n') + 1);
    }
    return result;
}

}

#include "json/Document.h"

#include <rapidjson/error/en.h>
#include <rapidjson/memorystream.h>
#include <rapidjson/reader.h>

#include <algorithm>
#include <charconv>
#include <limits>

namespace json {

namespace {

constexpr std::size_t maximum_depth = 128;

Node number_node(std::string_view text)
{
    auto const* const end = text.data() + text.size();
    Node node { .kind = Node::Kind::Unsigned };
    node.is_whole = text.find_first_of(".eE") == text.npos;
    if (node.is_whole) {
        if (std::from_chars(text.data(), end, node.unsigned_number).ec == std::errc {})
            return node;
        node.kind = Node::Kind::Negative;
        if (std::from_chars(text.data(), end, node.negative_number).ec == std::errc {})
            return node;
    }
    // What no double can hold stays infinite, and is refused by whoever wants the number.
    node.kind = Node::Kind::Float;
    node.float_number = std::numeric_limits<double>::infinity();
    std::from_chars(text.data(), end, node.float_number);
    return node;
}

Node text_node(std::string_view text)
{
    return { .kind = Node::Kind::String, .size = static_cast<std::uint32_t>(text.size()), .characters = text.data() };
}

// The text as the parser takes it.
struct TextStream {
    using Ch = char;

    std::string_view text;
    std::size_t position { 0 };
    bool met_backslash { false };

    Ch Peek() const { return position < text.size() ? text[position] : '\0'; }
    Ch Take()
    {
        if (position >= text.size())
            return '\0';
        met_backslash |= text[position] == '\\';
        return text[position++];
    }
    std::size_t Tell() const { return position; }

    // Only for parsing in place.
    Ch* PutBegin() { return nullptr; }
    void Put(Ch) { }
    std::size_t PutEnd(Ch*) { return 0; }
};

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
        node.offset = static_cast<std::uint32_t>(stream.position);
        if (!open.empty())
            ++document.m_nodes[open.back()].size;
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
    bool end()
    {
        auto& container = document.m_nodes[open.back()];
        container.span = static_cast<std::uint32_t>(document.m_nodes.size() - open.back());
        open.pop_back();
        return true;
    }

    bool Null() { return add({ .kind = Node::Kind::Null }); }
    bool Bool(bool value) { return add({ .kind = Node::Kind::Boolean, .boolean = value }); }
    bool RawNumber(char const* text, rapidjson::SizeType length, bool) { return add(number_node({ text, length })); }
    bool String(char const* text, rapidjson::SizeType length, bool)
    {
        if (!stream.met_backslash)
            return add(text_node(stream.text.substr(stream.position - 1 - length, length)));
        if (has_surrogate({ text, length }))
            return refuse("Half of a surrogate pair.");
        // The unescaped texts together are shorter than the document, so this never moves.
        auto& unescaped = document.m_unescaped;
        unescaped.reserve(stream.text.size());
        unescaped.append(text, length);
        auto node = text_node(std::string_view(unescaped).substr(unescaped.size() - length));
        node.is_escaped = true;
        stream.met_backslash = false;
        return add(node);
    }
    bool Key(char const* text, rapidjson::SizeType length, bool copy) { return String(text, length, copy); }
    bool StartObject() { return begin(Node::Kind::Object); }
    bool EndObject(rapidjson::SizeType) { return end(); }
    bool StartArray() { return begin(Node::Kind::Array); }
    bool EndArray(rapidjson::SizeType) { return end(); }

    // The parser reads numbers as texts.
    bool Int(int) { return false; }
    bool Uint(unsigned) { return false; }
    bool Int64(std::int64_t) { return false; }
    bool Uint64(std::uint64_t) { return false; }
    bool Double(double) { return false; }

    template<unsigned flags>
    void run()
    {
        rapidjson::Reader parser;
        auto result = parser.Parse<flags | rapidjson::kParseIterativeFlag | rapidjson::kParseNumbersAsStringsFlag>(stream, *this);
        if (!result.IsError() && stream.position == stream.text.size())
            return;
        if (result.IsError()) {
            stream.position = result.Offset();
            if (!fault)
                fault = rapidjson::GetParseError_En(result.Code());
        } else {
            fault = "Text behind the end of the document."; // a zero byte ends the text for the parser
        }
        while (!open.empty()) {
            break_off();
            end();
        }
        break_off();
    }
    void break_off() { add({ .kind = Node::Kind::Broken, .characters = fault }); }
};

Document::Document(std::string_view text, Source source)
    : m_text(text)
{
    m_nodes.reserve(text.size() / 16 + 4); // what a record takes
    TextReader reader { *this, { text }, source == Source::Foreign ? maximum_depth : std::numeric_limits<std::size_t>::max() };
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
            node().size = static_cast<std::uint32_t>(2 * held.size());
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
        auto const taken = m_text.substr(0, result.error().column);
        result.error().line = 1 + std::ranges::count(taken, '\n');
        result.error().column = taken.size() - (taken.rfind('\n') + 1);
    }
    return result;
}

}

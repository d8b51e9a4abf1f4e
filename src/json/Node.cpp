/*
 * Builds the errors that readers raise about a node. The specific functions word a message with
 * describe and pass it to error_at, which decides whether that message or the syntax error of a
 * broken text is reported.
 */
#include "json/Node.h"

#include <fmt/format.h>

namespace json {

namespace {

std::string describe(Node const& node)
{
    switch (node.kind) {
    case Node::Kind::Broken:
        break;
    case Node::Kind::Null:
        return "null";
    case Node::Kind::Boolean:
        return node.boolean ? "true" : "false";
    case Node::Kind::Unsigned:
        return fmt::format("the number {}", node.unsigned_number);
    case Node::Kind::Negative:
        return fmt::format("the number {}", node.negative_number);
    case Node::Kind::Float:
        return fmt::format("the number {}", node.float_number);
    case Node::Kind::String:
        return fmt::format("the text \"{}\"", node.text());
    case Node::Kind::Array:
        return "an array";
    case Node::Kind::Object:
        return "an object";
    }
    return "nothing";
}

}

Error error_at(Node const& node, Error::Kind kind, std::string message)
{
    // A Broken node carries the parser's fault in characters, which replaces the caller's kind and
    // message.
    if (node.kind == Node::Kind::Broken)
        return { Error::Kind::Syntax, node.characters, 0, node.offset };
    // For now the column is the offset from the start of the text; Document::read turns it into a
    // line and a column.
    return { kind, std::move(message), 0, node.is_from_text() ? node.offset : 0 };
}

Error wrong_type(Node const& node, std::string_view expected)
{
    return error_at(node, Error::Kind::WrongType, fmt::format("found {}, expected {}", describe(node), expected));
}

Error out_of_range(Node const& node, std::string_view expected)
{
    return error_at(node, Error::Kind::OutOfRange, fmt::format("{} is out of range, expected {}", describe(node), expected));
}

Error surplus_elements(Node const& array, Node const& surplus)
{
    // The size counts the surplus too: [1,2,3] read into two places gives "found 3 elements".
    return error_at(surplus, array.is_from_text() ? Error::Kind::Syntax : Error::Kind::ArrayLength,
        fmt::format("found {} elements, expected fewer elements in array", array.size));
}

}

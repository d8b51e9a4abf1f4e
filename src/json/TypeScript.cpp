/*
 * Turns the tables that describe records and variants into TypeScript source text. Each declare()
 * returns a short name for use inside other types and stores the body in m_declarations. Filling a
 * body asks its fields for their types, which may declare further records in turn. declarations()
 * prints what has gathered by then, so it has to come after the types are named.
 */
#include "json/TypeScript.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

namespace json {

static std::string name_of_record(std::string_view name)
{
    constexpr std::string_view common = "Desktop";
    return std::string(name.starts_with(common) ? name.substr(common.size()) : name);
}

std::string TypeScript::one_of(std::span<std::string_view const> names)
{
    return fmt::format("'{}'", fmt::join(names, "' | '"));
}

std::string TypeScript::list_of(std::string element)
{
    // In TypeScript [] binds tighter than |, so a union needs brackets: "string | null" becomes
    // "(string | null)[]", but "number" becomes "number[]".
    return element.find(" | ") == element.npos ? element + "[]" : "(" + element + ")[]";
}

std::string TypeScript::members(Table const& table, std::string_view separator)
{
    std::string text;
    for (auto const& field : table.fields) {
        std::string_view optional;
        auto type = field.typescript(*this);
        // For a field that may be left out, ? takes the place of null: key "note" with type
        // "string | null" gives "note?: string;".
        if (field.is_left_out) {
            optional = "?";
            if (constexpr std::string_view null = " | null"; type.ends_with(null))
                type.resize(type.size() - null.size());
        }
        text += fmt::format("{}{}{}: {};", separator, field.key, optional, type);
    }
    return text;
}

std::string TypeScript::declare(std::string_view enumeration, std::span<std::string_view const> names)
{
    m_declarations.try_emplace({ std::string(enumeration), nullptr }, fmt::format(" {}", one_of(names)));
    return std::string(enumeration);
}

std::string TypeScript::declare(Table const& table)
{
    // members() may insert further declarations before the body is assigned. The iterator outlasts
    // that because a std::map does not move its entries.
    auto const name = name_of_record(table.name);
    // Declared before its members, which may name it.
    if (auto const [declaration, is_new] = m_declarations.try_emplace({ name, &table }); is_new)
        declaration->second = fmt::format(" {{{}\n}}", members(table, "\n    "));
    return name;
}

std::string TypeScript::declare(Variants const& variants)
{
    auto const name = name_of_record(variants.name);
    if (auto const [declaration, is_new] = m_declarations.try_emplace({ name, &variants }); is_new) {
        std::string text;
        // A tag key "kind" with tag "a" and one field gives "| { kind: 'a'; x: number; }".
        for (auto const& [tag, index, table, emplace, get] : variants.alternatives)
            text += fmt::format("\n    | {{ {}: '{}';{} }}", variants.tag_key, tag, members(table, " "));
        declaration->second = std::move(text);
    }
    return name;
}

std::string TypeScript::declarations() const
{
    std::string text = "export type ErrorCode =";
    for (std::size_t i = 0; i < error_code_count; ++i)
        text += fmt::format("\n    | '{}'", error_code_name(static_cast<ErrorCode>(i)));
    text += ";\n";
    for (auto const& [name, type] : m_declarations)
        text += fmt::format("\nexport type {} ={};\n", name.first, type);
    return text;
}

}

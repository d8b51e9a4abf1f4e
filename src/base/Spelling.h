#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>
#include <ranges>
#include <string_view>
#include <type_traits>

// Every enumeration that is written somewhere has a function spellings beside it: its written names, in the order of its
// values. JSON, the database and the texts for people all take the names from there. Where one is missing, whatever uses them
// does not compile.
//
//     constexpr std::array<std::string_view, 2> spellings(Channel) { return { "production", "test" }; }

namespace detail {

// The compiler writes an enumerator by its name, and any other value by its number: (Channel)2.
template<auto value>
consteval bool is_enumerator()
{
    std::string_view const text = __PRETTY_FUNCTION__;
    auto const behind_type = text[text.rfind(')') + 1];
    return behind_type < '0' || behind_type > '9';
}

template<typename E>
consteval bool spells_all_enumerators()
{
    constexpr auto names = spellings(E {});
    static_assert(!is_enumerator<static_cast<E>(names.size())>() && !names.back().empty(), "an enumerator has no spelling");
    return true;
}

}

template<typename E>
concept HasSpellings = std::is_enum_v<E> && std::ranges::contiguous_range<decltype(spellings(E {}))> && detail::spells_all_enumerators<E>();

template<HasSpellings E>
constexpr std::string_view name_of(E value)
{
    return spellings(value)[static_cast<std::size_t>(value)];
}

// Nothing for a text that is none of the names.
template<HasSpellings E>
constexpr std::optional<E> find_by_name(std::string_view name)
{
    constexpr auto names = spellings(E {});
    auto const found = std::ranges::find(names, name);
    return found == names.end() ? std::nullopt : std::optional(static_cast<E>(found - names.begin()));
}

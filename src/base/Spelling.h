#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>
#include <ranges>
#include <string_view>
#include <type_traits>

// Every enumeration that is written somewhere has a function spellings beside it: its written names, in the order of its
// values. JSON, the database and the texts for people all take the names from there.
//
//     constexpr std::array<std::string_view, 2> spellings(Channel) { return { "production", "test" }; }

template<typename E>
concept HasSpellings = std::is_enum_v<E> && std::ranges::contiguous_range<decltype(spellings(E {}))>;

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

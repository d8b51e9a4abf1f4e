#pragma once

#include <algorithm>
#include <functional>
#include <optional>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/Result.h"

namespace detail {

template<typename T>
constexpr bool is_optional = false;
template<typename T>
constexpr bool is_optional<std::optional<T>> = true;

template<typename T>
struct Unwrapped {
    using Type = T;
};
template<typename T>
struct Unwrapped<std::optional<T>> {
    using Type = T;
};

}

// Adds one element to a list, or one pair to a map, where a later pair takes the place of an earlier one with its key.
template<typename Collection, typename Element>
void add_to_collection(Collection& collection, Element&& element)
{
    if constexpr (requires { typename Collection::mapped_type; })
        collection.insert_or_assign(std::forward<Element>(element).first, std::forward<Element>(element).second);
    else if constexpr (requires { typename Collection::key_type; })
        collection.insert(std::forward<Element>(element));
    else
        collection.push_back(std::forward<Element>(element));
}

// Converts a sequence element by element: all or nothing. The step returns a Result; its first failure is the answer,
// and the elements behind it are not looked at. A step that returns Result<std::optional<T>> leaves an element out by
// returning nothing.
//
//     auto entries = TRY(collect_all_or_first_failure(ids, [&](Uuid const& id) { return find_entry(id); }));
//     auto by_id = TRY(collect_all_or_first_failure<std::map<Uuid, Entry>>(entries, to_pair));
template<typename Collection = void, typename Source, typename Step>
auto collect_all_or_first_failure(Source&& source, Step step)
{
    using Outcome = std::remove_cvref_t<decltype(std::invoke(step, *std::begin(source)))>;
    using Value = typename Outcome::value_type;
    using Collected = std::conditional_t<std::is_void_v<Collection>, std::vector<typename detail::Unwrapped<Value>::Type>, Collection>;

    Collected collected;
    for (auto&& element : source) {
        auto outcome = std::invoke(step, element);
        if (!outcome)
            return Result<Collected, typename Outcome::error_type>(tl::unexpect, std::move(outcome).error());
        if constexpr (detail::is_optional<Value>) {
            if (*outcome)
                add_to_collection(collected, std::move(**outcome));
        } else {
            add_to_collection(collected, std::move(*outcome));
        }
    }
    return Result<Collected, typename Outcome::error_type>(std::move(collected));
}

// Orders a list by its keys, the first one counting most; elements with equal keys keep their order. Texts compare by
// their bytes, and an absent key comes before every present one.
//
//     sort_by(programs, &DesktopRosterProgram::day, &DesktopRosterProgram::order_in_day, &DesktopRosterProgram::id);
template<typename List, typename... Keys>
void sort_by(List& list, Keys... keys)
{
    std::ranges::stable_sort(list, [&](auto const& a, auto const& b) {
        return std::forward_as_tuple(std::invoke(keys, a)...) < std::forward_as_tuple(std::invoke(keys, b)...);
    });
}

#pragma once

#include <tl/expected.hpp>

#include <type_traits>
#include <utility>

#include "base/WorkspaceError.h"

// What can fail returns a Result and is called through TRY. The error is a WorkspaceError unless the operation has
// failures of its own. A failure must not go unseen: who has no use for a Result says so with (void).
template<typename T = void, typename E = WorkspaceError>
class [[nodiscard]] Result : public tl::expected<T, E> {
public:
    using tl::expected<T, E>::expected;
};

// return fail(ErrorCode::draw_stale); return fail(some_error);
template<typename E>
auto fail(E&& error)
{
    if constexpr (std::is_same_v<std::decay_t<E>, ErrorCode>)
        return tl::unexpected<WorkspaceError>(WorkspaceError(error));
    else
        return tl::unexpected<std::decay_t<E>>(std::forward<E>(error));
}

namespace detail {

template<typename T, typename E>
decltype(auto) take_value(tl::expected<T, E>&& result)
{
    if constexpr (!std::is_void_v<T>)
        return T(std::move(*result));
}

}

// The value of an expression that may fail; on failure the enclosing function returns that failure, converted to its
// own kind of error. Not behind other values in a list or a call: g++ then never destroys those values on failure.
#define TRY(expression) \
    ({ \
        auto try_result = (expression); \
        if (!try_result.has_value()) [[unlikely]] \
            return tl::unexpected(std::move(try_result).error()); \
        ::detail::take_value(std::move(try_result)); \
    })

// The value of an expression that may fail; on failure the enclosing function returns the given error instead.
#define TRY_OR(expression, failure) \
    ({ \
        auto try_result = (expression); \
        if (!try_result.has_value()) [[unlikely]] \
            return fail(failure); \
        ::detail::take_value(std::move(try_result)); \
    })

#pragma once

#include <array>
#include <span>
#include <tuple>

#include "commands/Arguments.h"
#include "commands/Context.h"

// A command is an ordinary function and one row in the table of its family:
//
//     Result<DesktopProgramDraw> get_desktop_draw(SessionCall& call, std::string const& program_id);
//
//     constexpr Command commands[] {
//         command<get_desktop_draw>("get_desktop_draw", { "programId" }, ManagedAccess::View),
//     };
//
// The first parameter says what the command needs of the program (Context.h). The others are its arguments, read by the
// keys of the row in their order; the page may leave out a std::optional. A parameter that comes from a header, or is the
// file that the page sends, has a type of Inputs.h and no key. The result is written as JSON; no result is null.

// What operators may do with a command in a workspace that the organiser manages.
enum class ManagedAccess {
    Refused,
    View, // also once the workspace is handed over
    Backup, // likewise
    Work,
};

struct Command {
    static constexpr std::size_t most_keys = 6;

    std::string_view name;
    std::array<std::string_view, most_keys> keys;
    ManagedAccess managed_access;
    Result<std::string, Refusal> (*run)(Command const&, ApplicationState&, Call&);
    // The types of the arguments, of the answer and of an error that is no WorkspaceError, for the page.
    std::string (*typescript)(Command const&, json::TypeScript&);
};

namespace detail {

// Refused unless the page shows the workspace that is open and the command is allowed in it.
Result<CommandScope> claim_scope(Command const&, ApplicationState&, Call const&);

template<typename Value, typename Error, typename Context, typename... Parameters>
Result<Value, Refusal> perform(Result<Value, Error> (*function)(Context&, Parameters...), Command const& command, ApplicationState& state, Call& call)
{
    std::optional<CommandScope> scope;
    if constexpr (std::derived_from<Context, ScopedCall>)
        scope = TRY(claim_scope(command, state, call));
    // A file is not looked at where there is no use for it.
    if constexpr (std::same_as<Context, DefaultWorkspaceCall> && (Input<std::remove_cvref_t<Parameters>> || ...))
        TRY(Context::check(*scope));

    // The braces keep the order.
    Arguments arguments(command.name, command.keys, call);
    std::tuple<std::optional<std::remove_cvref_t<Parameters>>...> values { arguments.next<std::remove_cvref_t<Parameters>>()... };
    if (arguments.refusal())
        return fail(*arguments.refusal());

    auto context = TRY(Context::open(state, std::move(scope)));
    auto result = std::apply([&](auto&... value) { return function(context, std::move(*value)...); }, values);
    if (!result)
        return fail(Refusal(result.error()));
    if constexpr (std::is_void_v<Value>)
        return {};
    else
        return std::move(*result);
}

template<auto function>
Result<std::string, Refusal> run(Command const& command, ApplicationState& state, Call& call)
{
    auto result = perform(function, command, state, call);
    if (!result)
        return fail(std::move(result).error());
    if constexpr (requires { *result; })
        return json::write(*result);
    else
        return "null";
}

template<typename Value, typename Error, typename Context, typename... Parameters>
std::string describe(Result<Value, Error> (*)(Context&, Parameters...), Command const& command, json::TypeScript& types)
{
    std::string arguments;
    auto key = command.keys.begin();
    [[maybe_unused]] auto describe_next = [&]<typename Parameter>(std::type_identity<Parameter>) {
        if constexpr (!Input<Parameter>) {
            arguments += arguments.empty() ? "{ " : "; ";
            arguments += *key++;
            arguments += json::IsOptional<Parameter> ? "?: " : ": ";
            arguments += types.name<Parameter>();
        }
    };
    (describe_next(std::type_identity<std::remove_cvref_t<Parameters>>()), ...);
    if ((FileInput<std::remove_cvref_t<Parameters>> || ...))
        arguments = "Uint8Array";
    else
        arguments += arguments.empty() ? "Record<string, never>" : " }";

    std::string answer = "null";
    if constexpr (!std::is_void_v<Value>)
        answer = types.name<Value>();
    std::string error;
    if constexpr (!std::same_as<Error, WorkspaceError>)
        error = "; error: " + types.name<Error>();
    return "{ args: " + arguments + "; answer: " + answer + error + " }";
}

template<auto function>
std::string typescript(Command const& command, json::TypeScript& types)
{
    return describe(function, command, types);
}

template<typename Value, typename Error, typename Context, typename... Parameters>
consteval std::size_t count_keys(Result<Value, Error> (*)(Context&, Parameters...))
{
    return (0 + ... + !Input<std::remove_cvref_t<Parameters>>);
}

}

template<auto function, std::size_t key_count>
consteval Command command(std::string_view name, char const* const (&keys)[key_count], ManagedAccess managed_access = ManagedAccess::Refused)
{
    static_assert(key_count == detail::count_keys(function), "a command has one key for each argument");
    Command command { name, {}, managed_access, detail::run<function>, detail::typescript<function> };
    std::ranges::copy(keys, command.keys.begin());
    return command;
}

template<auto function>
consteval Command command(std::string_view name, ManagedAccess managed_access = ManagedAccess::Refused)
{
    static_assert(detail::count_keys(function) == 0, "a command has one key for each argument");
    return { name, {}, managed_access, detail::run<function>, detail::typescript<function> };
}

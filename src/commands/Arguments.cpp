/*
 * Finds one argument of a call by its key, parsing the JSON text once, at the first key asked for,
 * and words the refusal when that fails.
 */
#include "commands/Arguments.h"

#include <fmt/format.h>

Result<json::Value const*, Refusal> Arguments::find(std::string_view key, bool may_be_missing)
{
    // Stands for an optional argument that was left out; static because its address is returned.
    static json::Value const missing;

    if (m_call.body)
        return fail(unreadable(key, "the call has a file in place of arguments"));
    if (!m_arguments) {
        auto arguments = json::parse(m_call.arguments);
        if (!arguments)
            return fail(unreadable(key, arguments.error().message));
        m_arguments = std::move(*arguments);
    }
    auto const* argument = m_arguments->find(key);
    if (!argument && !may_be_missing)
        return fail(unreadable(key, "it is missing"));
    return argument ? argument : &missing;
}

Refusal Arguments::unreadable(std::string_view key, std::string_view reason) const
{
    return fmt::format("{}: the argument {} cannot be read: {}", m_command, key, reason);
}

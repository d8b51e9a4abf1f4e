#pragma once

#include <concepts>
#include <span>

#include "commands/Call.h"
#include "json/Record.h"

// The JSON of a command's failure: usually a WorkspaceError, a plain text when the call itself was wrong.
struct Refusal {
    std::string json;

    template<typename Error>
    requires(!std::same_as<Error, Refusal>)
        Refusal(Error const& error)
        : json(json::write(error))
    {
    }
};

// A parameter that comes from the file or a header of the call instead of its arguments (Inputs.h).
template<typename T>
concept Input = requires(Call& call)
{
    {
        T::take_from(call)
        } -> std::same_as<Result<T>>;
};

// The file, which stands in place of all arguments.
template<typename T>
concept FileInput = Input<T> && std::same_as<decltype(T::bytes), Bytes>;

// Reads the parameters of a command from a call, one after the other, up to the first that is refused.
class Arguments {
public:
    Arguments(std::string_view command, std::span<std::string_view const> keys, Call& call)
        : m_command(command)
        , m_keys(keys)
        , m_call(call)
    {
    }

    template<typename T>
    std::optional<T> next()
    {
        if (m_refusal)
            return {};
        Result<T, Refusal> value = [&] {
            if constexpr (Input<T>)
                return T::take_from(m_call);
            else
                return read_next<T>();
        }();
        if (value)
            return std::move(*value);
        m_refusal = std::move(value).error();
        return {};
    }

    std::optional<Refusal> const& refusal() const { return m_refusal; }

private:
    template<typename T>
    Result<T, Refusal> read_next()
    {
        auto key = m_keys.front();
        m_keys = m_keys.subspan(1);
        auto const* argument = TRY(find(key, json::IsOptional<T>));
        auto value = json::read<T>(*argument);
        if (!value)
            return fail(unreadable(key, value.error().message));
        return std::move(*value);
    }

    Result<json::Value const*, Refusal> find(std::string_view key, bool may_be_missing);
    Refusal unreadable(std::string_view key, std::string_view reason) const;

    std::string_view m_command;
    std::span<std::string_view const> m_keys;
    Call& m_call;
    std::optional<json::Value> m_arguments;
    std::optional<Refusal> m_refusal;
};

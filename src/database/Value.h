#pragma once

#include <concepts>
#include <initializer_list>
#include <optional>
#include <string_view>
#include <variant>

#include "base/Bytes.h"

// A value of a parameter or a column, with its storage class. Texts and bytes are borrowed.
class Value {
public:
    Value(std::nullopt_t)
        : m_value(std::monostate {})
    {
    }
    Value(std::integral auto number)
        : m_value(static_cast<std::int64_t>(number))
    {
    }
    Value(double number)
        : m_value(number)
    {
    }
    Value(std::string_view text)
        : m_value(text)
    {
    }
    Value(std::string const& text)
        : m_value(std::string_view(text))
    {
    }
    Value(char const* text)
        : m_value(std::string_view(text))
    {
    }
    Value(ByteView bytes)
        : m_value(bytes)
    {
    }
    Value(Bytes const& bytes)
        : m_value(ByteView(bytes))
    {
    }
    Value(Bytes32 const& bytes)
        : m_value(ByteView(bytes))
    {
    }
    template<typename T>
    Value(std::optional<T> const& value)
        : Value(value ? Value(*value) : Value(std::nullopt))
    {
    }

    using Storage = std::variant<std::monostate, std::int64_t, double, std::string_view, ByteView>;
    Storage const& storage() const { return m_value; }

private:
    Storage m_value;
};

// The values of a statement's parameters ?1, ?2 and so on: { program_id, revision }, or a list made before. Good for the
// one call.
class Parameters {
public:
    Parameters(std::initializer_list<Value> values)
        : m_values(values.begin(), values.size())
    {
    }
    Parameters(std::vector<Value> const& values)
        : m_values(values)
    {
    }

    std::span<Value const> values() const { return m_values; }

private:
    std::span<Value const> m_values;
};

#pragma once

#include <concepts>
#include <initializer_list>
#include <optional>
#include <string_view>
#include <variant>

#include "base/Bytes.h"

// A value of a parameter or a column, with its storage class. Texts and bytes are borrowed.
class SqlValue {
public:
    SqlValue(std::nullopt_t)
        : m_value(std::monostate {})
    {
    }
    SqlValue(std::integral auto number)
        : m_value(static_cast<std::int64_t>(number))
    {
    }
    SqlValue(double number)
        : m_value(number)
    {
    }
    SqlValue(std::string_view text)
        : m_value(text)
    {
    }
    SqlValue(std::string const& text)
        : m_value(std::string_view(text))
    {
    }
    SqlValue(char const* text)
        : m_value(std::string_view(text))
    {
    }
    SqlValue(ByteView bytes)
        : m_value(bytes)
    {
    }
    SqlValue(Bytes const& bytes)
        : m_value(ByteView(bytes))
    {
    }
    SqlValue(Bytes32 const& bytes)
        : m_value(ByteView(bytes))
    {
    }
    template<typename T>
    SqlValue(std::optional<T> const& value)
        : SqlValue(value ? SqlValue(*value) : SqlValue(std::nullopt))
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
    Parameters(std::initializer_list<SqlValue> values)
        : m_values(values.begin(), values.size())
    {
    }
    Parameters(std::vector<SqlValue> const& values)
        : m_values(values)
    {
    }

    std::span<SqlValue const> values() const { return m_values; }

private:
    std::span<SqlValue const> m_values;
};

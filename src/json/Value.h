#pragma once

#include <concepts>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace json {

// A parsed JSON value: the arguments of a command, and whatever a record keeps without looking into it. An object holds
// its members in ascending byte order of their keys; of two equal keys in a text the last one counts.
class Value {
public:
    using Array = std::vector<Value>;
    using Object = std::map<std::string, Value, std::less<>>;

    Value() = default; // null
    Value(bool value)
        : m_value(value)
    {
    }
    template<std::integral Integer>
    Value(Integer value)
    {
        if (std::cmp_less(value, 0))
            m_value = static_cast<std::int64_t>(value);
        else
            m_value = static_cast<std::uint64_t>(value);
    }
    Value(double value)
        : m_value(value)
    {
    }
    Value(std::string value)
        : m_value(std::move(value))
    {
    }
    Value(std::string_view value)
        : m_value(std::string(value))
    {
    }
    Value(char const* value)
        : m_value(std::string(value))
    {
    }
    Value(Array value)
        : m_value(std::move(value))
    {
    }
    Value(Object value)
        : m_value(std::move(value))
    {
    }

    bool is_null() const { return std::holds_alternative<std::monostate>(m_value); }

    // The held bool, std::uint64_t (a whole number from 0), std::int64_t (a negative whole number), double, std::string,
    // Array or Object, or null when the value is something else.
    template<typename T>
    T const* get() const { return std::get_if<T>(&m_value); }
    template<typename T>
    T* get() { return std::get_if<T>(&m_value); }

    // The member of an object, or null when there is none or the value is no object.
    Value const* find(std::string_view key) const
    {
        auto const* object = get<Object>();
        if (!object)
            return nullptr;
        auto member = object->find(key);
        return member == object->end() ? nullptr : &member->second;
    }

    // Calls the visitor with what is held, std::monostate for null.
    template<typename Visitor>
    decltype(auto) visit(Visitor&& visitor) const { return std::visit(std::forward<Visitor>(visitor), m_value); }

    bool operator==(Value const&) const = default;

private:
    std::variant<std::monostate, bool, std::uint64_t, std::int64_t, double, std::string, Array, Object> m_value;
};

}

#pragma once

#include <cstdlib>

#include "base/Bytes.h"
#include "json/Record.h"

// What the fuzzers share. Most of them take something good and change it as their input says, so that more of it is read than a
// first byte that is wrong.

inline void check(bool holds)
{
    if (!holds)
        std::abort();
}

// What the input says next, or 0 behind its end.
class Changes {
public:
    explicit Changes(ByteView input)
        : m_input(input)
    {
    }

    bool is_empty() const { return m_input.empty(); }
    ByteView rest() const { return m_input; }

    std::uint8_t next()
    {
        if (m_input.empty())
            return 0;
        auto const byte = m_input[0];
        m_input = m_input.subspan(1);
        return byte;
    }
    // A number below the count, which is not 0.
    std::size_t pick(std::size_t count)
    {
        std::size_t number = next();
        if (count > 0x100)
            number = number << 8 | next();
        if (count > 0x10000)
            number = number << 8 | next();
        return number % count;
    }

private:
    ByteView m_input;
};

inline void change_bytes(auto& bytes, Changes& changes)
{
    while (!changes.is_empty() && !bytes.empty()) {
        auto const place = changes.pick(bytes.size());
        bytes[place] = static_cast<std::remove_cvref_t<decltype(bytes[0])>>(changes.next());
    }
}

namespace detail {

inline void list_values(json::Value& value, std::vector<json::Value*>& found)
{
    found.push_back(&value);
    if (auto* array = value.get<json::Value::Array>()) {
        for (auto& element : *array)
            list_values(element, found);
    } else if (auto* object = value.get<json::Value::Object>()) {
        for (auto& [_, member] : *object)
            list_values(member, found);
    }
}

inline void remove_one(json::Value& value, Changes& changes)
{
    auto* array = value.get<json::Value::Array>();
    auto* object = value.get<json::Value::Object>();
    if (array && !array->empty())
        array->erase(array->begin() + static_cast<std::ptrdiff_t>(changes.pick(array->size())));
    else if (object && !object->empty())
        object->erase(std::next(object->begin(), static_cast<std::ptrdiff_t>(changes.pick(object->size()))));
}

}

// Puts values in places where nobody expects them, each of them one that a reader may take for right.
inline void change_json(json::Value& document, Changes& changes)
{
    static json::Value::Array const values {
        {}, false, true, 0, 1, 2, -1, 0x7fffffff, 0x80000000, 0xffffffff, 0x100000000, INT64_MAX, UINT64_MAX, 0.5, 1e300,
        "", " ", "0", "1", "-1", "00000000-0000-0000-0000-000000000000", "0001-01-01T00:00:00+14:00", "9999-12-31T23:59:59-14:00", "2026-02-30", "24:00",
        std::string(64, 'f'), std::string(5000, 'a'), "Ё\u0301\U0001F40E", json::Value::Array {}, json::Value::Object {}
    };
    while (!changes.is_empty()) {
        std::vector<json::Value*> found;
        detail::list_values(document, found);
        auto& changed = *found[changes.pick(found.size())];
        auto const what = changes.pick(values.size() + 3);
        if (what < values.size())
            changed = values[what];
        else if (what == values.size())
            detail::remove_one(changed, changes);
        else if (auto const other = *found[changes.pick(found.size())]; what == values.size() + 1)
            changed = other;
        else if (auto* array = changed.get<json::Value::Array>())
            array->push_back(other);
    }
}

#pragma once

#include <map>

#include "json/Type.h"

namespace json {

// The types of records in TypeScript, for the page. A record keeps its name there, without the word Desktop with which
// most begin. The types are those of what is written: an optional is there as null, and is given so by the page too.
class TypeScript {
public:
    // The type of such a value. The records in it are declared.
    template<typename T>
    std::string name()
    {
        if constexpr (std::same_as<T, bool>)
            return "boolean";
        else if constexpr (std::is_arithmetic_v<T>)
            return "number";
        else if constexpr (std::same_as<T, std::string> || std::same_as<T, Uuid> || std::same_as<T, Decimal>)
            return "string";
        else if constexpr (std::same_as<T, ErrorCode>)
            return "ErrorCode";
        else if constexpr (requires { type_name(T {}); }) // for an enumeration that would be long in many places
            return declare(type_name(T {}), spellings(T {}));
        else if constexpr (HasSpellings<T>)
            return one_of(spellings(T {}));
        else if constexpr (HasTable<T>)
            return declare(table_of<T>());
        else if constexpr (HasVariants<T>)
            return declare(T::variants);
        else if constexpr (IsOptional<T>)
            return name<typename T::value_type>() + " | null";
        else if constexpr (requires { typename T::value_type; })
            return list_of(name<typename T::value_type>());
        else if constexpr (requires { std::tuple_size<T>::value; })
            return tuple_of<T>(std::make_index_sequence<std::tuple_size_v<T>>());
        else
            return "unknown";
    }

    // The types of what was named, and ErrorCode.
    std::string declarations() const;

private:
    static std::string one_of(std::span<std::string_view const> names);
    static std::string list_of(std::string element);
    std::string declare(std::string_view enumeration, std::span<std::string_view const> names);
    std::string declare(Table const&);
    std::string declare(Variants const&);
    std::string members(Table const&, std::string_view separator);

    template<typename T, std::size_t... index>
    std::string tuple_of(std::index_sequence<index...>)
    {
        std::string text;
        ((text += index == 0 ? "[" : ", ", text += name<std::tuple_element_t<index, T>>()), ...);
        return text + "]";
    }

    // By name and by what they describe. Two records of one name are both declared, which no build of the page accepts.
    std::map<std::pair<std::string, void const*>, std::string> m_declarations;
};

// What a codec of its own writes is not known here.
template<typename T, typename Codec>
std::string name_in(TypeScript& types)
{
    if constexpr (std::derived_from<Codec, Type<T>>)
        return types.name<T>();
    else
        return "unknown";
}

}

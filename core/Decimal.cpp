/*
 * Converts decimal text to a whole count of thousandths and back with integers alone, so no binary
 * rounding enters; text that breaks the format or the range gives an empty optional.
 */
#include "core/Decimal.h"

#include <fmt/format.h>

#include "base/Text.h"

std::optional<Decimal> Decimal::parse(std::string_view text)
{
    text = trim(text);
    bool is_negative = text.starts_with('-');
    if (is_negative || text.starts_with('+'))
        text.remove_prefix(1);

    auto point = text.find_first_of(".,");
    auto integer_part = text.substr(0, point);
    auto fraction_part = point == std::string_view::npos ? std::string_view {} : text.substr(point + 1);
    // A lone sign or point is refused, but "5." and ".5" pass.
    if ((integer_part.empty() && fraction_part.empty()) || fraction_part.size() > 3)
        return {};

    auto append_digit = [](std::int64_t& value, char character) {
        return character >= '0' && character <= '9'
            && !__builtin_mul_overflow(value, 10, &value)
            && !__builtin_add_overflow(value, character - '0', &value);
    };
    std::int64_t value = 0;
    for (char character : integer_part) {
        if (!append_digit(value, character))
            return {};
    }
    // Missing places are filled with zeros, so "7.5" grows as 7, 75, 750, 7500.
    for (std::size_t i = 0; i < 3; ++i) {
        if (!append_digit(value, i < fraction_part.size() ? fraction_part[i] : '0'))
            return {};
    }
    return Decimal { is_negative ? -value : value };
}

std::string Decimal::to_string() const
{
    // Negating after the cast is defined even for the lowest value. The sign is printed apart
    // because -500 / 1000 is 0 and would lose it.
    auto magnitude = thousandths < 0 ? -static_cast<std::uint64_t>(thousandths) : static_cast<std::uint64_t>(thousandths);
    return fmt::format("{}{}.{:03}", thousandths < 0 ? "-" : "", magnitude / 1000, magnitude % 1000);
}

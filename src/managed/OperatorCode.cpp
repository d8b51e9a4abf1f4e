/*
 * Brings typed operator codes into one canonical form and works out the wait after repeated
 * failures.
 */
#include "managed/OperatorCode.h"

#include <algorithm>

#include "base/Text.h"
#include "managed/TrustedClock.h"

static constexpr json::Field attempt_fields[] {
    json::field<&CodeAttempts::failures>("failures"),
    json::field<&CodeAttempts::next_at>("next_at"),
};
json::Table const CodeAttempts::fields { "Attempts", json::closed, attempt_fields };

std::optional<OperatorCode> OperatorCode::parse(std::string_view typed)
{
    std::string text(trim(typed));
    if (text.size() == 19) {
        // Going from right to left keeps the remaining positions valid after each erase.
        for (auto hyphen : { 14, 9, 4 }) {
            if (text[hyphen] != '-')
                return {};
            text.erase(hyphen, 1);
        }
    }
    OperatorCode code;
    if (text.size() != code.symbols.size())
        return {};
    std::ranges::transform(text, code.symbols.begin(), [](char letter) { return 'a' <= letter && letter <= 'z' ? letter - 'a' + 'A' : letter; });
    if (code.text().find_first_not_of(alphabet) != text.npos)
        return {};
    return code;
}

void CodeAttempts::count_failure(std::uint64_t now)
{
    constexpr std::uint32_t first_wait = 5;

    // At the greatest value the sum wraps to 0, and max then keeps the old count.
    failures = std::max(failures, failures + 1);
    // The fifth failure waits 1 << 0 = 1 second, the sixth 2, the eleventh and later 64.
    if (failures >= first_wait)
        next_at = later_by(now, std::uint64_t { 1 } << std::min(failures - first_wait, greatest_power));
}

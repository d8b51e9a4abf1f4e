/*
 * Tests two helpers for lists: one collects the results of a function until it first fails, the
 * other sorts by several members in turn.
 */
#include <gtest/gtest.h>

#include <map>

#include "base/Collect.h"

TEST(Collect, StopsAtTheFirstFailure)
{
    std::vector const numbers { 1, 2, 3, 4, 5, 6 };
    int looked_at = 0;
    auto odd_ones_before = [&](int end) {
        return collect_all_or_first_failure(numbers, [&, end](int number) -> Result<std::optional<int>> {
            ++looked_at;
            if (number == end)
                return fail(ErrorCode::draw_stale);
            if (number % 2 == 0)
                return std::nullopt;
            return number;
        });
    };
    // 7 is not among the numbers, so nothing fails and the even ones, answered with nullopt, are
    // skipped.
    EXPECT_EQ(odd_ones_before(7).value(), (std::vector { 1, 3, 5 }));
    looked_at = 0;
    EXPECT_EQ(odd_ones_before(4).error(), ErrorCode::draw_stale);
    EXPECT_EQ(looked_at, 4);

    // A later pair replaces an earlier one with the same key; a plain map insert would have kept 1
    // and 2.
    auto last_of_each = collect_all_or_first_failure<std::map<bool, int>>(numbers, [](int number) -> Result<std::pair<bool, int>> { return std::pair(number % 2 == 0, number); });
    EXPECT_EQ(last_of_each.value(), (std::map<bool, int> { { false, 5 }, { true, 6 } }));
}

TEST(Collect, SortsByBytesWithAbsentKeysFirst)
{
    struct Entry {
        std::string name;
        std::optional<int> order {};
        int id { 0 };
    };
    std::vector<Entry> entries { { "ё" }, { "Б", 1, 1 }, { "Б", 1, 2 }, { "Б" }, { "а" }, { "Ё" }, { "Z" }, { "Бв" }, { "я" } };
    // In UTF-8, Ё is D0 81 and comes before Б, D0 91, while ё is D1 91 and follows я, D1 8F.
    // Entries equal in both keys keep their order, as Б1 and Б2 do.
    sort_by(entries, &Entry::name, &Entry::order);
    std::string order;
    for (auto const& entry : entries)
        order += entry.name + std::to_string(entry.id) + ' ';
    EXPECT_EQ(order, "Z0 Ё0 Б0 Б1 Б2 Бв0 а0 я0 ё0 ");
}

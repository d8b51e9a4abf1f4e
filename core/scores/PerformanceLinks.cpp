/*
 * Checks that the entries linked to a performance may stand together and that the anchor is one of
 * them, then answers with their ids. A single entry passes whatever its class or kind.
 */
#include "core/scores/PerformanceLinks.h"

#include <algorithm>

static bool make_one_performance(std::vector<EntryLink> const& entries)
{
    // With no entries the size is not 1 either, so an empty list is refused.
    if (entries.size() != 2)
        return entries.size() == 1;
    auto const& first = entries.front();
    auto const& second = entries.back();
    return first.entry_id != second.entry_id && first.class_id != second.class_id && first.is_team != second.is_team;
}

RuleResult<PerformanceLinkResponse> check_performance_links(PerformanceLinkRequest const& request)
{
    if (request.performance_schema_version != 1)
        return fail(RuleError::unsupported_version("performance_schema_version", "Поддерживается версия схемы связей выступления 1"));

    PerformanceLinkResponse response;
    std::ranges::transform(request.entries, std::back_inserter(response.entry_ids), &EntryLink::entry_id);
    // The binary search for the anchor below depends on this order.
    std::ranges::sort(response.entry_ids);
    if (!make_one_performance(request.entries) || !std::ranges::binary_search(response.entry_ids, request.anchor_entry_id)) {
        return fail(RuleError::field("entries", "ambiguous_performance_entries",
            "Общий выход поддерживает одиночную заявку либо одну личную и одну командную; состав связей неоднозначен"));
    }
    return response;
}

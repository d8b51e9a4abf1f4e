#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "base/Uuid.h"
#include "core/RuleError.h"

// A performance carries one entry of the roster. A joint start carries two: one of an individual class and one of a team
// class, ridden as one performance.

struct EntryLink {
    Uuid entry_id;
    Uuid class_id;
    bool is_team { false };
};

struct PerformanceLinkRequest {
    Uuid anchor_entry_id; // one of the linked entries
    std::vector<EntryLink> entries;
    std::uint32_t performance_schema_version { 1 };
};

struct PerformanceLinkResponse {
    std::vector<Uuid> entry_ids; // ascending
    std::string core_version { ::core_version };
    std::uint32_t performance_schema_version { 1 };
};

RuleResult<PerformanceLinkResponse> check_performance_links(PerformanceLinkRequest const&);

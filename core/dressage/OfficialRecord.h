#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>

#include "core/RuleError.h"

namespace dressage {

// Why a performance is not ranked. The judges give one of the last three; errors of course follow from their number.
struct SchemeErrors {
    std::uint32_t count { 0 };

    bool operator==(SchemeErrors const&) const = default;
};
struct Retired {
    bool operator==(Retired const&) const = default;
};
struct VeterinaryRejection {
    bool operator==(VeterinaryRejection const&) const = default;
};
struct Other {
    bool operator==(Other const&) const = default;
};
using Elimination = std::variant<SchemeErrors, Retired, VeterinaryRejection, Other>;

// What the judges decided about the performance as a whole.
enum class Disposition : std::uint8_t {
    Score,
    Eliminated,
    Withdrawn,
};

constexpr std::array<std::string_view, 3> spellings(Disposition)
{
    return { "score", "eliminated", "withdrawn" };
}

// The joint record of the judges on one performance.
struct OfficialRecord {
    bool paper_confirmed { false }; // The operator has transferred the whole paper protocol.
    Disposition disposition { Disposition::Score };
    std::optional<Elimination> reason;
    std::uint32_t scheme_errors { 0 };
    std::uint32_t technical_errors { 0 };

    bool operator==(OfficialRecord const&) const = default;
};

struct OfficialRecordResponse {
    std::string core_version { ::core_version };
    bool paper_confirmed { false };
};

// A performance that is not scored needs a reason, and a scored one must have none.
RuleResult<OfficialRecordResponse> check_official_record_request(OfficialRecord const&);

}

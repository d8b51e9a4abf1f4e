/*
 * Gives the answers of the dressage and jumping rules their JSON form, by tables that pair a key
 * with a member of the record. Most of it is plain field lists; the dressage elimination is a
 * variant, so it takes a detour through a wrapper that adds a tag, and its read and write go
 * through that same wrapper. The quoted names are the keys under which results are stored and read
 * back for reports, so a renamed key no longer matches the results already saved.
 */
#include "results/Calculation.h"

// An explicit specialisation has to be declared before the first use that would instantiate the
// template, so this one stands ahead of the variants that name SchemeErrors.
template<>
struct json::TableOf<dressage::SchemeErrors> {
    static Table const fields;
};
static constexpr json::Field scheme_errors_fields[] {
    json::field<&dressage::SchemeErrors::count>("count"),
};
// Open, where the other tables here are closed: this record is written as one alternative of
// EliminationDto and does not stand on its own.
json::Table const json::TableOf<dressage::SchemeErrors>::fields { "EliminationDto::SchemeErrors", open, scheme_errors_fields };

namespace {

// The rules keep the reason as a bare variant; in JSON it is tagged.
struct EliminationDto {
    dressage::Elimination reason;

    static json::Variants const variants;
};
// One tag for each alternative that the variant is to carry, kept in the member "reason". A new
// alternative of dressage::Elimination needs its line here, or it has no tag to be stored under.
constexpr json::Variant elimination_variants[] {
    json::variant<&EliminationDto::reason, dressage::SchemeErrors>("scheme_errors"),
    json::variant<&EliminationDto::reason, dressage::Retired>("retired"),
    json::variant<&EliminationDto::reason, dressage::VeterinaryRejection>("veterinary_rejection"),
    json::variant<&EliminationDto::reason, dressage::Other>("other"),
};
json::Variants const EliminationDto::variants { "EliminationDto", "reason", elimination_variants };

}

// Reads into a local wrapper first and assigns at the end, so a node that fails to read leaves the
// caller's reason as it was.
json::Result<> json::Type<dressage::Elimination>::read(Node const& node, dressage::Elimination& reason)
{
    EliminationDto dto;
    TRY(Type<EliminationDto>::read(node, dto));
    reason = dto.reason;
    return {};
}

// Wraps the bare reason for the length of the call, so that the tag written is the one that read
// expects.
void json::Type<dressage::Elimination>::write(std::string& out, dressage::Elimination const& reason)
{
    Type<EliminationDto>::write(out, { reason });
}

static constexpr json::Field judge_fields[] {
    json::field<&dressage::JudgeResponse::judge>("judge"),
    json::field<&dressage::JudgeResponse::position>("position"),
    json::field<&dressage::JudgeResponse::raw_points>("raw_points"),
    json::field<&dressage::JudgeResponse::percentage_before_penalties>("percentage_before_penalties").present(),
    json::field<&dressage::JudgeResponse::percentage>("percentage").present(),
};
json::Table const json::TableOf<dressage::JudgeResponse>::fields { "JudgeResponse", closed, judge_fields };

// The profile's id and version and the version of the core are stored beside the numbers, so a
// saved result still tells by which rules it was computed.
static constexpr json::Field dressage_fields[] {
    json::field<&dressage::ComputeResponse::profile_id>("profile_id"),
    json::field<&dressage::ComputeResponse::profile_version>("profile_version"),
    json::field<&dressage::ComputeResponse::status>("status"),
    json::field<&dressage::ComputeResponse::reason>("reason").present(),
    json::field<&dressage::ComputeResponse::mean_score_before_penalties>("mean_score_before_penalties").present(),
    json::field<&dressage::ComputeResponse::max_mean_score>("max_mean_score"),
    json::field<&dressage::ComputeResponse::final_percentage>("final_percentage").present(),
    json::field<&dressage::ComputeResponse::median_percentage>("median_percentage").present(),
    json::field<&dressage::ComputeResponse::total_penalty>("total_penalty").present(),
    json::field<&dressage::ComputeResponse::judges>("judges"),
    json::field<&dressage::ComputeResponse::core_version>("core_version"),
};
json::Table const json::TableOf<dressage::ComputeResponse>::fields { "ComputeResponse", closed, dressage_fields };

static constexpr json::Field phase_fields[] {
    json::field<&jumping::PhaseOutcome::elapsed>("elapsed").present(),
    json::field<&jumping::PhaseOutcome::time_allowed>("time_allowed"),
    json::field<&jumping::PhaseOutcome::time_limit>("time_limit"),
    json::field<&jumping::PhaseOutcome::obstacle_faults>("obstacle_faults"),
    json::field<&jumping::PhaseOutcome::time_faults>("time_faults").present(),
    json::field<&jumping::PhaseOutcome::total_faults>("total_faults").present(),
};
json::Table const json::TableOf<jumping::PhaseOutcome>::fields { "PhaseOutcome", closed, phase_fields };

// Unlike its dressage namesake this is a plain record of a phase and a reason, so a table is
// enough and no tag is needed.
static constexpr json::Field elimination_fields[] {
    json::field<&jumping::Elimination::phase>("phase").present(),
    json::field<&jumping::Elimination::reason>("reason"),
};
json::Table const json::TableOf<jumping::Elimination>::fields { "Elimination", closed, elimination_fields };

static constexpr json::Field jumping_fields[] {
    json::field<&jumping::Response::schema_version>("schema_version"),
    json::field<&jumping::Response::core_version>("core_version"),
    json::field<&jumping::Response::table>("table"),
    json::field<&jumping::Response::route>("route"),
    json::field<&jumping::Response::timing>("timing"),
    json::field<&jumping::Response::status>("status"),
    json::field<&jumping::Response::phases>("phases"),
    json::field<&jumping::Response::eliminations>("eliminations"),
    json::field<&jumping::Response::total_faults>("total_faults").present(),
    json::field<&jumping::Response::ranking_time>("ranking_time").present(),
};
json::Table const json::TableOf<jumping::Response>::fields { "Response", closed, jumping_fields };

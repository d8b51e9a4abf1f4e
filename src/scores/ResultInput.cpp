/*
 * Describes the JSON form of the input for one performance by tying struct members to their keys
 * in static tables. The tables nest: the variants at the end choose between two protocols, whose
 * tables lead on to sheets with marks and an official record, or to phases and a decision.
 */
#include "scores/ResultInput.h"

static constexpr json::Field mark_fields[] {
    // The key is a string of its own: renaming the member leaves the JSON as it is, while changing
    // the string changes the format.
    json::field<&DesktopResultMark::element_id>("elementId"),
    json::field<&DesktopResultMark::mark>("mark"),
};
json::Table const DesktopResultMark::fields { "DesktopResultMark", json::closed, mark_fields };

// A sheet names the judge's assignment, not the person. saved_marks_by_slot finds the person
// through the program's judging.
static constexpr json::Field sheet_fields[] {
    json::field<&DesktopResultSheet::assignment_id>("assignmentId"),
    json::field<&DesktopResultSheet::marks>("marks"),
};
json::Table const DesktopResultSheet::fields { "DesktopResultSheet", json::closed, sheet_fields };

// The error counts are plain numbers that start at 0, so only the absence of the whole record can
// say that nothing was entered.
static constexpr json::Field record_fields[] {
    json::field<&DesktopDressageRecord::disposition>("disposition"),
    json::field<&DesktopDressageRecord::reason>("reason"),
    json::field<&DesktopDressageRecord::scheme_errors>("schemeErrors"),
    json::field<&DesktopDressageRecord::technical_errors>("technicalErrors"),
};
json::Table const DesktopDressageRecord::fields { "DesktopDressageRecord", json::closed, record_fields };

// All five members are optional, so a phase with nothing entered can still hold its place in the
// list of phases.
static constexpr json::Field phase_fields[] {
    json::field<&DesktopJumpPhase::elapsed>("elapsed"),
    json::field<&DesktopJumpPhase::knockdowns>("knockdowns"),
    json::field<&DesktopJumpPhase::water_faults>("waterFaults"),
    json::field<&DesktopJumpPhase::disobediences>("disobediences"),
    json::field<&DesktopJumpPhase::fallen>("fallen"),
};
json::Table const DesktopJumpPhase::fields { "DesktopJumpPhase", json::closed, phase_fields };

// The reason is free text here, unlike the dressage record's, which is one of three spellings.
static constexpr json::Field decision_fields[] {
    json::field<&DesktopJumpDecision::disposition>("disposition"),
    json::field<&DesktopJumpDecision::reason>("reason"),
};
json::Table const DesktopJumpDecision::fields { "DesktopJumpDecision", json::closed, decision_fields };

static constexpr json::Field dressage_fields[] {
    json::field<&DesktopResultInput::Dressage::sheets>("sheets"),
    json::field<&DesktopResultInput::Dressage::official_record>("officialRecord"),
};
json::Table const DesktopResultInput::Dressage::fields { "variant DesktopResultInput::Dressage", json::closed, dressage_fields };

static constexpr json::Field show_jumping_fields[] {
    json::field<&DesktopResultInput::ShowJumping::phases>("phases"),
    json::field<&DesktopResultInput::ShowJumping::decision>("decision"),
};
json::Table const DesktopResultInput::ShowJumping::fields { "variant DesktopResultInput::ShowJumping", json::closed, show_jumping_fields };

// The value under "discipline" tells which alternative protocol holds, so a further alternative
// would need a spelling of its own here.
static constexpr json::Variant input_variants[] {
    json::variant<&DesktopResultInput::protocol, DesktopResultInput::Dressage>("dressage"),
    json::variant<&DesktopResultInput::protocol, DesktopResultInput::ShowJumping>("show_jumping"),
};
json::Variants const DesktopResultInput::variants { "DesktopResultInput", "discipline", input_variants };

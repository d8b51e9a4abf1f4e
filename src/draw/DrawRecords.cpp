/*
 * Binds the members of the draw records to their names in JSON, one table for each record type.
 * The store writes a saved draw through these tables and reads it back from its sealed form, and
 * the preview token is a hash of text written through them. A renamed field therefore touches
 * stored revisions and tokens as well as the page. The arrays are constexpr, so they are ready
 * before any table is constructed at run time.
 */
#include "draw/DrawRecords.h"

// The export passes the breaks on through this table, so these two names are part of the exported
// document as well.
static constexpr json::Field draw_break_fields[] {
    json::field<&DesktopDrawBreak::after_position>("afterPosition"),
    json::field<&DesktopDrawBreak::duration_seconds>("durationSeconds"),
};
json::Table const DesktopDrawBreak::fields { "DesktopDrawBreak", json::closed, draw_break_fields };

// The export does not use this form for the schedule: it writes its own object, with the first
// start in UTC in place of startTime.
static constexpr json::Field draw_schedule_fields[] {
    json::field<&DesktopDrawSchedule::start_time>("startTime"),
    json::field<&DesktopDrawSchedule::duration_seconds>("durationSeconds"),
    json::field<&DesktopDrawSchedule::breaks>("breaks"),
};
json::Table const DesktopDrawSchedule::fields { "DesktopDrawSchedule", json::closed, draw_schedule_fields };

// All six fields enter the preview token, expectedRevision included.
static constexpr json::Field draw_proposal_fields[] {
    json::field<&DesktopDrawProposal::expected_revision>("expectedRevision"),
    json::field<&DesktopDrawProposal::min_rider_gap>("minRiderGap"),
    json::field<&DesktopDrawProposal::min_horse_gap>("minHorseGap"),
    json::field<&DesktopDrawProposal::schedule>("schedule"),
    json::field<&DesktopDrawProposal::order>("order"),
    json::field<&DesktopDrawProposal::seed>("seed"),
};
json::Table const DesktopDrawProposal::fields { "DesktopDrawProposal", json::closed, draw_proposal_fields };

// Of these the export takes over only performanceId and startsAt, in objects of its own.
static constexpr json::Field draw_item_fields[] {
    json::field<&DesktopDrawItem::performance_id>("performanceId"),
    json::field<&DesktopDrawItem::position>("position"),
    json::field<&DesktopDrawItem::start_number>("startNumber"),
    json::field<&DesktopDrawItem::starts_at>("startsAt"),
};
json::Table const DesktopDrawItem::fields { "DesktopDrawItem", json::closed, draw_item_fields };

// Which optional fields are filled depends on the source. A preview sets seed and uniform for a
// generated list and leaves both empty for a manual one; it sets coreVersion for either, and never
// importedRevision.
static constexpr json::Field draw_list_fields[] {
    json::field<&DesktopDrawList::source>("source"),
    json::field<&DesktopDrawList::items>("items"),
    json::field<&DesktopDrawList::imported_revision>("importedRevision"),
    json::field<&DesktopDrawList::seed>("seed"),
    json::field<&DesktopDrawList::uniform>("uniform"),
    json::field<&DesktopDrawList::finishes_at>("finishesAt"),
    json::field<&DesktopDrawList::core_version>("coreVersion"),
};
json::Table const DesktopDrawList::fields { "DesktopDrawList", json::closed, draw_list_fields };

// The text that is sealed in the database. The revision is also a column of its row, and reading
// compares the two.
static constexpr json::Field saved_draw_fields[] {
    json::field<&DesktopSavedDraw::revision>("revision"),
    json::field<&DesktopSavedDraw::proposal>("proposal"),
    json::field<&DesktopSavedDraw::list>("list"),
    json::field<&DesktopSavedDraw::token>("token"),
    json::field<&DesktopSavedDraw::reason>("reason"),
};
json::Table const DesktopSavedDraw::fields { "DesktopSavedDraw", json::closed, saved_draw_fields };

// The proposal and the token must come back unchanged with the save, which makes the preview again
// from the one and compares it with the other.
static constexpr json::Field draw_preview_fields[] {
    json::field<&DesktopDrawPreview::proposal>("proposal"),
    json::field<&DesktopDrawPreview::list>("list"),
    json::field<&DesktopDrawPreview::token>("token"),
};
json::Table const DesktopDrawPreview::fields { "DesktopDrawPreview", json::closed, draw_preview_fields };

static constexpr json::Field draw_row_fields[] {
    json::field<&DesktopDrawRow::performance_id>("performanceId"),
    json::field<&DesktopDrawRow::entry_ids>("entryIds"),
    json::field<&DesktopDrawRow::start_number>("startNumber"),
};
json::Table const DesktopDrawRow::fields { "DesktopDrawRow", json::closed, draw_row_fields };

// The list and the settings use the tables above, so a change there also changes what is said of a
// confirmed order.
static constexpr json::Field confirmed_fields[] {
    json::field<&DesktopConfirmedDraw::revision>("revision"),
    json::field<&DesktopConfirmedDraw::list>("list"),
    json::field<&DesktopConfirmedDraw::settings>("settings"),
    json::field<&DesktopConfirmedDraw::is_own>("isOwn").or_default().left_out(),
};
json::Table const DesktopConfirmedDraw::fields { "DesktopConfirmedDraw", json::closed, confirmed_fields };

static constexpr json::Field office_fields[] {
    json::field<&DesktopOfficeDraw::in_force>("inForce"),
    json::field<&DesktopOfficeDraw::overrules_saved>("overrulesSaved"),
    json::field<&DesktopOfficeDraw::has_coordinated>("hasCoordinated"),
    json::field<&DesktopOfficeDraw::is_restored>("isRestored").or_default().left_out(),
};
json::Table const DesktopOfficeDraw::fields { "DesktopOfficeDraw", json::closed, office_fields };

// With only an imported list, revision is 0 and current is filled, while settings stay empty, as
// they belong to a saved list.
static constexpr json::Field program_draw_fields[] {
    json::field<&DesktopProgramDraw::revision>("revision"),
    json::field<&DesktopProgramDraw::rows>("rows"),
    json::field<&DesktopProgramDraw::current>("current"),
    json::field<&DesktopProgramDraw::settings>("settings"),
    json::field<&DesktopProgramDraw::office>("office").left_out(),
};
json::Table const DesktopProgramDraw::fields { "DesktopProgramDraw", json::closed, program_draw_fields };

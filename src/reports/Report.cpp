/*
 * Lists, for each report structure, which member is stored under which JSON key, and builds the
 * structure's table from that list. The member pointers are checked by the compiler but the key
 * texts are not, so renaming a member leaves its key as it was. A new member needs an entry here,
 * since the tables are given nothing else to go by.
 */
#include "reports/Report.h"

static constexpr json::Field selection_fields[] {
    json::field<&DesktopReportSelection::kind>("kind"),
    json::field<&DesktopReportSelection::program_id>("programId"),
    json::field<&DesktopReportSelection::class_id>("classId"),
};
json::Table const DesktopReportSelection::fields { "DesktopReportSelection", json::closed, selection_fields };

static constexpr json::Field column_fields[] {
    json::field<&DesktopReportColumn::heading>("heading"),
    json::field<&DesktopReportColumn::group>("group"),
    json::field<&DesktopReportColumn::width>("width"),
};
json::Table const DesktopReportColumn::fields { "DesktopReportColumn", json::closed, column_fields };

// The cells hold only printed text; the other keys tie the row to its data. One row may stand for
// several entries, and the performance and the revision are each optional on their own.
static constexpr json::Field row_fields[] {
    json::field<&DesktopReportRow::cells>("cells"),
    json::field<&DesktopReportRow::entry_ids>("entryIds"),
    json::field<&DesktopReportRow::performance_id>("performanceId"),
    json::field<&DesktopReportRow::result_revision>("resultRevision"),
};
json::Table const DesktopReportRow::fields { "DesktopReportRow", json::closed, row_fields };

static constexpr json::Field section_fields[] {
    json::field<&DesktopReportSection::heading>("heading"),
    json::field<&DesktopReportSection::program_id>("programId"),
    json::field<&DesktopReportSection::class_id>("classId"),
    json::field<&DesktopReportSection::judging_revision_id>("judgingRevisionId"),
    json::field<&DesktopReportSection::notes>("notes"),
    json::field<&DesktopReportSection::columns>("columns"),
    json::field<&DesktopReportSection::rows>("rows"),
};
json::Table const DesktopReportSection::fields { "DesktopReportSection", json::closed, section_fields };

// Only mark and sheet_heading are marked with a default and as left out, so they are the two keys
// that a reader of the JSON may find missing.
static constexpr json::Field document_fields[] {
    json::field<&DesktopReportDocument::kind>("kind"),
    json::field<&DesktopReportDocument::title>("title"),
    json::field<&DesktopReportDocument::headings>("headings"),
    json::field<&DesktopReportDocument::warnings>("warnings"),
    json::field<&DesktopReportDocument::preliminary>("preliminary"),
    json::field<&DesktopReportDocument::mark>("mark").or_default().left_out(),
    json::field<&DesktopReportDocument::sheet_heading>("sheetHeading").or_default().left_out(),
    json::field<&DesktopReportDocument::sections>("sections"),
};
json::Table const DesktopReportDocument::fields { "DesktopReportDocument", json::closed, document_fields };

static constexpr json::Field preview_fields[] {
    json::field<&DesktopReportPreview::token>("token"),
    json::field<&DesktopReportPreview::model>("model"),
};
json::Table const DesktopReportPreview::fields { "DesktopReportPreview", json::closed, preview_fields };

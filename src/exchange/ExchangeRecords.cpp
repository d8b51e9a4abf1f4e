/*
 * Ties the members of the exchange records to their names in JSON, with one table for each record.
 * A member can be renamed freely, but a changed text in quotes changes what the reader of the JSON
 * finds.
 */
#include "exchange/ExchangeRecords.h"

static constexpr json::Field import_fields[] {
    json::field<&DesktopScoreSyncImport::added>("added"),
    json::field<&DesktopScoreSyncImport::duplicates>("duplicates"),
    json::field<&DesktopScoreSyncImport::state>("state"),
};
json::Table const DesktopScoreSyncImport::fields { "DesktopScoreSyncImport", json::closed, import_fields };

// The path already ends in the file name; export_journal fills both from the same published file.
static constexpr json::Field export_fields[] {
    json::field<&DesktopScoreSyncExport::file_name>("fileName"),
    json::field<&DesktopScoreSyncExport::path>("path"),
    json::field<&DesktopScoreSyncExport::operation_count>("operationCount"),
};
json::Table const DesktopScoreSyncExport::fields { "DesktopScoreSyncExport", json::closed, export_fields };

// The header's spellings list the words for the state in the order of the enumerators, so a new
// state needs its word at the same place.
static constexpr json::Field lan_status_fields[] {
    json::field<&DesktopScoreLanStatus::mode>("mode"),
    json::field<&DesktopScoreLanStatus::address>("address"),
    json::field<&DesktopScoreLanStatus::state>("state"),
    json::field<&DesktopScoreLanStatus::received>("received"),
    json::field<&DesktopScoreLanStatus::revision>("revision"),
    json::field<&DesktopScoreLanStatus::last_successful_at>("lastSuccessfulAt"),
    json::field<&DesktopScoreLanStatus::message>("message"),
};
json::Table const DesktopScoreLanStatus::fields { "DesktopScoreLanStatus", json::closed, lan_status_fields };

// Has no mode or address, unlike the status for the local network, and its state can also be
// denied.
static constexpr json::Field web_status_fields[] {
    json::field<&WebExchangeStatus::state>("state"),
    json::field<&WebExchangeStatus::received>("received"),
    json::field<&WebExchangeStatus::revision>("revision"),
    json::field<&WebExchangeStatus::last_successful_at>("lastSuccessfulAt"),
    json::field<&WebExchangeStatus::message>("message"),
};
json::Table const WebExchangeStatus::fields { "WebExchangeStatus", json::closed, web_status_fields };

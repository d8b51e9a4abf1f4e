/*
 * Gives the records of the start order exchange their JSON form: each array pairs members with the
 * names the service uses, and the table built from it describes the record. Records nest by type,
 * so the tables of WebDrawItem and WebDrawRevision also shape the larger replies that hold them.
 */
#include "service/WebDraw.h"

// The strings are the names on the wire, so a C++ member can be renamed freely, but a changed
// string no longer matches the service.
static constexpr json::Field item_fields[] {
    json::field<&WebDrawItem::performance_id>("performanceId"),
    json::field<&WebDrawItem::position>("position"),
    json::field<&WebDrawItem::starts_at>("startsAt"),
};
json::Table const WebDrawItem::fields { "WebDrawItem", json::open, item_fields };

static constexpr json::Field revision_fields[] {
    json::field<&WebDrawRevision::id>("id"),
    json::field<&WebDrawRevision::revision>("revision"),
    json::field<&WebDrawRevision::items>("items"),
};
json::Table const WebDrawRevision::fields { "WebDrawRevision", json::open, revision_fields };

static constexpr json::Field current_fields[] {
    json::field<&CurrentWebDraw::competition_id>("competitionId"),
    json::field<&CurrentWebDraw::program_id>("programId"),
    json::field<&CurrentWebDraw::current>("current"),
    json::field<&CurrentWebDraw::stale>("stale"),
};
json::Table const CurrentWebDraw::fields { "CurrentWebDraw", json::open, current_fields };

static constexpr json::Field preview_fields[] {
    json::field<&WebDrawPreview::program_id>("programId"),
    json::field<&WebDrawPreview::expected_revision>("expectedRevision"),
    json::field<&WebDrawPreview::source_version>("sourceVersion"),
    json::field<&WebDrawPreview::items>("items"),
    json::field<&WebDrawPreview::next_actions>("nextActions"),
};
json::Table const WebDrawPreview::fields { "WebDrawPreview", json::open, preview_fields };

// The conflict and the current start order are optional in a lease, so code that uses one has to
// check both; the preview is a plain member.
static constexpr json::Field leased_fields[] {
    json::field<&LeasedWebDraw::lease_id>("leaseId"),
    json::field<&LeasedWebDraw::expires_at>("expiresAt"),
    json::field<&LeasedWebDraw::conflict_id>("conflictId"),
    json::field<&LeasedWebDraw::current>("current"),
    json::field<&LeasedWebDraw::preview>("preview"),
};
json::Table const LeasedWebDraw::fields { "LeasedWebDraw", json::open, leased_fields };

static constexpr json::Field confirmed_fields[] {
    json::field<&ConfirmedWebDraw::revision>("revision"),
};
json::Table const ConfirmedWebDraw::fields { "ConfirmedWebDraw", json::open, confirmed_fields };

// The decision travels as a word from spellings(WebDrawDecision), "desktop" or "web", whose order
// there must follow the enumeration.
static constexpr json::Field decided_fields[] {
    json::field<&DecidedWebDraw::decision>("decision"),
    json::field<&DecidedWebDraw::decided_web_revision_id>("decidedWebRevisionId"),
};
json::Table const DecidedWebDraw::fields { "DecidedWebDraw", json::open, decided_fields };

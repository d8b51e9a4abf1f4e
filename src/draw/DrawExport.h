#pragma once

#include "draw/DrawStore.h"

// A saved start order for the competition's web service. The document is compact JSON whose objects have their keys in
// ascending order:
//
//     base              {id, revision, sourceVersion} of the order that came with the roster, or null
//     commandId         the same for every export of this revision
//     competitionId, coreVersion, exportId, rosterVersion    of the roster
//     format            "trevalon.desktop-draw"
//     items             [{performanceId, startsAt}], the first start first
//     localRevision     number of the revision
//     programId
//     proposal          {constraints: {minHorseGap, minRiderGap}, kind: "generated", schedule, seed}
//                       or {constraints, kind: "manual", performanceIds, schedule}; the schedule is null or
//                       {breaks: [{afterPosition, durationSeconds}], durationSeconds, startsAt: the first start}
//     schemaVersion     1

// The document of one revision. draw_revision_not_found when there is none of that number, draw_export_unprepared unless
// the organiser had prepared exactly the starts of this list on the web service before the roster was exported.
Result<std::string> export_desktop_draw_package(OpenCompetition&, std::string_view program_id, std::uint32_t revision);

#pragma once

#include "jumping/ProtocolJournal.h"
#include "scores/ScoreJournal.h"

// What other computers have entered, before it gets into the journal: whether it has its place in the open roster, and the
// rules of its program allow it. One operation that doesn't fit refuses them all.

// score_sync_invalid
Result<> check_received_operations(DesktopRoster const&, std::vector<ScoreOperation> const&);
// jumping_sync_invalid, or why the starts of a program can't be collected. A protocol is judged under its own norms of time,
// whatever they are on this computer.
Result<> check_received_operations(DesktopRoster const&, std::vector<JumpingOperation> const&);

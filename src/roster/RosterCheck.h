#pragma once

#include "roster/Roster.h"

// True when the roster is whole and its parts fit together: the form of every identifier, date and time, and each
// reference between programs, classes, entries, performances and imported start orders. The texts that people read are
// free. Does not look at abi_version.
bool is_sound(DesktopRoster const&);

#pragma once

#include "roster/Roster.h"

// True when the roster is whole and its parts fit together: the form of every identifier, date and time, and each
// reference between programs, classes, entries, performances and imported start orders. The texts that people read are
// free. Does not look at abi_version.
bool is_sound(DesktopRoster const&);

// An identifier as rosters write it: 36 characters, lower case. Two of them name the same thing when they are equal.
bool is_canonical_id(std::string_view);

// 1.4.0, 2.0.0-rc.1+7
bool is_semantic_version(std::string_view);

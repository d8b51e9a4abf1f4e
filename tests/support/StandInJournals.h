#pragma once

#include "support/StandInService.h"

// The part of the stand-in service that exchanges marks and protocols. Whoever sends his journal gets everything that others have
// sent for the same roster.
class StandInJournals {
public:
    explicit StandInJournals(StandInService&);

    // With which a program enters an ordinary exchange, and which an account gets for a copy on loan. Good for every roster.
    static inline std::string const code = "tvscore_" + std::string(43, 'A');

private:
    StandInService::Reply exchange(StandInService::Request const&, bool is_of_protocols);

    // By roster and path, each operation once.
    std::map<std::string, std::vector<std::string>> m_operations;
};

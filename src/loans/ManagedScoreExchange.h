#pragma once

#include "loans/WorkingCopy.h"

// What an exchange of the open copy's marks or protocols with the organiser's web service brought.
struct ManagedScoreExchangeResult {
    std::uint64_t received { 0 }; // operations that are new here
    std::uint64_t completed_at { 0 }; // in milliseconds since 1970

    static json::Table const fields;
};

enum class ExchangeStart : std::uint8_t {
    ByHand,
    ByTimer, // of the page, which goes on without an operator
};

// One exchange under the right of the copy and through the account that is signed in. The right is confirmed before anything is sent
// and again before anything is stored. workspace_busy while another exchange runs or the account is in use.
//
// A service that takes no journals under the copy's grant may still do so with a code, as from an ordinary competition. That is tried
// only for an exchange that was started by hand; otherwise it is managed_exchange_upgrade_required.
Result<ManagedScoreExchangeResult> exchange_scores_of_copy(ApplicationState&, std::string const& epoch, JournalExchange const&, ExchangeStart);

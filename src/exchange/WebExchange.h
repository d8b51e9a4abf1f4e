#pragma once

#include "exchange/ExchangeJob.h"
#include "exchange/JournalExchange.h"
#include "roster/CompetitionHandle.h"

// Keeps a journal in step with the organiser's web service, through which offices without a common network exchange theirs. An
// operator enters the address and a code. Every 3 seconds the whole journal goes there, and what the service has comes back.
//
// Failures are shown in the status, and the exchange goes on, ever more seldom. It ends by itself when the service ends the access
// or has another roster.
class WebExchange : public ExchangeJob<WebExchangeStatus> {
public:
    explicit WebExchange(JournalExchange const& journal)
        : m_journal(journal)
    {
    }

    // score_sync_invalid while one runs already, and for an address or a code that can't be one.
    Result<WebExchangeStatus> start(CompetitionHandle, HttpsClient const&, std::string origin, std::string token);

private:
    JournalExchange const& m_journal;
};

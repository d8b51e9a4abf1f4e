#pragma once

#include "loans/WebDrawStore.h"
#include "loans/WorkingCopy.h"

// What the page sees of a program's start order on the organiser's web service.
struct ManagedWebDraw {
    std::optional<WebDrawRevision> current; // as the service last told it
    bool web_stale { false }; // the roster has changed since
    std::optional<WebDrawReview> review; // that waits for a decision, or for the answer to one

    static json::Table const fields;
};

// The exchange of a program's start order between the open copy and the organiser's web service. The operator has a saved local
// revision previewed there, and then decides whose start order stands, or gives the preview up. The local revisions never change.
//
// The answer to a decision may get lost. So the decision is stored before it is sent, and can only be repeated as it was until the
// service has said something definite.
//
// Only one exchange runs at a time: any other is workspace_busy. Whatever does not fit the state of the review is draw_stale.
class ManagedDrawExchange {
public:
    ManagedDrawExchange(ApplicationState& state, std::string const& epoch, Uuid const& program)
        : m_state(state)
        , m_epoch(epoch)
        , m_program(program)
        , m_program_id(program.to_string())
    {
    }

    // What is known here, also while an exchange is under way.
    Result<ManagedWebDraw> show() const;

    Result<ManagedWebDraw> refresh() const;
    Result<ManagedWebDraw> preview(std::uint32_t local_revision) const;
    Result<ManagedWebDraw> confirm(WebDrawAttempt const&) const;
    Result<ManagedWebDraw> release() const;

private:
    struct Request {
        DrawAction action {};
        json::Value::Object body {};
    };
    struct Proposal {
        json::Value document;
        std::uint32_t local_head;
    };

    Result<Proposal> propose(std::uint32_t local_revision) const;
    Result<Request> record_attempt(OpenCompetition&, OfflineGrant const&, WebDrawAttempt const&) const;

    Result<json::Value> ask(ManagedHold, Request) const;
    Result<> store_refusal(std::string_view service_code) const;
    Result<ManagedWebDraw> store(std::function<Result<>(CachedWebDraw&)> const& change) const;

    ApplicationState& m_state;
    std::string const& m_epoch;
    Uuid m_program;
    std::string m_program_id;
};

#pragma once

#include "service/WebDraw.h"
#include "support/StandInOrganiser.h"

// The part of the stand-in service that has start orders of its own. A copy on loan may have one of its orders previewed, which
// leases the program to it, and then confirm that order or keep the service's.
class StandInDraws {
public:
    StandInDraws(StandInService&, StandInOrganiser&);

    // With the start orders that the roster brings.
    void add(DesktopRoster const&);

    // Someone draws the program on the web: the last one starts first.
    void redraw(std::string const& program_id);
    // The time of all leases is over.
    void end_leases();

    std::optional<WebDrawRevision> current(std::string const& program_id) const;

    using Request = StandInService::Request;
    using Reply = StandInService::Reply;

    // Stands between the program and the service, if there is one: it may lose a request or its reply, or carry it out later.
    std::function<Reply(Request const&, std::function<Reply()> const& carry_out)> network;

private:
    struct Program {
        std::string competition_id;
        std::vector<std::string> performance_ids;
        std::optional<WebDrawRevision> current {};
    };
    struct Lease {
        std::string program_id;
        LeasedWebDraw told;
        bool has_ended { false };
        std::string decision {}; // the request that was carried out
        Reply reply {};
    };

    Reply answer(Request const&, std::string const& grant_id, std::string const& program_id, DrawAction);
    Reply preview(json::Value const& body, std::string const& program_id);
    Reply decide(Request const&, json::Value const& body, std::string const& program_id, DrawAction);
    void set_order(Program&, std::vector<WebDrawItem>);

    StandInOrganiser& m_organiser;
    mutable std::mutex m_mutex; // guards all below
    std::map<std::string, Program> m_programs;
    std::map<std::string, Lease> m_leases;
};

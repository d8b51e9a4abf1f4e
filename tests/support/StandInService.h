#pragma once

#include <deque>

#include "session/ApplicationState.h"
#include "support/HttpsServer.h"
#include "support/RosterMaker.h"

// The organiser's web service as the program meets it, with one account, which several computers may use at once. It answers as
// the real one would, until a test makes it do otherwise:
//
//     StandInService service;
//     service.add_competition(make_roster(R"({ "programs": [{ "name": "Езда" }] })"));
//     TestProgram program(service.surroundings());
//     service.answer_next("/api/v1/auth/me", { .status = 503 });
//
// Another part of the service is a call of on() for each of its paths.
class StandInService {
public:
    explicit StandInService(TestCertificate const& = { .names = { "trevalon.invalid", "test.trevalon.invalid", "localhost" } });

    using Request = HttpsServer::Request;
    using Reply = HttpsServer::Reply;

    // What the account must enter.
    static constexpr std::string_view email = "anna@example.org";
    static constexpr std::string_view password = "Пароль 1";
    static constexpr std::string_view code = "123456";
    static constexpr std::string_view recovery_code = "запасной-код";

    // Change these only while no request is under way.
    bool has_second_factor { true };
    AccountProfile profile { {}, "0a000000-0000-4000-8000-000000000001", "Анна", "Орлова", {}, true };

    void add_competition(DesktopRoster const&, CompetitionStatus = CompetitionStatus::RegistrationClosed);

    // The access tokens have run out, but the sessions can be renewed.
    void expire_access();
    // Every session has ended, wherever that was done.
    void end_session();

    // Stars in a path stand for identifiers, which the handler gets in their order. It is asked only about requests with a token
    // that is good, unless the path is open to all.
    using Handler = std::function<Reply(Request const&, std::vector<std::string> const& ids)>;
    void on(std::string method, std::string path, Handler, bool is_open_to_all = false);

    // In place of what the service would say to the next request on this path, which may have stars as well. Several are given one
    // after the other.
    void answer_next(std::string const& path, Reply);

    // What the service says to a request, however that has come.
    Reply answer(Request const&);

    // The requests so far, as "GET /path".
    std::vector<std::string> calls() const;
    HttpsServer const& server() const { return m_server; }

    // For a program that is to take this for the organiser's service.
    Surroundings surroundings() const { return { m_server.port(), m_server.certificate() }; }

private:
    struct Competition {
        DesktopAccountCompetition shown;
        std::string package;
        std::string transfer_code;
    };
    struct Route {
        std::string method;
        std::string path;
        Handler handler;
        bool is_open_to_all;
    };

    AccountSession* find_session(Request const&); // by its access token
    Reply open_session();
    static Reply renew(AccountSession&);
    void serve_account();

    std::recursive_mutex m_mutex; // a handler may say what the service answers next
    std::vector<Route> m_routes;
    std::map<std::string, std::deque<Reply>> m_next_replies;
    std::vector<Competition> m_competitions;
    std::vector<AccountSession> m_sessions;
    std::string m_challenge;
    HttpsServer m_server;
};

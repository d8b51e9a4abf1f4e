#include <fstream>
#include <iostream>
#include <iterator>

#include <fmt/format.h>

#include "support/StandInDraws.h"
#include "support/StandInJournals.h"

// trevalon-stand-in-service SKETCH.json...
//
// The stand-in for the organiser's web service as a program of its own, with the competitions that are sketched in the files.
// It first prints the options with which a program takes it for the service, one a line. Every line of the input is the reply
// to the next request on a path,
//     {"path":"/api/v1/auth/me","status":503,"body":"…","silent":false}
// of which only the path is needed, and may have stars for identifiers, or a change in what it says from then on,
//     {"account":"0a000000-0000-4000-8000-000000000002"}   whose account it is that signs in
//     {"withdraw":true}                                    nobody may work any longer in what was lent to him
//     {"redraw":"0b000000-0000-4000-8000-000000000003"}    someone draws this program on the web
//     {"lend":"SKETCH.json"}                               a competition, or a newer roster of one that it has
// The end of the input is its end. For the exchange of an ordinary competition, the address is https://localhost:PORT, and the code
// is tvscore_ with 43 times A behind it.

namespace {

struct Line {
    std::optional<std::string> path;
    std::uint16_t status { 200 };
    std::string body;
    bool is_silent { false };
    std::optional<std::string> account;
    bool withdraws { false };
    std::optional<std::string> redrawn_program;
    std::optional<std::string> lent_sketch;

    static json::Table const fields;
};

constexpr json::Field line_fields[] {
    json::field<&Line::path>("path"),
    json::field<&Line::status>("status").or_default(),
    json::field<&Line::body>("body").or_default(),
    json::field<&Line::is_silent>("silent").or_default(),
    json::field<&Line::account>("account"),
    json::field<&Line::withdraws>("withdraw").or_default(),
    json::field<&Line::redrawn_program>("redraw"),
    json::field<&Line::lent_sketch>("lend"),
};
json::Table const Line::fields { "Line", json::closed, line_fields };

DesktopRoster read_sketch(std::string const& path)
{
    std::ifstream file(path);
    return make_roster(std::string(std::istreambuf_iterator(file), {}));
}

}

int main(int argument_count, char** arguments)
{
    StandInService service;
    StandInOrganiser organiser(service);
    StandInJournals const journals(service);
    StandInDraws draws(service, organiser);
    auto const lend = [&](DesktopRoster const& roster) {
        organiser.lend(roster);
        draws.add(roster);
    };
    for (int i = 1; i < argument_count; ++i) {
        auto const roster = read_sketch(arguments[i]);
        service.add_competition(roster);
        lend(roster);
    }
    for (auto const& option : organiser.host_options())
        fmt::print("{}\n", option);
    std::fflush(stdout);
    for (std::string text; std::getline(std::cin, text);) {
        auto const line = json::read<Line>(text).value();
        if (line.path)
            service.answer_next(*line.path, { line.status, line.body, line.is_silent ? HttpsServer::Reply::Silent : HttpsServer::Reply::Whole });
        if (line.account)
            service.profile.account_id = *line.account;
        if (line.withdraws)
            organiser.withdraw();
        if (line.redrawn_program)
            draws.redraw(*line.redrawn_program);
        if (line.lent_sketch)
            lend(read_sketch(*line.lent_sketch));
    }
}

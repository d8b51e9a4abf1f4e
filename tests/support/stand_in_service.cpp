#include <fstream>
#include <iostream>
#include <iterator>

#include <fmt/format.h>

#include "support/StandInService.h"

// trevalon-stand-in-service SKETCH.json...
//
// The stand-in for the organiser's web service as a program of its own, with the competitions that are sketched in the files.
// It first prints the options with which a program takes it for the service, one a line. Every line of the input is the reply
// to the next request on a path,
//     {"path":"/api/v1/auth/me","status":503,"body":"…","silent":false}
// of which only the path is needed, and the end of the input is its end.

namespace {

struct NextReply {
    std::string path;
    std::uint16_t status { 200 };
    std::string body;
    bool is_silent { false };

    static json::Table const fields;
};

constexpr json::Field reply_fields[] {
    json::field<&NextReply::path>("path"),
    json::field<&NextReply::status>("status").or_default(),
    json::field<&NextReply::body>("body").or_default(),
    json::field<&NextReply::is_silent>("silent").or_default(),
};
json::Table const NextReply::fields { "NextReply", json::closed, reply_fields };

}

int main(int argument_count, char** arguments)
{
    StandInService service;
    for (int i = 1; i < argument_count; ++i) {
        std::ifstream file(arguments[i]);
        service.add_competition(make_roster(std::string(std::istreambuf_iterator(file), {})));
    }
    fmt::print("--web-service\n{}\n--certificate-authority\n{}\n", service.server().port(), service.server().certificate().native());
    std::fflush(stdout);
    for (std::string text; std::getline(std::cin, text);) {
        auto const next = json::read<NextReply>(text).value();
        service.answer_next(next.path, { next.status, next.body, next.is_silent ? HttpsServer::Reply::Silent : HttpsServer::Reply::Whole });
    }
}

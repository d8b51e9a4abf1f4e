#include <benchmark/benchmark.h>
#include <curl/curl.h>

#include "LargeRoster.h"
#include "catalog/WorkspaceCatalog.h"
#include "support/StandInService.h"

// The way from a password to an open competition, beside bare requests for the same bytes.
namespace {

struct SignedInAccount {
    SignedInAccount()
    {
        service.has_second_factor = false;
        service.add_competition(make_large_roster());
    }

    void log_in() { (void)account.log_in("production", service.email, service.password).value(); }

    // Each member is built from the ones before it, so the order must stay.
    StandInService service;
    HttpsClient https { service.server().certificate() };
    WebService client { https, service.server().port() };
    Account account { client };
};

// Gets what the service says on a path, over a connection of its own.
void get(SignedInAccount const& account, std::string const& path)
{
    auto* const handle = curl_easy_init();
    auto const port = std::to_string(account.service.server().port());
    // The empty host and port before the address match every request, so curl connects to the
    // local service while the URL keeps the host name that the certificate is checked against.
    auto* const detour = curl_slist_append(nullptr, ("::127.0.0.1:" + port).c_str());
    std::string body;
    curl_easy_setopt(handle, CURLOPT_URL, ("https://trevalon.invalid" + path).c_str());
    curl_easy_setopt(handle, CURLOPT_CONNECT_TO, detour);
    curl_easy_setopt(handle, CURLOPT_CAINFO, account.service.server().certificate().c_str());
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, &body);
    // curl_easy_setopt takes variable arguments, so the plus sign is needed to turn the lambda
    // into a plain function pointer.
    curl_easy_setopt(
        handle, CURLOPT_WRITEFUNCTION, +[](char const* bytes, std::size_t, std::size_t size, std::string* body) {
            body->append(bytes, size);
            return size;
        });
    // A failed or empty request would pass for a very fast one, so the run ends instead.
    if (curl_easy_perform(handle) != CURLE_OK || body.empty())
        std::abort();
    curl_easy_cleanup(handle);
    // curl does not copy the list, so it is freed only after the handle that uses it.
    curl_slist_free_all(detour);
}

void login_to_the_list_of_competitions(benchmark::State& state)
{
    SignedInAccount account;
    for (auto _ : state) {
        account.log_in();
        // Without this the next round would start with a session already in place.
        account.account.forget_session();
    }
}

void three_bare_requests(benchmark::State& state)
{
    SignedInAccount account;
    account.service.on(
        "GET", "/small", [](auto const&, auto const&) -> HttpsServer::Reply { return { .body = std::string(300, ' ') }; }, true);
    for (auto _ : state) {
        for (int i = 0; i < 3; ++i)
            get(account, "/small");
    }
}

void take_and_open_a_competition(benchmark::State& state)
{
    SignedInAccount account;
    account.log_in();
    auto const competition = *Uuid::parse(make_large_roster().competition.id);
    WorkspaceDatabases databases;
    // A new folder for every round makes each import start from nothing.
    std::deque<TemporaryFolder> folders; // which vanish after the last round
    for (auto _ : state) {
        auto const package = account.account.download_package(competition).value();
        benchmark::DoNotOptimize(import_workspace_slot(databases, folders.emplace_back().path, package.package_text, package.transfer_code).value());
    }
}

void two_bare_requests_for_a_competition(benchmark::State& state)
{
    SignedInAccount account;
    auto const package = make_roster_package(make_large_roster(), any_code);
    account.service.on(
        "GET", "/large", [&](auto const&, auto const&) -> HttpsServer::Reply { return { .body = package }; }, true);
    account.service.on(
        "GET", "/small", [](auto const&, auto const&) -> HttpsServer::Reply { return { .body = std::string(300, ' ') }; }, true);
    for (auto _ : state) {
        get(account, "/small");
        get(account, "/large");
    }
}

}

// Real time is used because much of the work is done by other threads or spent waiting, which the
// CPU time of the measuring thread would leave out.
BENCHMARK(login_to_the_list_of_competitions)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(three_bare_requests)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(take_and_open_a_competition)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(two_bare_requests_for_a_competition)->Unit(benchmark::kMillisecond)->UseRealTime();

#include <random>
#include <set>

#include "Secretary.h"
#include "loans/ManagedDrawExchange.h"
#include "support/StandInDraws.h"

using namespace std::literals;

namespace {

// A competition on loan, whose organiser has its start orders on the web as well.
class WebDrawCommands : public testing::Test {
protected:
    // The body runs before the members of a derived fixture are built, so the settings folder is
    // in place when its program starts. The second factor is off because sign_in gives just an
    // email and a password.
    WebDrawCommands()
    {
        setenv("XDG_CONFIG_HOME", settings.path.c_str(), 1);
        service.has_second_factor = false;
        organiser.lend(roster);
        draws.add(roster);
    }

    void sign_in(TestClient& page)
    {
        // A call outside an open workspace must carry no epoch; one left from an earlier opening
        // would be refused.
        page.epoch = {};
        page.call("login_desktop_account", { { "channel", "production" }, { "email", service.email }, { "password", service.password } });
    }

    // The code and the slot are kept in the fixture, so that a program started again can open the
    // same workspace without preparing another.
    void prepare(TestClient& page)
    {
        sign_in(page);
        code = page.call<std::string>("generate_managed_operator_code");
        slot = text_at(page.call("prepare_managed_workspace", { { "competitionId", roster.competition.id }, { "channel", "production" }, { "operatorCode", code } }), "slotId");
    }

    void open(TestClient& page)
    {
        page.epoch = {};
        page.epoch = text_at(page.call("open_managed_workspace", { { "slotId", slot }, { "operatorCode", code } }), "epoch");
    }

    // The decisions that the service was asked for.
    std::vector<json::Value> decisions() const
    {
        // Requests are counted as they arrive. A decision that was refused, or whose reply was
        // lost, is in the list too, and a repeated one is there twice.
        std::vector<json::Value> decisions;
        for (auto const& request : service.server().requests()) {
            if (request.path.ends_with("/confirm") || request.path.ends_with("/keep-web"))
                decisions.push_back(json::parse(request.body).value());
        }
        return decisions;
    }

    static TestClient::Arguments about_morning(TestClient::Arguments more = {})
    {
        // emplace keeps a programId that the caller has already put in.
        more.emplace("programId", morning);
        return more;
    }
    // The default reason matters to the tests that repeat a decision: a repeat must have the same
    // text.
    static TestClient::Arguments decide(char const* decision, std::string const& reason = "так решил судья")
    {
        return about_morning({ { "decision", decision }, { "reason", reason } });
    }

    // The order of these members counts: the organiser is built on the service, and the draws on
    // both.
    TemporaryFolder settings;
    StandInService service;
    StandInOrganiser organiser { service };
    StandInDraws draws { service, organiser };
    DesktopRoster const roster = make_roster(R"({ "programs": [
        { "name": "Утро", "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"], ["Сомов", "Ветер"]] },
        { "name": "Вечер", "starts": [["Белова", "Гранит"]] }
    ] })");
    std::string slot;
    std::string code;
};

// The program within the test, with the copy open.
class WebDraw : public WebDrawCommands {
protected:
    WebDraw()
    {
        prepare(program);
        open(program);
    }

    ManagedWebDraw call(std::string const& command, TestClient::Arguments more = {}) { return program.call<ManagedWebDraw>(command, about_morning(std::move(more))); }
    std::string refusal(std::string const& command, TestClient::Arguments more = {}) { return program.refusal(command, about_morning(std::move(more))); }
    ManagedWebDraw cached() { return call("get_managed_web_draw_cache"); }

    // Built before the constructor's body, which prepares and opens it. The secretary refers to it
    // and so comes after it.
    TestProgram program { organiser.surroundings() };
    Secretary secretary { program };
};

// The name of the request is added as a std::string, such as "confirm"s, since two plain character
// pointers cannot be added.
constexpr auto draw_path = "/api/v1/desktop-draw-sync/managed/*/programs/*/";

}

TEST_F(WebDraw, SettlesAStartOrderWithTheService)
{
    EXPECT_EQ(json::write(cached()), R"({"current":null,"webStale":false,"review":null})");
    EXPECT_EQ(program.refusal("refresh_managed_web_draw", { { "programId", sketched_id("Ночь") } }), "draw_program_invalid");
    // Nothing has been drawn here, so there is no revision 1 to preview, and no review to release.
    EXPECT_EQ(refusal("preview_managed_web_draw", { { "localRevision", 1 } }), "draw_stale");
    EXPECT_EQ(refusal("release_managed_web_draw"), "draw_stale");

    // The service has no order yet.
    secretary.draw('1');
    // The revision must be exactly the latest one here: with 1 drawn, neither 0 nor 2 will do.
    EXPECT_EQ(refusal("preview_managed_web_draw", { { "localRevision", 0 } }), "draw_stale");
    EXPECT_EQ(refusal("preview_managed_web_draw", { { "localRevision", 2 } }), "draw_stale");
    auto const review = call("preview_managed_web_draw", { { "localRevision", 1 } }).review.value();
    EXPECT_FALSE(review.conflict);
    EXPECT_TRUE(review.can_send_desktop);
    EXPECT_EQ(review.items.size(), 3);
    // One review at a time: it must be decided or released before the next preview.
    EXPECT_EQ(refusal("preview_managed_web_draw", { { "localRevision", 1 } }), "draw_stale");
    // An ideographic space counts as blank, so the first reason is empty once trimmed. The second
    // is too long with its 2001 characters.
    for (auto const& reason : { " \u3000"s, std::string(2001, 'a') })
        EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("desktop", reason)), "draw_stale");
    EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("web")), "draw_stale"); // there is none to keep
    // All of these refusals are made here, without asking the service.
    EXPECT_TRUE(decisions().empty());
    auto const confirmed = program.call<ManagedWebDraw>("confirm_managed_web_draw", decide("desktop", " готово "));
    EXPECT_FALSE(confirmed.review);
    EXPECT_EQ(confirmed.current.value().items, review.items);
    EXPECT_EQ(confirmed.current, draws.current(morning));
    EXPECT_EQ(text_at(decisions().back(), "reason"), "готово");

    // Someone draws on the web. Both orders are there for the operator to decide.
    draws.redraw(morning);
    EXPECT_EQ(call("refresh_managed_web_draw").current, draws.current(morning));
    // The review holds the order drawn here and current holds the one on the web, so the operator
    // can compare them.
    auto const differing = call("preview_managed_web_draw", { { "localRevision", 1 } });
    EXPECT_TRUE(differing.review.value().conflict);
    EXPECT_EQ(differing.review->items, review.items);
    EXPECT_EQ(differing.current, draws.current(morning));
    auto const kept = program.call<ManagedWebDraw>("confirm_managed_web_draw", decide("web"));
    EXPECT_FALSE(kept.review);
    EXPECT_EQ(kept.current, differing.current);
    EXPECT_EQ(draws.current(morning), differing.current);

    // What was previewed must still be the latest here.
    call("preview_managed_web_draw", { { "localRevision", 1 } });
    secretary.draw('2');
    // The refusal comes before the decision is noted or sent. The review therefore has no attempt
    // and can still be released, and the service has heard just the two earlier decisions.
    EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("desktop")), "draw_stale");
    EXPECT_FALSE(cached().review.value().attempt);
    EXPECT_FALSE(call("release_managed_web_draw").review);
    EXPECT_EQ(decisions().size(), 2);

    // The page may write identifiers in any form.
    auto capitals = morning;
    // toupper is defined for values of unsigned char, hence the type of the parameter.
    std::ranges::transform(capitals, capitals.begin(), [](unsigned char digit) { return std::toupper(digit); });
    EXPECT_EQ(program.call<ManagedWebDraw>("get_managed_web_draw_cache", { { "programId", "{" + capitals + "}" } }).current, kept.current);
}

TEST_F(WebDraw, LeavesAWayOnAfterARefusal)
{
    enum After {
        Ended,
        Unsuitable, // the review stays, but this order cannot be sent
        Unknown, // the decision can only be repeated
    };
    // The code in the reply decides, not the status alone: of the replies with 409 some end the
    // review, one rules out this order and others leave the outcome open. A 200 without a proper
    // revision leaves it open as well, since the service may have taken the decision.
    struct {
        StandInService::Reply reply;
        std::string expected;
        After after;
    } const cases[] {
        { { 409, R"({"code":"draw_revision_conflict"})" }, "draw_stale", Ended },
        { { 409, R"({"code":"draw_offline_lease_invalid"})" }, "draw_stale", Ended },
        { { 409, R"({"code":"draw_manual_unavailable"})" }, "draw_stale", Unsuitable },
        { { 422, R"({"code":"draw_constraints_violated"})" }, "draw_stale", Unsuitable },
        { { 409, R"({"code":"draw_other"})" }, "draw_stale", Unknown },
        { { 409, R"({"code":"draw_offline_roster_changed"})" }, "roster_conflict", Unknown },
        { { 409, R"({"code":"desktop_offline_exchange_upgrade_required"})" }, "managed_exchange_upgrade_required", Unknown },
        { { 503 }, "managed_access_unavailable", Unknown },
        { { 200, R"({"revision":{}})" }, "draw_stale", Unknown },
    };
    secretary.draw('1');
    for (auto const& [reply, expected, after] : cases) {
        SCOPED_TRACE(std::to_string(reply.status) + reply.body);
        // This works only if the round before has closed its review, by its refusal, a release or
        // a repeated decision.
        call("preview_managed_web_draw", { { "localRevision", 1 } });
        service.answer_next(draw_path + "confirm"s, reply);
        // The raw answer is taken because the message to the operator is checked as well as the
        // code.
        auto const answer = program.start("confirm_managed_web_draw", decide("desktop")).get().json;
        EXPECT_NE(answer.find(expected), answer.npos);
        EXPECT_EQ(answer.find("Сайт не принимает этот порядок") != answer.npos, after == Unsuitable);
        auto const review = cached().review;
        ASSERT_EQ(review.has_value(), after != Ended);
        if (after == Ended)
            continue;
        EXPECT_EQ(review->can_send_desktop, after == Unknown);
        // Taken before the wrong attempts below, to show that none of them reaches the service.
        auto const asked = decisions();
        if (after == Unsuitable) {
            EXPECT_FALSE(review->attempt);
            EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("desktop")), "draw_stale");
            call("release_managed_web_draw");
        } else {
            // The decision and its reason are remembered. As the service may have acted on them,
            // the review can be neither released nor decided otherwise.
            EXPECT_EQ(review->attempt, (WebDrawAttempt { WebDrawDecision::Desktop, "так решил судья" }));
            EXPECT_EQ(refusal("release_managed_web_draw"), "draw_stale");
            EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("desktop", "иначе")), "draw_stale");
            EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("web")), "draw_stale");
        }
        EXPECT_EQ(decisions(), asked);
        if (after == Unknown) {
            // The service now answers by itself. The repeat has the same body as the first
            // request, and it ends the review.
            program.call("confirm_managed_web_draw", decide("desktop"));
            EXPECT_EQ(decisions().back(), asked.back());
        }
    }

    // A preview that has ended on the service can be given up all the same.
    call("preview_managed_web_draw", { { "localRevision", 1 } });
    draws.end_leases();
    // The release is refused, but the review is gone from here nevertheless.
    EXPECT_EQ(refusal("release_managed_web_draw"), "draw_stale");
    EXPECT_FALSE(cached().review);
}

TEST_F(WebDraw, TakesNoAnswerToAnotherQuestion)
{
    secretary.draw('1');
    call("refresh_managed_web_draw");
    // Makes a well-formed answer for the given competition and program, so that a single wrong
    // identifier is the only reason to refuse it.
    auto const current = [&](std::string const& competition, std::string const& id) {
        return json::write(CurrentWebDraw { competition, *Uuid::parse(id), WebDrawRevision { { 1, 2 }, 7, {} } });
    };
    auto const evening = sketched_id("Вечер");
    // In turn: the wrong program, the wrong competition, JSON of another shape and JSON that
    // breaks off.
    for (auto const& body : { current(roster.competition.id, evening), current(roster.export_id, morning), "[]"s, "{"s }) {
        service.answer_next(draw_path + "current"s, { 200, body });
        EXPECT_EQ(refusal("refresh_managed_web_draw"), "draw_stale") << body;
    }
    service.answer_next(draw_path + "preview"s, { 200, json::write(LeasedWebDraw { .preview = { .program_id = *Uuid::parse(evening) } }) });
    EXPECT_EQ(refusal("preview_managed_web_draw", { { "localRevision", 1 } }), "draw_stale");
    // None of the refused answers has left a trace in what is stored.
    EXPECT_EQ(json::write(cached()), R"({"current":null,"webStale":false,"review":null})");

    draws.redraw(morning);
    secretary.draw('2');
    ASSERT_TRUE(call("preview_managed_web_draw", { { "localRevision", 1 } }).review.value().conflict);
    // The first answer has the right decision with another revision, the second the right revision
    // with the other decision. The second pass repeats the same decision and reason, as the
    // attempt left by the first pass demands.
    for (auto const& answer : { DecidedWebDraw { WebDrawDecision::Web, { 1, 2 } }, DecidedWebDraw { WebDrawDecision::Desktop, draws.current(morning)->id } }) {
        service.answer_next(draw_path + "keep-web"s, { 200, json::write(answer) });
        EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("web")), "draw_stale");
        EXPECT_TRUE(cached().review.value().attempt);
    }
    // The service has marked its order outdated.
    auto marked = CurrentWebDraw { roster.competition.id, *Uuid::parse(morning), draws.current(morning), true };
    service.answer_next(draw_path + "current"s, { 200, json::write(marked) });
    // The refresh goes through although the review with its attempt is still open.
    EXPECT_TRUE(call("refresh_managed_web_draw").web_stale);
}

TEST_F(WebDraw, ExchangesOneOrderAtATimeUnderOneGrant)
{
    secretary.draw('1');
    call("preview_managed_web_draw", { { "localRevision", 1 } });
    // Runs while the confirmation is under way. Another exchange is refused then, even for another
    // program, but the stored state can still be read and already shows the attempt.
    draws.network = [&](auto const&, auto const& carry_out) {
        EXPECT_EQ(program.refusal("refresh_managed_web_draw", { { "programId", sketched_id("Вечер") } }), "workspace_busy");
        EXPECT_TRUE(cached().review.value().attempt);
        // The service takes the decision, and the right cannot be confirmed before it is stored.
        service.answer_next("/api/v1/desktop-offline-grants/*/status", { 503 });
        return carry_out();
    };
    EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("desktop")), "managed_access_unavailable");
    draws.network = {};
    EXPECT_TRUE(cached().review.value().attempt);

    // A review ends with the grant under which it was made.
    program.call("lock_desktop_roster");
    program.epoch = {};
    // The renewal goes by slot and code and is called without an epoch; the copy must then be
    // opened again.
    program.call("renew_managed_workspace", { { "slotId", slot }, { "operatorCode", code } });
    open(program);
    EXPECT_FALSE(cached().review);
    EXPECT_EQ(program.refusal("confirm_managed_web_draw", decide("desktop")), "draw_stale");
    auto const next = call("preview_managed_web_draw", { { "localRevision", 1 } });
    EXPECT_FALSE(next.review.value().attempt);
    // The service had taken the decision although the program could not store the result, so the
    // next preview finds that order on the web.
    EXPECT_EQ(next.current, draws.current(morning));
}

namespace {

using namespace std::chrono;
using Reply = StandInService::Reply;

// What may happen to a request about a start order.
enum class Fate {
    // Must stay first: the test multiplies by zero to get it, and the empty initialiser of the
    // fixture's fate gives it too. The test draws numbers from 0 to 6, so a new value needs a
    // larger range there.
    Answered,
    Lost,
    Unanswered, // the service does what is asked, and its reply gets lost
    Late, // the same, but the service does so only after the next request
    Refused, // the service cannot take this computer's order
    KilledBefore, // the program, as soon as the request has arrived
    KilledAfter, // and the service does what is asked
};

// An operator who tries everything, over a bad connection, with a program that is killed again and again.
class BrokenWebDraw : public WebDrawCommands {
protected:
    BrokenWebDraw()
    {
        draws.network = [this](auto const& request, auto const& carry_out) { return pass_on(request, carry_out); };
        start_office();
        prepare(*office);
        open(*office);
    }

    // Each process gets the same folder, so a new one finds what the killed one had stored.
    void start_office() { office = std::make_unique<TestProcess>(home.path, std::vector<std::string> {}, organiser.host_options()); }

    unsigned one_of(unsigned count) { return random() % count; }

    Reply pass_on(StandInService::Request const& request, std::function<Reply()> const& carry_out)
    {
        Reply const lost { 200, "{}", Reply::BrokenOff };
        // Taken out at once, so that a late request is carried out at most once.
        auto const earlier = std::exchange(late, {});
        // The present request goes first and the late one behind it. If a confirmation is late and
        // a refresh follows, the service answers the refresh and only then takes the confirmation.
        auto const deliver = [&] {
            auto reply = carry_out();
            if (earlier)
                earlier();
            return reply;
        };
        // A fate holds for one request. Those that follow are answered until the test sets
        // another.
        switch (fate.exchange(Fate::Answered)) {
        case Fate::Lost:
            return lost;
        case Fate::Unanswered:
            deliver();
            return lost;
        case Fate::Late:
            // Kept for the next request that is delivered. If the next one is not delivered, this
            // one is dropped.
            late = carry_out;
            return lost;
        case Fate::Refused:
            // Only a confirmation carries this computer's order, so other requests are delivered
            // as usual. The lease is noted because the web's order may be chosen under it
            // afterwards.
            if (!request.path.ends_with("/confirm"))
                break;
            refused.insert(text_at(json::parse(request.body).value(), "leaseId"));
            return { 409, R"({"code":"draw_manual_unavailable"})" };
        case Fate::KilledAfter:
            deliver();
            [[fallthrough]];
        case Fate::KilledBefore:
            // No reply is sent, and the flag tells the waiting loop in call to kill the program.
            // It is atomic because that loop runs in another thread.
            is_to_be_killed = true;
            return { .manner = Reply::Silent };
        case Fate::Answered:
            break;
        }
        return deliver();
    }

    ManagedWebDraw cached() { return office->call<ManagedWebDraw>("get_managed_web_draw_cache", about_morning()); }

    void call(std::string const& command, TestClient::Arguments arguments)
    {
        auto const asked = decisions().size();
        is_to_be_killed = false;
        // About one call in six has a limit of 0 to 149 milliseconds, so the kill may fall at any
        // point of the work. The others have a minute.
        auto const end = steady_clock::now() + (one_of(6) == 0 ? milliseconds(one_of(150)) : minutes(1));
        auto const answer = office->start(command, arguments);
        while (answer.wait_for(milliseconds(1)) != std::future_status::ready) {
            if (!is_to_be_killed && steady_clock::now() < end)
                continue;
            // The new process opens the same slot. The command is not sent again, and its answer
            // is not examined, as a refusal is a proper end here.
            office->kill();
            start_office();
            sign_in(*office);
            open(*office);
            // What the service has heard and not answered is known here.
            if (is_to_be_killed && decisions().size() > asked) {
                // The attempt must be stored before the request is sent; otherwise the new process
                // could not know of a decision that the service has heard.
                EXPECT_EQ(cached().review.value().attempt.value().reason, text_at(decisions().back(), "reason"));
            }
        }
    }

    void decide_something(WebDrawReview const& review)
    {
        // An open attempt is repeated exactly three times in four. Otherwise a release or a
        // decision with a new reason is tried, which the program has to turn down while the
        // outcome is open.
        if (review.attempt && one_of(4) > 0)
            call("confirm_managed_web_draw", decide(std::string(name_of(review.attempt->decision)).c_str(), review.attempt->reason));
        else if (one_of(8) == 0)
            call("release_managed_web_draw", about_morning());
        else
            call("confirm_managed_web_draw", decide(one_of(2) ? "desktop" : "web", std::to_string(random())));
    }

    void begin_something()
    {
        switch (one_of(6)) {
        case 0:
            draws.redraw(morning);
            break;
        case 1:
            call("refresh_managed_web_draw", about_morning());
            break;
        default:
            // Four times in six: an order is drawn here and previewed under the revision that the
            // draw returns.
            call("preview_managed_web_draw", about_morning({ { "localRevision", Secretary { *office }.draw(static_cast<char>('0' + one_of(10))) } }));
        }
    }

    // Declared before the generator, which starts from it. The test puts it in its trace, so a
    // failure shows it.
    unsigned const seed { std::random_device()() };
    std::mt19937 random { seed };
    TemporaryFolder home;
    std::unique_ptr<TestProcess> office;
    std::atomic<Fate> fate {};
    std::atomic<bool> is_to_be_killed { false };
    std::function<Reply()> late;
    std::set<std::string> refused; // leases
};

}

TEST_F(BrokenWebDraw, EndsWithOneOrder)
{
    SCOPED_TRACE(seed);
    // Checked between rounds, so there may be more than 12 decisions at the end. Each round has
    // eight disturbed steps, then settles and compares.
    while (decisions().size() < 12) {
        for (int step = 0; step < 8; ++step) {
            // The first factor is 0 half the time, and the second 0 once in seven, so about four
            // requests in seven are simply answered and each other fate comes about once in
            // fourteen.
            fate = static_cast<Fate>(one_of(2) * one_of(7));
            auto const review = cached().review;
            review ? decide_something(*review) : begin_something();
        }
        fate = Fate::Answered;
        // Goes on until no review is left. Programs may still be killed here by the time limit in
        // call.
        while (auto const review = cached().review)
            decide_something(*review);
        // What is still late comes behind the first of these.
        office->call("refresh_managed_web_draw", about_morning());
        EXPECT_EQ(office->call<ManagedWebDraw>("refresh_managed_web_draw", about_morning()).current, draws.current(morning));
    }

    // A decision is repeated as it was, until the service has refused it.
    std::map<std::string, std::string> known;
    // emplace leaves an existing entry alone, so each text is compared with the first one under
    // its key. After a refusal, keeping the web's order gets a key of its own: it may differ from
    // the refused confirmation, but its repeats must again be alike.
    for (auto const& decision : decisions()) {
        auto const lease = text_at(decision, "leaseId");
        auto const is_to_keep_web = decision.find("commandId") != nullptr;
        auto const text = json::write(decision);
        EXPECT_EQ(known.emplace(lease + (refused.contains(lease) && is_to_keep_web ? " after the refusal" : ""), text).first->second, text);
    }
}

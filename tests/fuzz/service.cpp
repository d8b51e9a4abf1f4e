#include <fmt/format.h>

#include "../commands/Secretary.h"
#include "Changes.h"
#include "base/Base64Url.h"
#include "support/StandInDraws.h"
#include "support/StandInJournals.h"

// Whatever the organiser's web service answers to a program that works with a competition on loan, the command ends. Once the service
// is itself again, the program goes on where it was; only what the organiser himself has signed may take the competition away.
//
// The first bytes of the input name what the program does, which of the answers is changed, and whether documents in it are signed
// anew. What follows are the changes.

namespace {

// Calls a function with the two texts of every signed document in the answer.
void visit_documents(json::Value& value, auto const& visit)
{
    auto* object = value.get<json::Value::Object>();
    if (object && object->contains("payload") && object->contains("signature"))
        return visit(object->at("payload"), object->at("signature"));
    if (object) {
        for (auto& [_, member] : *object)
            visit_documents(member, visit);
    } else if (auto* array = value.get<json::Value::Array>()) {
        for (auto& element : *array)
            visit_documents(element, visit);
    }
}

void open_document(json::Value& payload, json::Value&)
{
    payload = json::parse(text_of(decode_base64url(*payload.get<std::string>()).value())).value();
}

class Service {
public:
    Service()
    {
        setenv("XDG_CONFIG_HOME", m_settings.path.c_str(), 1);
        m_service.has_second_factor = false;
        m_service.add_competition(m_roster);
        m_organiser.lend(m_roster);
        m_draws.add(m_roster);
    }

    Surroundings surroundings() const { return m_organiser.surroundings(); }
    std::string const& competition_id() const { return m_roster.competition.id; }

    StandInService::Reply answer(StandInService::Request const& request)
    {
        auto reply = m_service.answer(request);
        if (m_answers_before_change && (*m_answers_before_change)-- == 0)
            change(reply);
        return reply;
    }

    // Of the answers from now on, the one with this number is changed.
    void change_answer(std::size_t number, bool signs_anew, Changes& changes)
    {
        m_answers_before_change = number;
        m_signs_anew = signs_anew;
        m_changes = &changes;
    }
    void answer_well() { m_answers_before_change.reset(); }

private:
    void change(StandInService::Reply& reply)
    {
        auto body = json::parse(reply.body);
        if (!body || m_changes->pick(8) == 0) {
            reply.status = static_cast<unsigned>(200 + m_changes->pick(400));
            change_bytes(reply.body, *m_changes);
            return;
        }
        if (m_signs_anew)
            visit_documents(*body, open_document);
        change_json(*body, *m_changes);
        if (m_signs_anew) {
            visit_documents(*body, [&](json::Value& payload, json::Value& signature) {
                auto document = sign_text(m_organiser.key(), json::write(payload));
                payload = std::move(document.payload);
                signature = std::move(document.signature);
            });
        }
        reply.body = json::write(*body);
    }

    TemporaryFolder m_settings;
    StandInService m_service;
    StandInOrganiser m_organiser { m_service };
    StandInDraws m_draws { m_service, m_organiser };
    StandInJournals m_journals { m_service };
    DesktopRoster const m_roster = make_roster(R"({ "programs": [{ "name": "Утро", "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]], "starts": [["Белова", "Гранит"], ["Лаптева", "Туман"]] }] })");
    std::optional<std::size_t> m_answers_before_change;
    bool m_signs_anew { false };
    Changes* m_changes { nullptr };
};

Service& service()
{
    static Service service;
    return service;
}

// A computer with a copy on loan, which has a start order.
class Borrower {
public:
    struct Step {
        std::string command;
        TestClient::Arguments arguments {};
        bool is_for_closed_copy { false };
    };

    Borrower()
    {
        check(ask(m_login).ok);
        auto const code = m_page.call<std::string>("generate_managed_operator_code");
        auto const prepared = m_page.call("prepare_managed_workspace", { { "competitionId", service().competition_id() }, { "channel", "production" }, { "operatorCode", code } });
        m_copy = { { "slotId", text_at(prepared, "slotId") }, { "operatorCode", code } };
        check(find_refusal().empty());
        Secretary { m_page }.draw('1');
    }

    // What the secretary may do next.
    std::vector<Step> steps() const
    {
        TestClient::Arguments const competition { { "competitionId", service().competition_id() } };
        return {
            m_login,
            { "refresh_desktop_account" },
            { "get_desktop_account_competition_access", competition },
            { "download_desktop_account_package", competition },
            { "refresh_managed_workspace" },
            { "create_managed_lan_invite" },
            { "refresh_managed_lan_permit" },
            { "exchange_managed_dressage_scores" },
            { "exchange_managed_scores_automatically", { { "discipline", "dressage" } } },
            m_refresh_draw,
            m_preview_draw,
            { "confirm_managed_web_draw", { { "programId", morning }, { "decision", "desktop" }, { "reason", "готово" } } },
            { "release_managed_web_draw", { { "programId", morning } } },
            { "open_managed_workspace", m_copy, true },
            { "renew_managed_workspace", m_copy, true },
        };
    }

    void take(Step const& step, std::function<void()> const& spoil_service)
    {
        if (step.command.starts_with("confirm") || step.command.starts_with("release"))
            ask(m_preview_draw);
        if (step.is_for_closed_copy) {
            m_page.call("lock_desktop_roster");
            m_page.epoch = {};
        }
        spoil_service();
        ask(step);
    }

    // What is refused although the service answers well. Nothing, where the account and the copy are as good as new, or are so
    // once the copy's right has been renewed.
    std::string find_refusal()
    {
        if (try_everything().empty())
            return {};
        m_page.epoch = {};
        ask(m_login);
        ask({ "renew_managed_workspace", m_copy });
        return try_everything();
    }

private:
    std::string try_everything()
    {
        m_page.epoch = {};
        for (auto const& step : { m_login, Step { "open_managed_workspace", m_copy }, { "refresh_managed_workspace" }, m_refresh_draw, { "exchange_managed_dressage_scores" } }) {
            auto const answer = ask(step);
            if (!answer.ok)
                return step.command + ": " + answer.json;
            if (step.command.starts_with("open"))
                m_page.epoch = text_at(json::parse(answer.json).value(), "epoch");
        }
        return {};
    }

    Answer ask(Step const& step) { return m_page.start(step.command, step.arguments).get(); }

    Step const m_login { "login_desktop_account", { { "channel", "production" }, { "email", StandInService::email }, { "password", StandInService::password } } }; // closes the copy
    Step const m_refresh_draw { "refresh_managed_web_draw", { { "programId", morning } } };
    Step const m_preview_draw { "preview_managed_web_draw", { { "programId", morning }, { "localRevision", 1 } } };
    TestClient::Arguments m_copy;
    TestProgram m_page { service().surroundings() };
};

}

// The program and the service talk without a network, which would take most of the time. The linker prefers this function to the
// program's own.
Result<HttpsReply, HttpsFailure> HttpsClient::send(HttpsRequest const& request, std::stop_token) const
{
    StandInService::Request asked { request.is_post ? "POST" : "GET", request.path, { { "host", request.host } }, std::string(request.json.value_or("")) };
    if (request.bearer_token)
        asked.headers.emplace("authorization", "Bearer " + std::string(*request.bearer_token));
    auto reply = service().answer(asked);
    if (reply.status == 200 && (reply.body.empty() || reply.body.size() > request.most_reply_bytes))
        return fail(HttpsFailure::Unusable);
    bool const has_reason = request.wants_reason && (reply.status == 409 || reply.status == 422) && reply.body.size() <= 4096;
    return HttpsReply { reply.status, reply.status == 200 || has_reason ? std::move(reply.body) : "" };
}

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size)
{
    static std::optional<Borrower> borrower;
    if (!borrower)
        borrower.emplace();

    Changes changes({ data, size });
    auto const steps = borrower->steps();
    auto const& step = steps[changes.pick(steps.size())];
    auto const answer = changes.pick(4);
    auto const signs_anew = changes.pick(2) == 1;
    borrower->take(step, [&] { service().change_answer(answer, signs_anew, changes); });
    service().answer_well();
    if (auto const refusal = borrower->find_refusal(); !refusal.empty()) {
        if (!signs_anew)
            fmt::print(stderr, "{}, answer {}, and then {}\n", step.command, answer, refusal);
        check(signs_anew);
        borrower.reset();
    }
    return 0;
}

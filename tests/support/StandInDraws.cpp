/*
 * Answers draw requests from start orders and leases held in memory. A request passes through
 * network if a test has set it, then answer checks the grant and the program and either tells the
 * current order or goes on to preview or decide. A preview opens a lease, and a decision needs the
 * identifier of that lease, so the preview must come first. Public methods and answer lock m_mutex
 * themselves, while preview, decide and set_order rely on their caller holding it.
 */
#include "support/StandInDraws.h"

#include <fmt/format.h>

#include "draw/ProgramStarts.h"
#include "platform/Random.h"

// The code goes into the JSON unescaped, so it must be free of quotes and backslashes. Doubled
// braces are how fmt writes single ones.
static StandInService::Reply refuse(std::string_view code)
{
    return { 409, fmt::format(R"({{"code":"{}"}})", code) };
}

// A missing key and a value that is not a string both come back as empty text, which callers treat
// as not given.
static std::string text_of(json::Value const& body, std::string_view key)
{
    auto const* value = body.find(key);
    auto const* text = value ? value->get<std::string>() : nullptr;
    return text ? *text : "";
}

// Positions follow from the place in the vector, counted from 1; whatever they held before is
// overwritten.
static std::vector<WebDrawItem> in_their_order(std::vector<WebDrawItem> items)
{
    for (std::size_t i = 0; i < items.size(); ++i)
        items[i].position = static_cast<std::uint32_t>(i + 1);
    return items;
}

StandInDraws::StandInDraws(StandInService& service, StandInOrganiser& organiser)
    : m_organiser(organiser)
{
    for (auto const action : { DrawAction::Current, DrawAction::Preview, DrawAction::Confirm, DrawAction::KeepWeb, DrawAction::Release }) {
        service.on("POST", fmt::format("/api/v1/desktop-draw-sync/managed/*/programs/*/{}", name_of(action)), [=, this](Request const& request, std::vector<std::string> const& ids) {
            // Holds copies of the request and the identifiers, so network may keep it and run it
            // after the handler has returned.
            auto const carry_out = [=, this] { return answer(request, ids[0], ids[1], action); };
            return network ? network(request, carry_out) : carry_out();
        });
    }
}

void StandInDraws::add(DesktopRoster const& roster)
{
    std::lock_guard const lock(m_mutex);
    for (auto const& program : roster.programs) {
        auto const draw = load_roster_program(roster, program.id, {}).value();
        Program added { .competition_id = roster.competition.id };
        // Kept even if the roster brings no order, for redraw then has to make the first one from
        // them.
        for (auto const& row : draw.rows)
            added.performance_ids.push_back(row.performance_id);
        if (draw.current) {
            std::vector<WebDrawItem> items;
            for (auto const& item : draw.current->items)
                items.push_back({ Uuid::parse(item.performance_id).value(), item.position, item.starts_at });
            added.current = { Uuid::parse(program.draw->id).value(), program.draw->revision, std::move(items) };
        }
        m_programs[program.id] = std::move(added);
    }
}

// Each new order gets an identifier of its own and the next revision, or 1 if it is the first. The
// higher revision is how decide notices that a preview is out of date.
void StandInDraws::set_order(Program& program, std::vector<WebDrawItem> items)
{
    program.current = { random_uuid().value(), program.current ? program.current->revision + 1 : 1, in_their_order(std::move(items)) };
}

void StandInDraws::redraw(std::string const& program_id)
{
    std::lock_guard const lock(m_mutex);
    auto& program = m_programs.at(program_id);
    std::vector<WebDrawItem> items;
    if (program.current) {
        items = program.current->items;
        // Only the riders change places, the times stay: A 9:00, B 9:05, C 9:10 becomes C 9:00, B
        // 9:05, A 9:10.
        for (std::size_t i = 0; i < items.size() / 2; ++i)
            std::swap(items[i].performance_id, items[items.size() - 1 - i].performance_id);
    } else {
        for (auto const& id : program.performance_ids)
            items.push_back({ Uuid::parse(id).value() });
    }
    set_order(program, std::move(items));
}

void StandInDraws::end_leases()
{
    std::lock_guard const lock(m_mutex);
    // The leases are kept, not erased, so that a decision already carried out can still be
    // answered again.
    for (auto& [id, lease] : m_leases)
        lease.has_ended = true;
}

std::optional<WebDrawRevision> StandInDraws::current(std::string const& program_id) const
{
    std::lock_guard const lock(m_mutex);
    return m_programs.at(program_id).current;
}

StandInDraws::Reply StandInDraws::answer(Request const& request, std::string const& grant_id, std::string const& program_id, DrawAction action)
{
    auto const body = json::parse(request.body).value();
    auto const* revision = body.find("grantRevision");
    // Asked before m_mutex is taken; the organiser locks a mutex of its own for this and hands
    // back a copy. The revision must be the grant's present one, so a request that names the
    // revision from before a renewal is refused.
    auto const grant = m_organiser.find_working_grant(grant_id, text_of(body, "statusKey"));
    if (!grant || !revision || *revision != json::Value(grant->revision))
        return refuse("desktop_offline_exchange_inactive");

    std::lock_guard const lock(m_mutex);
    auto const program = m_programs.find(program_id);
    if (program == m_programs.end() || program->second.competition_id != grant->competition_id || text_of(body, "exportId").empty() || text_of(body, "rosterVersion").empty())
        return refuse("draw_offline_scope_mismatch");
    switch (action) {
    case DrawAction::Current:
        return { 200, json::write(CurrentWebDraw { grant->competition_id, Uuid::parse(program_id).value(), program->second.current }) };
    case DrawAction::Preview:
        return preview(body, program_id);
    default:
        return decide(request, body, program_id, action);
    }
}

StandInDraws::Reply StandInDraws::preview(json::Value const& body, std::string const& program_id)
{
    auto const& current = m_programs.at(program_id).current;
    std::vector<WebDrawItem> items;
    for (auto const& item : *body.find("proposal")->find("items")->get<json::Value::Array>()) {
        auto const starts_at = text_of(item, "startsAt");
        items.push_back({ Uuid::parse(text_of(item, "performanceId")).value(), 0, starts_at.empty() ? std::nullopt : std::optional(starts_at) });
    }
    items = in_their_order(std::move(items));
    // The items are numbered by now, as those of the current order are, so that positions do not
    // make equal orders differ. A program without an order has nothing to conflict with.
    bool const is_conflict = current && current->items != items;
    LeasedWebDraw const told {
        .lease_id = random_uuid().value(),
        .expires_at = "2099-01-01T00:00:00Z",
        .conflict_id = is_conflict ? std::optional(random_uuid().value()) : std::nullopt,
        .current = current,
        .preview = { Uuid::parse(program_id).value(), current ? current->revision : 0, "1", std::move(items), { "save" } },
    };
    // Only the latest preview of a program counts.
    for (auto& [id, lease] : m_leases)
        lease.has_ended = lease.has_ended || lease.program_id == program_id;
    // Stored after the loop, which would otherwise end this lease too.
    m_leases[told.lease_id.to_string()] = { program_id, told };
    return { 200, json::write(told) };
}

StandInDraws::Reply StandInDraws::decide(Request const& request, json::Value const& body, std::string const& program_id, DrawAction action)
{
    auto const found = m_leases.find(text_of(body, "leaseId"));
    if (found == m_leases.end() || found->second.program_id != program_id)
        return refuse("draw_offline_lease_invalid");
    auto& lease = found->second;
    // Whoever has lost the answer may ask again, but for nothing else.
    if (!lease.decision.empty())
        return lease.decision == request.body ? lease.reply : refuse("draw_command_conflict");
    // Comes after the check for an earlier decision, because deciding also ends the lease and a
    // repeated request must still get its reply.
    if (lease.has_ended)
        return refuse("draw_offline_lease_invalid");
    // Leaves no decision behind, so a second release meets an ended lease and is refused.
    if (action == DrawAction::Release) {
        lease.has_ended = true;
        return { 204 };
    }

    auto& program = m_programs.at(program_id);
    auto const& preview = lease.told.preview;
    if (text_of(body, "reason").empty() || *body.find("expectedRevision") != json::Value(preview.expected_revision) || text_of(body, "expectedSourceVersion") != preview.source_version)
        return { 400 };
    // The order has changed since the preview: previewed at revision 3, redrawn to 4, refused
    // here. A program without an order counts as revision 0, as it does in preview.
    if ((program.current ? program.current->revision : 0) != preview.expected_revision)
        return refuse("draw_revision_conflict");
    if (action == DrawAction::Confirm) {
        set_order(program, preview.items);
        lease.reply = { 200, json::write(ConfirmedWebDraw { *program.current }) };
    } else {
        // A conflict exists only if the preview found an order, and the revision has just been
        // found unchanged, so program.current is set here.
        if (!lease.told.conflict_id || text_of(body, "commandId") != lease.told.conflict_id->to_string() || text_of(body, "webRevisionId") != program.current->id.to_string())
            return { 400 };
        lease.reply = { 200, json::write(DecidedWebDraw { WebDrawDecision::Web, program.current->id }) };
    }
    // The whole body is kept, so only an identical request counts as a repetition.
    lease.decision = request.body;
    lease.has_ended = true;
    return lease.reply;
}

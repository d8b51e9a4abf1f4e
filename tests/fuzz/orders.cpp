/*
 * Keeps one coordinator running for the whole run and talks to it as a partner would. An input
 * becomes raw text, a good request changed as JSON, a changed proposal taken through preview and
 * confirmation, or the coordinator's snapshot changed and given to a new computer. After each case
 * the station must still pull, store and list the confirmed orders. Orders confirmed for earlier
 * inputs stay, so an outcome can depend on them.
 */
#include "../coordination/Office.h"
#include "../support/OfficeNetwork.h"
#include "../support/TemporaryFolder.h"
#include "Changes.h"
#include "base/Base64Url.h"
#include "coordination/Coordinator.h"
#include "coordination/OrderInForce.h"
#include "platform/Random.h"

// Whoever has the code of the coordinator can ask it for anything, and whoever poses as the coordinator can answer anything. Whatever
// is said, the coordinator goes on, and every order that it confirms can be read by the others.
//
// The first byte of the input says what follows it: a request as a text, changes of one, changes of what somebody wants to have
// drawn, or changes of a confirmed order.

namespace {

class Office {
public:
    Office()
    {
        // The coordinator is started on a path, so the rows of m_own have to be in a file there
        // first.
        auto file = open_workspace_database(m_path).value();
        check(copy_database(m_own.connection, file).has_value());
        auto const address = parse_draw_lan_address("10.0.0.1").value();
        auto const endpoint = m_coordinator.start({ m_databases, m_path, m_own.open }, address).value();
        m_partner = { address, endpoint.code, m_own.open.key, Bytes32 { 2 } };
        // Has to come before the requests: it fills m_candidate and m_lease_id and gives pull() a
        // snapshot. Later proposals replace both members but do not rebuild the list.
        check(propose(m_proposal));
        m_requests = {
            { DrawLanRequest::Preview { m_candidate } },
            { DrawLanRequest::Confirm { m_candidate, m_lease_id, "готово" } },
            { DrawLanRequest::Release { station.morning, m_lease_id } },
            { DrawLanRequest::PullConfirmed { station.morning, pull().cursor } },
        };
    }

    // Speaks the protocol itself instead of through m_client, as the text need not be a request
    // that a client could write. Each call opens a session of its own.
    void ask(std::string_view text)
    {
        PairingCode code;
        std::ranges::copy(*decode_base64url(m_partner.code), code.begin());
        auto socket = Socket::connect(m_partner.address, std::chrono::seconds(1), {}).value();
        auto session = LanSession::open(std::move(socket), LanMode::peer, m_partner.admission.hello, derive_pairing_key(m_partner.competition_key, code), m_partner.package_digest).value();
        auto const reply = exchange_draw_request_as_peer(std::move(session), bytes_of(text));
        // Only an empty text may go unanswered. Even one that is no JSON has to get a readable
        // reply.
        check(text.empty() || (reply && json::read<DrawLanReply>(text_of(*reply))));
    }

    // Whether the coordinator has confirmed what the station has drawn.
    bool propose(DesktopDrawProposal const& proposal)
    {
        auto preview = build_draw_preview(station.open.roster, station.morning, {}, proposal);
        if (!preview)
            return false;
        m_candidate = { station.morning, random_uuid().value().to_string(), std::move(preview->proposal), std::move(preview->list.items) };
        auto const answer = m_client.send(m_partner, { DrawLanRequest::Preview { m_candidate } });
        if (!answer)
            return false;
        // Confirm has to name the lease from the preview's answer, so a refused preview ends the
        // attempt.
        m_lease_id = std::get<LanDrawResponse::Preview>(answer->kind).lease_id;
        return m_client.send(m_partner, { DrawLanRequest::Confirm { m_candidate, m_lease_id, "готово" } }).has_value();
    }

    LanDrawSnapshot pull()
    {
        auto const answer = m_client.send(m_partner, { DrawLanRequest::PullConfirmed { station.morning, {} } }).value();
        return std::get<LanDrawResponse::ConfirmedSnapshot>(answer.kind).snapshot.value();
    }

    DesktopDrawProposal const& good_proposal() const { return m_proposal; }
    std::vector<DrawLanRequest> const& good_requests() const { return m_requests; }

    OfficeComputer station { office_roster() };

private:
    OfficeNetwork m_network;
    TemporaryFolder m_folder;
    std::filesystem::path const m_path = workspace_database_in(m_folder.path);
    WorkspaceDatabases m_databases;
    OfficeComputer m_own { office_roster() };
    // Declared after the folder, path and databases that start() is given, so it is destroyed
    // before them.
    DrawLanCoordinator m_coordinator;
    DrawLanClient m_client;
    DrawLanPartner m_partner;
    DesktopDrawProposal const m_proposal { .schedule = DesktopDrawSchedule { "09:00", 300, {} }, .seed = std::string(64, 'a') };
    LanDrawCandidate m_candidate;
    std::string m_lease_id;
    std::vector<DrawLanRequest> m_requests;
};

// Changes the tree and not its text, so the result is still well-formed JSON and gets past the
// parser. With no input left the record stays as it was.
template<typename T>
json::Value changed(T const& record, Changes& changes)
{
    auto value = json::to_value(record);
    change_json(value, changes);
    return value;
}

}

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size)
{
    static Office office;
    Changes changes({ data, size });
    // One byte chooses the case: 6 gives 6 % 4 = 2, a changed proposal. An empty input gives 0 and
    // so asks with an empty text.
    switch (changes.pick(4)) {
    case 0:
        office.ask(text_of(changes.rest()));
        break;
    case 1: {
        auto const& requests = office.good_requests();
        office.ask(json::write(changed(requests[changes.pick(requests.size())], changes)));
        break;
    }
    case 2:
        if (auto const proposal = json::read<DesktopDrawProposal>(changed(office.good_proposal(), changes)))
            office.propose(*proposal);
        break;
    case 3:
        if (auto const snapshot = json::read<LanDrawSnapshot>(changed(office.pull(), changes))) {
            // A new computer each time keeps changed snapshots away from the station that is
            // checked below. It may refuse one, but what it stores it must be able to list.
            OfficeComputer follower { office_roster() };
            if (store_confirmed_snapshot(follower.competition, *snapshot))
                check(list_draw_lan_confirmed(follower.competition).has_value());
        }
        break;
    }
    // Runs even when nothing new was confirmed, so storing the same snapshot again must succeed
    // too.
    check(store_confirmed_snapshot(office.station.competition, office.pull()).has_value());
    check(list_draw_lan_confirmed(office.station.competition).has_value());
    return 0;
}

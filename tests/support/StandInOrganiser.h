#pragma once

#include "support/OrganiserKey.h"
#include "support/StandInService.h"

// The part of the stand-in service that lends competitions: it issues grants, tells their state, renews them, and gives them to
// another account. Who invites others to the local network is the coordinator there, and who redeems the invitation a peer.
//
//     StandInService service;
//     StandInOrganiser organiser(service);
//     organiser.lend(roster);
//     TestProgram program(organiser.surroundings());
class StandInOrganiser {
public:
    explicit StandInOrganiser(StandInService&);

    // To every account that asks. Another roster of the same competition takes the place of the first.
    void lend(DesktopRoster const&);

    // Every account loses its right to what was lent so far. Whoever asks for it next, if it is another one, gets it.
    void withdraw();

    // The grant with which a copy works, if the key is the copy's.
    std::optional<OfflineGrant> find_working_grant(std::string const& grant_id, std::string const& status_key);

    // For a program that knows this organiser.
    Surroundings surroundings() const;
    // The same for one in a process of its own (support/HostOptions.h).
    std::vector<std::string> host_options() const;

    // With which the organiser signs.
    SigningKey const& key() const { return m_key; }

    // Change these only while no request is under way.
    std::chrono::seconds lent_for { std::chrono::hours(24) };
    // What happens while the next request is being answered.
    std::function<void()> meanwhile;

private:
    using Request = StandInService::Request;
    using Reply = StandInService::Reply;

    struct Competition {
        std::string id;
        std::string package;
        std::string transfer_code;
    };
    struct LentCopy {
        OfflineGrant grant;
        std::string status_key;
        Uuid request_id;
        Handoff handoff {};
        std::uint32_t revision { 1 };
        std::string successor_id {}; // of its grant
        std::optional<LanRole> lan_role {};
    };
    struct Invitation {
        std::string code;
        OfflineGrant grant; // of who invites
        LanInviteBody body;
    };

    Reply issue(Request const&, std::string const& competition_id);
    Reply tell_state(Request const&, std::string const& grant_id);
    Reply renew(Request const&, std::string const& grant_id);
    Reply hand_off(Request const&, std::string const& grant_id);

    Reply invite(Request const&, std::string const& grant_id);
    Reply redeem(Request const&, std::string const&);
    Reply renew_permit(Request const&, std::string const& grant_id);

    LentCopy* find(std::string const& grant_id);
    // For the account that has the right to it.
    LentCopy* find_working(std::string const& grant_id, std::string const& status_key);
    // Whoever repeats a request gets the same copy again.
    LentCopy& lend_copy(OfflineGrant, Uuid const& request_id, std::string const& status_key);
    SignedOfflineDocument permit_for(LentCopy const&) const;
    void set_time(OfflineGrant&) const;
    SignedOfflineDocument receipt_for(LentCopy const&, std::string const& nonce) const;

    StandInService& m_service;
    SigningKey m_key { { 1, 2, 3 } };
    std::mutex m_mutex; // guards all below
    std::vector<Competition> m_competitions;
    std::list<LentCopy> m_lent;
    std::vector<Invitation> m_invitations;
};

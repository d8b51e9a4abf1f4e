/*
 * Checks that two computers exchange a draw request only while both hold a valid permit for the
 * same loan. The fixture installs one package in two storages, once as coordinator and once as
 * peer, and joins them through a pair of connected sockets. An admission carries the signed permit
 * to be shown and the enrollment it is checked against. Tests alter the permit, withdraw the right
 * in the middle of an exchange, or speak the peer's side frame by frame.
 */
#include "managed/LanAdmission.h"

#include <future>

#include "ManagedTest.h"
#include "support/ConnectedSockets.h"

using namespace std::literals;

// Two computers with copies of one competition: the host coordinates, the peer asks.
class LanAdmission : public ManagedTest {
protected:
    struct Computer {
        ManagedStorage& storage;
        LanPermit permit;
        std::shared_ptr<OpenManagedSlot const> copy;

        // The document shown is separate from the computer's own permit, so a test can present a
        // false one while the enrollment stays right. The admission does not keep the copy open:
        // once copy is reset, it has ended.
        DrawAdmission admission(SignedOfflineDocument shown) const
        {
            return admit_by_permit({ &storage, copy->access.slot_id, copy->access.grant, copy, std::move(shown), copy->access.grant.expires_at, permit.role });
        }
    };

    // Tells whether the host's handler ran and whether the peer got its reply. Both are false when
    // admission was refused.
    struct Outcome {
        bool was_asked { false };
        bool was_answered { false };

        bool operator==(Outcome const&) const = default;
    };

    // The two grants agree in competition, workspace and package, and differ in grant id and
    // installation, as two loans of one competition do.
    Computer lend_to(ManagedStorage& to, LanRole role)
    {
        auto grant = grant_for("Кубок", package);
        grant.grant_id = sketched_id(std::string(name_of(role)));
        grant.installation_id = read_installation_id(to).value();
        to.pending_codes.add({}, account, *OperatorCode::parse(code));
        auto const access = install_managed_slot(to, {}, { sign_document(key, grant), package, any_code }, any_code, code).value();
        return { to, { grant, role }, std::make_shared<OpenManagedSlot const>(open_managed_slot(to, access.slot_id, code).value()) };
    }

    // The hello of the admission goes into the opening of the session, before any permit is shown.
    static Result<void, LanError> serve(Socket socket, std::function<Result<Bytes>(ByteView)> const& handle, DrawAdmission const& admission)
    {
        return serve_draw_request_as_host(TRY(LanSession::open(std::move(socket), LanMode::host, admission.hello, {}, {})), handle, admission);
    }

    static Result<Bytes, LanError> ask(Socket socket, DrawAdmission const& admission)
    {
        return exchange_draw_request_as_peer(TRY(LanSession::open(std::move(socket), LanMode::peer, admission.hello, {}, {})), Bytes { 1 }, admission);
    }

    // Plays one whole exchange. The meanwhile function runs inside the host's handler, after
    // admission and before the reply, which is where a right can be lost halfway.
    Outcome exchange(
        DrawAdmission const& of_host, DrawAdmission const& of_peer, std::function<void()> const& meanwhile = [] {})
    {
        ConnectedSockets ends;
        Outcome outcome;
        // Host and peer wait for each other's frames, so they can't run one after the other.
        auto host = std::async([&] {
            auto const handle = [&](ByteView) -> Result<Bytes> {
                outcome.was_asked = true;
                meanwhile();
                return Bytes { 1 };
            };
            return serve(std::move(ends.host), handle, of_host);
        });
        outcome.was_answered = ask(std::move(ends.peer), of_peer).has_value();
        // Waiting for the host here also keeps the sockets and the outcome alive until its task is
        // done. Both ends must agree on whether the exchange succeeded.
        EXPECT_EQ(host.get().has_value(), outcome.was_answered);
        return outcome;
    }

    DrawAdmission admission(Computer const& computer) const { return computer.admission(sign_document(key, computer.permit)); }

    // Made once, so that both grants carry the same hash. It has to stand above host and peer,
    // whose initialisers use it through lend_to.
    std::string const package = make_roster_package(roster("Кубок"), any_code);
    // A store in a folder of its own plays the second computer, while databases and gates are
    // shared with the first.
    ManagedStorage other_storage { AuthorizationStore(home.path / "other/managed-workspaces"), databases, storage.gates };
    Computer host = lend_to(storage, LanRole::Coordinator);
    Computer peer = lend_to(other_storage, LanRole::Peer);
};

TEST_F(LanAdmission, IsForCopiesOfOneCompetitionInTheirRoles)
{
    Outcome const refused;
    EXPECT_EQ(exchange(admission(host), admission(peer)), (Outcome { true, true }));
    EXPECT_EQ(exchange(admission(host), {}), refused) << "a computer without a permit";
    EXPECT_EQ(exchange({}, admission(peer)), refused) << "a coordinator without a permit";

    // Each change is signed with the organiser's real key, so a refusal comes from the contents
    // and not from the signature.
    struct {
        char const* what;
        std::function<void(LanPermit&)> change;
    } const cases[] {
        { "the role of the other", [](LanPermit& permit) { permit.role = permit.role == LanRole::Peer ? LanRole::Coordinator : LanRole::Peer; } },
        { "another competition", [](LanPermit& permit) { permit.grant.competition_id = sketched_id("Приз"); } },
        { "another loan of the competition", [](LanPermit& permit) { permit.grant.workspace_id = sketched_id("Приз"); } },
        { "another roster", [](LanPermit& permit) { permit.grant.package_sha256[0] ^= 1; } },
        { "another service", [](LanPermit& permit) { permit.grant.channel = Channel::Test; } },
        { "a time that is over", [](LanPermit& permit) { permit.grant.expires_at = now(); } },
    };
    for (auto const& [what, change] : cases) {
        for (auto* computer : { &host, &peer }) {
            auto const earlier = computer->permit;
            change(computer->permit);
            auto const shown = sign_document(key, computer->permit);
            // Put back before the exchange, because the admission takes its role from the permit.
            // Only the signed document carries the change.
            computer->permit = earlier;
            EXPECT_EQ(computer == &host ? exchange(host.admission(shown), admission(peer)) : exchange(admission(host), peer.admission(shown)), refused) << what;
        }
    }
    // Here the contents are right and only the key is wrong.
    SigningKey const forger { { 8 } };
    EXPECT_EQ(exchange(host.admission(sign_document(forger, host.permit)), admission(peer)), refused);
    EXPECT_EQ(exchange(admission(host), peer.admission(sign_document(forger, peer.permit))), refused);
}

TEST_F(LanAdmission, EndsWithTheRightOfEither)
{
    EXPECT_TRUE(admission(host).check(LanMode::host));
    EXPECT_EQ(admission(host).check(LanMode::peer).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(admission(peer).check(LanMode::host).error(), ErrorCode::managed_access_denied);

    auto const of_host = admission(host);
    auto const of_peer = admission(peer);
    Outcome const unanswered { true, false };
    // The handler has run, but the right is checked again before the reply goes out, so the peer
    // gets nothing.
    EXPECT_EQ(exchange(of_host, of_peer, [&] { host.copy.reset(); }), unanswered);
    EXPECT_EQ(of_host.check(LanMode::host).error(), ErrorCode::managed_access_denied);
    // With the copy closed, the same admission no longer gets as far as the handler.
    EXPECT_EQ(exchange(of_host, of_peer), Outcome {});

    // The earlier admission stays tied to the closed copy, so the reopened one needs a new
    // admission.
    host.copy = std::make_shared<OpenManagedSlot const>(open_managed_slot(storage, list_managed_slots(storage).value().front().id, code).value());
    EXPECT_EQ(exchange(admission(host), of_peer, [&] { clock.pass(24h); }), unanswered);
    EXPECT_EQ(of_peer.check(LanMode::peer).error(), ErrorCode::managed_grant_expired);
}

TEST_F(LanAdmission, OutlivesWhatPasses)
{
    auto const of_host = admission(host);
    auto const key_file = home.path / "config/local.trevalon.keys/data-protection.key";
    std::filesystem::rename(key_file, home.path / "key");
    // A key file that can't be found may come back, so the check fails without ending the
    // admission.
    EXPECT_EQ(of_host.check(LanMode::host).error(), ErrorCode::managed_access_unavailable);
    EXPECT_FALSE(of_host.has_ended());
    std::filesystem::rename(home.path / "key", key_file);

    clock.pass(1min);
    EXPECT_TRUE(of_host.check(LanMode::host));
    // Ten seconds are more than the five that the clock test lets pass, so access is denied until
    // a signed answer confirms the time.
    clock.set_wall_clock_by(-10s); // as it may be set right over the network
    EXPECT_EQ(of_host.check(LanMode::host).error(), ErrorCode::managed_access_denied);
    EXPECT_FALSE(of_host.has_ended());
    auto const asked = StatusQuestion::about(host.copy->access).value();
    auto const tell = [&](std::uint32_t revision, Handoff handoff) { return store_status_receipt(storage, asked, answer(asked, revision, handoff), SlotLock::Held).has_value(); };
    // The revision is unchanged and nothing is handed over, so this answer only sets the clock
    // right.
    EXPECT_TRUE(tell(1, Handoff::None));
    EXPECT_TRUE(of_host.check(LanMode::host));

    EXPECT_TRUE(tell(2, Handoff::Pending)); // the right is withdrawn
    // Unlike the failures above, a withdrawn right is final for this admission.
    EXPECT_TRUE(of_host.has_ended());
}

// As another program would say it, in its own order and with more than there is to know.
TEST_F(LanAdmission, SpeaksTheWire)
{
    ConnectedSockets ends;
    auto answered = std::async([&] { return serve(
                                         std::move(ends.host), [](ByteView) -> Result<Bytes> { return Bytes { 2 }; }, admission(host)); });
    // The peer is played by hand, so the hello and the frame names are written out and a change to
    // either in the program shows up here.
    auto session = LanSession::open(std::move(ends.peer), LanMode::peer, "trevalon.desktop-managed-draw-lan:1", {}, {}).value();
    auto const shown = json::parse(text_of(session.read_frame("managed-host-permit", 4096).value())).value();
    EXPECT_EQ(json::read<SignedOfflineDocument>(*shown.find("permit")).value(), sign_document(key, host.permit));
    // An unknown member comes first and a line break last, and the host has to accept both.
    auto const own = "{\"role\":1, \"permit\":" + json::write(sign_document(key, peer.permit)) + "}\n";
    EXPECT_TRUE(session.write_frame("managed-peer-permit", bytes_of(own), 4096));
    EXPECT_TRUE(session.write_frame("draw-request", Bytes { 1 }, 1));
    // The host shows its permit first, then reads the peer's, and only then takes the request and
    // replies.
    EXPECT_EQ(session.read_frame("draw-reply", 1).value(), Bytes { 2 });
    EXPECT_TRUE(answered.get());
}

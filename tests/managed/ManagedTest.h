/*
 * Sets up an installation in a temporary folder, with an organiser's key, a test clock and a
 * managed storage. A test makes a roster, packs and grants it, and installs it as a slot that
 * opens with the operator code. Status receipts are signed with the same key, so a test can play
 * the organiser and change the grant's standing afterwards.
 */
#pragma once

#include <gtest/gtest.h>

#include "base/Hex.h"
#include "managed/GrantChanges.h"
#include "managed/ManagedBackup.h"
#include "platform/Clock.h"
#include "platform/Sealing.h"
#include "support/OrganiserKey.h"
#include "support/RosterMaker.h"
#include "support/TemporaryFolder.h"
#include "support/TestClock.h"

// An installation whose organiser lends it competitions for a day.
class ManagedTest : public testing::Test {
protected:
    // Runs once home exists and before the members of a derived fixture are built, so these
    // already work with the temporary configuration folder.
    ManagedTest() { setenv("XDG_CONFIG_HOME", (home.path / "config").c_str(), 1); }

    static constexpr auto account = "0a000000-0000-4000-8000-000000000001";
    static constexpr auto successor = "0a000000-0000-4000-8000-000000000002";
    static constexpr auto code = "ABCD-EFGH-2345-6789";

    static std::uint64_t now() { return utc_milliseconds() / 1000; }

    static DesktopRoster roster(std::string const& name, std::string const& version = "1")
    {
        return make_roster(RosterSketch { .name = name, .roster_version = version, .programs = { { .name = name + ": езда", .starts = { { "Белова Анна", "Гранит" } } } } });
    }

    // The hash binds the grant to these package bytes, and the installation id to this storage. It
    // runs for 86400 seconds from now.
    OfflineGrant grant_for(std::string const& name, std::string const& package)
    {
        return {
            .grant_id = sketched_id("grant: " + name),
            .account_id = account,
            .installation_id = read_installation_id(storage).value(),
            .workspace_id = sketched_id("workspace: " + name),
            .competition_id = sketched_id(name),
            .package_sha256 = to_hex(sha256(bytes_of(package))),
            .issued_at = now(),
            .expires_at = now() + 24 * 60 * 60,
            .revision = 1,
        };
    }

    IssuedGrant issue(std::string const& name)
    {
        // Packed once, because the grant must carry the hash of the very bytes that are handed
        // out.
        auto package = make_roster_package(roster(name), any_code);
        return { sign_document(key, grant_for(name, package)), package, any_code };
    }

    // A copy that opens with the code.
    SlotAccess install(std::string const& name)
    {
        // The code is made known for the account named in the grant before the installation uses
        // it. The package itself is opened with any_code.
        storage.pending_codes.add({}, account, *OperatorCode::parse(code));
        return install_managed_slot(storage, {}, issue(name), any_code, code).value();
    }

    SignedOfflineDocument answer(StatusQuestion const& asked, std::uint32_t revision, Handoff handoff)
    {
        // Grant id and nonce are taken from the question, which ties the receipt to it.
        return sign_document(key, StatusReceipt { asked.access.grant.grant_id, asked.question.nonce, now(), revision, {}, handoff });
    }

    // The answer of the service to a question that is asked now.
    Result<SlotAccess> refresh(SlotAccess const& access, std::uint32_t revision = 1, Handoff handoff = {})
    {
        auto const asked = StatusQuestion::about(access).value();
        // Takes the slot's lock itself, so a test that has the slot open stores its receipt with
        // SlotLock::Held instead.
        return store_status_receipt(storage, asked, answer(asked, revision, handoff), SlotLock::Take);
    }

    TemporaryFolder home;
    TestClock clock;
    SigningKey key { { 7 } };
    WorkspaceDatabases databases;
    // Built from home, databases and key, which therefore have to be declared above it.
    ManagedStorage storage { AuthorizationStore(home.path / "data/managed-workspaces"), databases, accept_organiser(key.public_key()) };
};

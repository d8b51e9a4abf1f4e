/*
 * Follows one managed slot through its life on a computer: a signed grant is installed, opened
 * with an operator code, kept current by receipts, renewed, and handed to a successor. The tests
 * share the fixture's storage, clock, signing key and code, and move the clock themselves. An
 * access returned by one step is the argument of the next, so a test can also present one that has
 * become outdated. Refusals are checked by their exact error code, and mostly followed by a step
 * that must still succeed, which shows that the refusal did no harm.
 */
#include "ManagedTest.h"

namespace fs = std::filesystem;

using ManagedSlots = ManagedTest;

// As long as the installed grant lives: a minute before it is over the slot still opens, and when
// it is over the grant has expired.
static constexpr std::chrono::hours day { 24 };

// A receipt that was signed elsewhere.
TEST(SignedDocuments, CountForTheirChannelAndKindAlone)
{
    Bytes32 organiser;
    // The 64 hex digits make exactly the 32 bytes that organiser holds. The copy checks no bounds,
    // so a longer text would be written past its end.
    std::ranges::copy(parse_hex("8a88e3dd7409f195fd52db2d3cba5d72ca6709bf1d94121bf3748801b40f6f5c").value(), organiser.begin());
    SignedOfflineDocument const document {
        "eyJncmFudElkIjoiMmYxYzJhNTItOWQwZi00YzQzLThmM2UtNmYwZjdjMWY1YjExIiwibm9uY2UiOiJBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBQUFBIiwiaXNzdWVk"
        "QXQiOjE3OTg3MDAwMDAsInJldmlzaW9uIjoyLCJjaGFubmVsIjoidGVzdCIsImhhbmRvZmYiOjF9",
        "UPt21LxwABZX4gZSb6Kdv0Q4j_MoJGOIr9Tle6G1ajFV33GgZ-VdTfeFwopA_8Wi6iSKLm4CdQGXMfx-NJkFDQ"
    };
    auto const gates = accept_organiser(organiser);
    // Gates built from the organiser's public key are enough here, as nothing but the signed text
    // is looked at: no storage and no slot take part.
    auto const receipt = gates.verify_receipt(Channel::Test, document);
    ASSERT_TRUE(receipt);
    EXPECT_EQ(receipt->revision, 2);
    EXPECT_EQ(receipt->handoff, Handoff::Pending);
    // The document that has just been accepted is presented again with one circumstance changed
    // each time: another channel, a grant expected instead of a receipt, another signature under
    // the same payload, and gates that were given no key. Each change alone must be enough for a
    // refusal.
    EXPECT_FALSE(gates.verify_receipt(Channel::Production, document));
    EXPECT_FALSE(gates.verify_grant(Channel::Test, document));
    EXPECT_FALSE(gates.verify_receipt(Channel::Test, { document.payload, "AA" }));
    EXPECT_FALSE(OrganiserGates().verify_receipt(Channel::Test, document));
}

TEST_F(ManagedSlots, OpenWithTheCodeOfTheirOperator)
{
    // Asking for a list before anything is installed is no error, and must not create the folder
    // of the storage either.
    EXPECT_TRUE(list_managed_slots(storage)->empty());
    EXPECT_FALSE(exists(storage.root()));

    auto const access = install("Кубок");
    EXPECT_EQ(access.status, SlotStatus::Active);
    auto const entries = list_managed_slots(storage).value();
    ASSERT_EQ(entries.size(), 1);
    EXPECT_EQ(entries[0].id, access.slot_id);
    EXPECT_FALSE(entries[0].unavailable);
    {
        // Blanks around the code, small letters and missing dashes are forgiven. The slot stays
        // taken for as long as this result lives, so the inner scope decides when the others may
        // have it.
        auto const open = open_managed_slot(storage, access.slot_id, " abcdefgh23456789 ").value();
        EXPECT_EQ(open.roster.roster, roster("Кубок"));
        EXPECT_EQ(open.access.grant, access.grant);
        EXPECT_TRUE(open.status.roster_imported);
        // Nobody else gets at it meanwhile.
        EXPECT_EQ(open_managed_slot(storage, access.slot_id, code).error(), ErrorCode::workspace_busy);
        // A receipt changes the stored slot, so it needs the same lock as opening does, and meets
        // the same refusal.
        EXPECT_EQ(refresh(access).error(), ErrorCode::workspace_busy);
    }
    // The call that was refused as busy succeeds now, because the lock went away with the result
    // at the end of the scope.
    EXPECT_TRUE(open_managed_slot(storage, access.slot_id, code));

    // Unlike codes, ids must be written exactly as they were given out. The case below needs an id
    // with at least one letter in it, otherwise both spellings are the same.
    auto upper_case = access.slot_id;
    std::ranges::transform(upper_case, upper_case.begin(), [](char letter) { return std::toupper(letter); });
    struct Case {
        std::string slot_id;
        std::string code;
        ErrorCode refusal;
    };
    // The error tells what was wrong. A wrong code and one with misplaced dashes are invalid
    // codes, an id that is not in the proper form is denied before it can lead out of the slots
    // folder, and a proper id without a slot is unavailable.
    for (auto const& test : std::vector<Case> {
             { access.slot_id, "BBCD-EFGH-2345-6789", ErrorCode::managed_operator_code_invalid },
             { access.slot_id, "ABC-DEFGH-2345-6789", ErrorCode::managed_operator_code_invalid },
             { upper_case, code, ErrorCode::managed_access_denied },
             { "../" + access.slot_id, code, ErrorCode::managed_access_denied },
             { sketched_id("none"), code, ErrorCode::managed_access_unavailable } })
        EXPECT_EQ(open_managed_slot(storage, test.slot_id, test.code).error(), test.refusal) << test.slot_id << test.code;

    // Nor by a program that knows no key of the organiser, such as the shipped one.
    ManagedStorage const shipped { AuthorizationStore(storage.root()), databases };
    EXPECT_EQ(open_managed_slot(shipped, access.slot_id, code).error(), ErrorCode::managed_operator_code_invalid);
    // The slot does not vanish from the list when its grant cannot be verified. It is only marked,
    // so an entry at index 0 is still there.
    EXPECT_TRUE(list_managed_slots(shipped)->at(0).unavailable);

    auto const folder = storage.root() / "slots" / access.slot_id;
    // Everything in the slot can still be reached under its old path, and nothing in it has
    // changed. Only the folder itself is a link now, and that alone must make the slot
    // unavailable.
    fs::rename(folder, home.path / "moved");
    fs::create_directory_symlink(home.path / "moved", folder);
    EXPECT_TRUE(list_managed_slots(storage)->at(0).unavailable);
    EXPECT_EQ(open_managed_slot(storage, access.slot_id, code).error(), ErrorCode::managed_access_unavailable);
}

TEST_F(ManagedSlots, MakeWaitWhoGuesses)
{
    auto const slot = install("Кубок").slot_id;
    auto const other = install("Финал").slot_id;
    // A wrong code and a right one that comes too early give the same error, so this is true for
    // both. What tells them apart is whether the code that was typed is the right one.
    auto const refused = [&](std::string const& id, char const* typed) { return open_managed_slot(storage, id, typed).error() == ErrorCode::managed_operator_code_invalid; };
    // Attempts 0, 2 and 4 go to one slot, 1 and 3 to the other. Neither sees five failures, so the
    // wait that follows shows that they are counted together.
    for (int attempt = 0; attempt < 5; ++attempt)
        EXPECT_TRUE(refused(attempt % 2 ? slot : other, "ABCD-EFGH-2345-678A"));
    // Everybody waits a second, in every program and for every copy, but not longer for having asked.
    ManagedStorage const second_window { AuthorizationStore(storage.root()), databases, storage.gates };
    EXPECT_TRUE(refused(slot, code));
    EXPECT_EQ(open_managed_slot(second_window, slot, code).error(), ErrorCode::managed_operator_code_invalid);
    clock.pass(std::chrono::seconds(1));
    // The first wait is over, so this guess is looked at and counted as the sixth failure, which
    // starts a longer wait.
    EXPECT_TRUE(refused(slot, "ABCD-EFGH-2345-678A"));
    clock.pass(std::chrono::seconds(1));
    // One second was enough after the fifth failure but is not after the sixth. The right code is
    // refused here without being counted, or the wait would not end below.
    EXPECT_TRUE(refused(slot, code));
    // Setting the clock of the computer back by three seconds must neither end the wait nor
    // lengthen it: one more second that really passes, the second since the sixth failure, is
    // enough.
    clock.set_wall_clock_by(std::chrono::seconds(-3));
    EXPECT_TRUE(refused(slot, code));
    clock.pass(std::chrono::seconds(1));
    EXPECT_TRUE(open_managed_slot(storage, slot, code));
    // The success before this has cleared the count. A single new failure therefore starts no
    // wait, and the right code works at once.
    EXPECT_TRUE(refused(slot, "ABCD-EFGH-2345-678A"));
    EXPECT_TRUE(open_managed_slot(storage, slot, code));
}

TEST_F(ManagedSlots, CloseWhenTheirTimeIsOver)
{
    auto const slot = install("Кубок").slot_id;
    // A clock that stands before the time already seen could stretch a grant, so the slot closes.
    clock.set_wall_clock_by(-day);
    EXPECT_EQ(open_managed_slot(storage, slot, code).error(), ErrorCode::managed_access_denied);
    clock.set_wall_clock_by(day);
    // Right again, but only the organiser can say so.
    EXPECT_EQ(open_managed_slot(storage, slot, code).error(), ErrorCode::managed_access_denied);
    // Unlocking still works where opening is denied. It yields the access that is needed to ask
    // the organiser, whose receipt then makes the slot active again.
    auto const access = unlock_managed_slot(storage, slot, code)->access;
    EXPECT_EQ(access.status, SlotStatus::ClockChanged);
    EXPECT_EQ(refresh(access)->status, SlotStatus::Active);
    EXPECT_TRUE(open_managed_slot(storage, slot, code));

    // The two changes of the clock have cancelled each other out, so the grant has its whole day
    // left. It is good for 23 hours and 59 minutes, and over at the very moment its day ends.
    clock.pass(day - std::chrono::minutes(1));
    EXPECT_TRUE(open_managed_slot(storage, slot, code));
    clock.pass(std::chrono::minutes(1));
    EXPECT_EQ(open_managed_slot(storage, slot, code).error(), ErrorCode::managed_grant_expired);
}

TEST_F(ManagedSlots, AreMadeOnlyOfWhatTheOrganiserHasIssuedForThisComputer)
{
    // One of the two functions is set in each case: change alters the grant before it is signed,
    // change_answer alters the finished answer afterwards.
    struct Case {
        char const* name;
        ErrorCode refusal;
        std::function<void(OfflineGrant&)> change;
        std::function<void(IssuedGrant&)> change_answer;
    };
    // The limits are tried at their edges. 259'201 seconds are one more than three days of 86'400,
    // and a grant that ends when it begins has no time at all. The case that is over moves both
    // ends back by two days, so its length stays valid and only its end can be the reason.
    std::vector<Case> const cases {
        { "other installation", ErrorCode::managed_access_denied, [](auto& grant) { grant.installation_id[0] ^= 1; } },
        { "other channel", ErrorCode::managed_access_denied, [](auto& grant) { grant.channel = Channel::Test; } },
        { "other competition", ErrorCode::managed_access_denied, [](auto& grant) { grant.competition_id = sketched_id("Финал"); } },
        { "other package", ErrorCode::managed_access_denied, [](auto& grant) { grant.package_sha256[63] ^= 1; } },
        { "too long", ErrorCode::managed_access_denied, [](auto& grant) { grant.expires_at = grant.issued_at + 259'201; } },
        { "no time at all", ErrorCode::managed_access_denied, [](auto& grant) { grant.expires_at = grant.issued_at; } },
        { "over", ErrorCode::managed_grant_expired, [](auto& grant) { grant.expires_at -= 2 * 24 * 60 * 60, grant.issued_at -= 2 * 24 * 60 * 60; } },
        { "forged", ErrorCode::managed_access_denied, {}, [](auto& issued) { issued.grant.signature[3] ^= 1; } },
        { "wrong transfer code", ErrorCode::managed_access_denied, {}, [](auto& issued) { issued.transfer_code[3] ^= 1; } },
    };
    auto const issued = issue("Кубок");
    // An account's first slot needs a code that is already waiting for that account. It is added
    // once, before all the refusals, so the install that succeeds later also shows that they have
    // not used it up.
    storage.pending_codes.add({}, account, *OperatorCode::parse(code));
    for (auto const& test : cases) {
        auto grant = grant_for("Кубок", issued.package_text);
        if (test.change)
            test.change(grant);
        // Signed after the change, so the signature is right and the refusal must come from what
        // the grant says. Only the forged case spoils the signature itself.
        IssuedGrant changed { sign_document(key, grant), issued.package_text, issued.transfer_code };
        if (test.change_answer)
            test.change_answer(changed);
        EXPECT_EQ(install_managed_slot(storage, {}, changed, any_code, code).error(), test.refusal) << test.name;
    }
    EXPECT_EQ(install_managed_slot(storage, {}, issued, "short", code).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(install_managed_slot(storage, {}, issued, any_code, {}).error(), ErrorCode::managed_operator_code_invalid);
    // None of the refused answers may leave a slot behind, not even one that was refused late.
    EXPECT_TRUE(list_managed_slots(storage)->empty());

    ASSERT_TRUE(install_managed_slot(storage, {}, issued, any_code, code));
    // The same competition cannot be installed twice while the first copy is usable.
    EXPECT_EQ(install_managed_slot(storage, {}, issued, any_code, code).error(), ErrorCode::roster_conflict);
    // The code was good once, and is now the account's own.
    storage.pending_codes.add({}, account, *OperatorCode::parse("2222222222222222"));
    // Although this code is waiting for the account, it is refused: the account already has one
    // from its first slot, and a further slot must be installed with that.
    EXPECT_EQ(install_managed_slot(storage, {}, issue("Финал"), any_code, "2222222222222222").error(), ErrorCode::managed_operator_code_invalid);
    EXPECT_TRUE(install_managed_slot(storage, {}, issue("Финал"), any_code, code));

    // The service signs with a new key: the old copies are of no use, and in nobody's way.
    SigningKey const next_key { { 8 } };
    storage.gates = accept_organiser(next_key.public_key());
    auto const renewed = sign_document(next_key, grant_for("Кубок", issued.package_text));
    // The same competition was a conflict above. It is not now, because a copy whose grant no
    // longer verifies does not count as an existing one.
    EXPECT_TRUE(install_managed_slot(storage, {}, { renewed, issued.package_text, issued.transfer_code }, any_code, code));

    std::vector<std::string> names;
    for (auto const& entry : fs::directory_iterator(storage.root() / "slots"))
        names.push_back(entry.path().filename());
    // The first copy, the other competition and the renewed copy. The unusable one is not deleted,
    // and no refused attempt has left a folder.
    EXPECT_EQ(names.size(), 3);
}

TEST_F(ManagedSlots, TakeReceiptsInTheirOrder)
{
    auto const access = install("Кубок");
    auto const asked = StatusQuestion::about(access).value();
    auto const receipt = answer(asked, 1, {});
    // Too long for an answer: the question has grown old, and so its receipt is refused. A new
    // question does not rescue the receipt either, since it belongs to the question it was signed
    // for.
    clock.pass(std::chrono::seconds(121));
    EXPECT_EQ(store_status_receipt(storage, asked, receipt, SlotLock::Take).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(store_status_receipt(storage, StatusQuestion::about(access).value(), receipt, SlotLock::Take).error(), ErrorCode::managed_access_denied);

    struct Step {
        std::uint32_t revision;
        Handoff handoff;
        bool is_taken;
    };
    // A receipt must not lead backwards. After revision 2 the same number with another state is
    // refused, while revision 3 may be repeated unchanged. Revision 4 is refused as long as it
    // takes back the pending handoff, and taken when it completes it.
    for (auto const& step : { Step { 1, Handoff::Pending, false }, { 2, Handoff::None, true }, { 2, Handoff::Pending, false }, { 3, Handoff::Pending, true },
             { 3, Handoff::Pending, true }, { 3, Handoff::Completed, false }, { 4, Handoff::None, false }, { 2, Handoff::Pending, false }, { 4, Handoff::Completed, true } }) {
        // The access is the one from the install each time, so a step is measured against what the
        // earlier ones have stored and not against what the caller holds.
        auto const taken = refresh(access, step.revision, step.handoff);
        ASSERT_EQ(taken.has_value(), step.is_taken) << step.revision << static_cast<int>(step.handoff);
        if (taken) {
            EXPECT_EQ(taken->status, step.handoff == Handoff::None ? SlotStatus::Active : SlotStatus::Handoff);
            EXPECT_EQ(taken->revision(), step.revision);
        }
    }
}

TEST_F(ManagedSlots, AreRenewed)
{
    auto const access = install("Кубок");
    // The grant lasted one day and is over, which must not stop its renewal.
    clock.pass(2 * day);
    // Starts from a renewal that would be accepted, with the next revision and 60 seconds to live,
    // and lets the caller spoil one thing. So each refusal has one reason.
    auto const renew = [&](auto const& change) {
        auto grant = access.grant;
        grant.revision = 2;
        grant.issued_at = now();
        grant.expires_at = now() + 60;
        change(grant);
        return store_renewed_grant(storage, access, sign_document(key, grant));
    };
    EXPECT_EQ(renew([](auto& grant) { grant.revision = 1; }).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(renew([](auto& grant) { grant.grant_id = sketched_id("other"); }).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(renew([](auto& grant) { grant.account_id = successor; }).error(), ErrorCode::managed_access_denied);
    // Both times move back by 60 seconds, so the grant ends exactly now, and that already counts
    // as expired.
    EXPECT_EQ(renew([](auto& grant) { grant.issued_at -= 60, grant.expires_at -= 60; }).error(), ErrorCode::managed_grant_expired);
    auto const renewed = renew([](auto&) {});
    ASSERT_TRUE(renewed);
    EXPECT_EQ(renewed->revision(), 2);
    EXPECT_TRUE(open_managed_slot(storage, access.slot_id, code));
    // Whoever asked before the renewal knows nothing of the copy as it is now.
    EXPECT_EQ(renew([](auto& grant) { grant.revision = 3; }).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(refresh(access).error(), ErrorCode::managed_access_denied);

    ASSERT_TRUE(refresh(*renewed, 3, Handoff::Pending));
    auto grant = renewed->grant;
    grant.revision = 4;
    // The revision is newer and the grant's id and account are unchanged, but a handoff is
    // pending, and until it is settled the grant is not renewed.
    EXPECT_EQ(store_renewed_grant(storage, *renewed, sign_document(key, grant)).error(), ErrorCode::managed_access_denied);
}

TEST_F(ManagedSlots, GoToASuccessor)
{
    auto const next_code = "2345-6789-ABCD-EFGH";
    auto const access = install("Кубок");
    // A handoff can be prepared only after a receipt has said that one is pending. Next the
    // successor's code must be waiting for the successor's account, and the successor must be
    // another account than the present one.
    EXPECT_EQ(prepare_handoff(storage, access, successor, next_code).error(), ErrorCode::managed_access_denied);
    ASSERT_TRUE(refresh(access, 2, Handoff::Pending));
    EXPECT_EQ(prepare_handoff(storage, access, successor, next_code).error(), ErrorCode::managed_operator_code_invalid);
    storage.pending_codes.add({}, successor, *OperatorCode::parse(next_code));
    EXPECT_EQ(prepare_handoff(storage, access, account, code).error(), ErrorCode::managed_access_denied);
    auto const token = prepare_handoff(storage, access, successor, next_code).value();
    // Asking again gives the same token, so a repeated request does not make the first one
    // worthless.
    EXPECT_EQ(prepare_handoff(storage, access, successor, next_code), token);

    auto const unlocked = unlock_managed_slot(storage, access.slot_id, code).value();
    auto const asked = StatusQuestion::about(access).value();
    auto grant = access.grant;
    // A successor's grant is a new one: it has its own id and account, and its revisions begin at
    // 1 again. The receipt beside it still continues those of the old grant, with revision 3 after
    // 2.
    grant.grant_id = sketched_id("next grant");
    grant.account_id = successor;
    grant.revision = 1;
    IssuedHandoff const issued { sign_document(key, grant), answer(asked, 3, Handoff::Completed) };
    // Puts the given key into the question, and leaves the rest as it was asked. Only the token
    // from the preparation fits, so the first call below fails with a proper answer.
    auto const take = [&](IssuedHandoff const& handoff, std::string const& status_key) {
        auto question = asked.question;
        question.status_key = status_key;
        return store_handoff(storage, unlocked, question, handoff, next_code, SlotLock::Take);
    };
    EXPECT_EQ(take(issued, any_code).error(), ErrorCode::managed_access_denied);
    // The receipt answers another question, though it says the same. In the next line the receipt
    // is right but the grant is still the old account's.
    EXPECT_EQ(take({ issued.grant, answer(StatusQuestion::about(access).value(), 3, Handoff::Completed) }, token).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(take({ sign_document(key, access.grant), issued.receipt }, token).error(), ErrorCode::managed_access_denied);
    // The state was asked for once more before the answer came.
    ASSERT_TRUE(refresh(access, 3, Handoff::Completed));
    // Revision 3 is already stored as completed. The receipt in this answer repeats it exactly,
    // which is allowed, so the handoff can still be finished.
    auto const taken = take(issued, token);
    ASSERT_TRUE(taken);
    EXPECT_EQ(taken->status, SlotStatus::Active);
    EXPECT_EQ(taken->slot_id, access.slot_id);
    // The slot keeps its id and its roster, and only the code that opens it has changed hands.
    EXPECT_EQ(open_managed_slot(storage, access.slot_id, code).error(), ErrorCode::managed_operator_code_invalid);
    EXPECT_EQ(open_managed_slot(storage, access.slot_id, next_code)->roster.roster, roster("Кубок"));
}

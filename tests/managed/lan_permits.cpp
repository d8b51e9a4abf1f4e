/*
 * Checks how a LAN permit is stored beside an open copy, loaded as an enrollment and found again
 * once it is outdated. A permit counts only for the exact grant of the copy, and an enrollment
 * only for the copy it was loaded with. After a renewal or a handoff the old permit no longer
 * loads, but it can still be found, so that a new one can take its place. The fixture keeps one
 * installed slot open throughout and closes it where an operation needs the lock.
 */
#include "managed/LanPermits.h"

#include "ManagedTest.h"

class LanPermits : public ManagedTest {
protected:
    LanPermits()
    {
        install("Кубок");
        open();
    }

    void open(char const* with_code = code)
    {
        // The old copy is let go first, so that the slot is not held twice.
        copy.reset();
        auto const slot_id = list_managed_slots(storage).value().front().id;
        copy = std::make_shared<OpenManagedSlot const>(open_managed_slot(storage, slot_id, with_code).value());
    }

    OfflineGrant const& grant() const { return copy->access.grant; }

    // The role expected is Coordinator each time, so a permit with another role must be refused.
    // The default role is Coordinator too.
    Result<> keep(OfflineGrant const& grant, LanRole role = {}) { return store_lan_permit(storage, *copy, sign_document(key, LanPermit { grant, role }), LanRole::Coordinator); }

    void renew()
    {
        auto next = grant();
        ++next.revision;
        next.issued_at = now();
        next.expires_at = now() + 24 * 60 * 60;
        // Copied before the reset, because what grant() refers to goes away with the copy.
        auto const access = copy->access;
        copy.reset();
        ASSERT_TRUE(store_renewed_grant(storage, access, sign_document(key, next)));
        open();
    }

    // Changes the row that is there.
    void change_row(std::string const& assignment)
    {
        auto const change = [&](Authorization& authorization) -> Result<> {
            // There is no WHERE, so this relies on the table holding a single row.
            TRY(execute_batch(authorization.database, "UPDATE managed_lan_permit SET " + assignment));
            return {};
        };
        ASSERT_TRUE(storage.store.update(change));
    }

    std::shared_ptr<OpenManagedSlot const> copy;
};

TEST_F(LanPermits, HoldForTheGrantOfAnOpenCopy)
{
    // Having no permit is an empty result and not an error.
    EXPECT_FALSE(load_lan_enrollment(storage, copy).value());
    auto other = grant();
    other.account_id = successor;
    EXPECT_EQ(keep(other).error(), ErrorCode::managed_access_denied);
    other = grant();
    // The grant is the copy's own but for a revision one too high, so the permit has to match it
    // exactly.
    ++other.revision;
    EXPECT_EQ(keep(other).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(keep(grant(), LanRole::Peer).error(), ErrorCode::managed_access_denied);
    EXPECT_EQ(store_lan_permit(storage, *copy, sign_document(SigningKey { { 8 } }, LanPermit { grant() }), {}).error(), ErrorCode::managed_access_denied);
    // None of the refused permits may have left a row behind.
    EXPECT_FALSE(load_lan_enrollment(storage, copy).value());

    ASSERT_TRUE(keep(grant()));
    auto enrollment = load_lan_enrollment(storage, copy).value().value();
    EXPECT_EQ(enrollment.role, LanRole::Coordinator);
    EXPECT_TRUE(check_lan_enrollment(enrollment));
    EXPECT_FALSE(find_outdated_lan_permit(storage, *copy).value());

    // An enrollment may not outlast its grant, not even by a second. The true end is kept and put
    // back below, so that the next refusal comes from the reopening alone.
    auto const end = std::exchange(enrollment.expires_at, grant().expires_at + 1);
    EXPECT_EQ(check_lan_enrollment(enrollment).error(), ErrorCode::managed_access_denied);
    enrollment.expires_at = now();
    EXPECT_EQ(check_lan_enrollment(enrollment).error(), ErrorCode::managed_grant_expired);
    enrollment.expires_at = end;

    open();
    // The permit is still stored, but this enrollment belongs to the copy that was closed. Loading
    // it again is enough, without a new permit.
    EXPECT_EQ(check_lan_enrollment(enrollment).error(), ErrorCode::managed_access_denied);
    enrollment = load_lan_enrollment(storage, copy).value().value();
    clock.pass(std::chrono::hours(24));
    EXPECT_EQ(check_lan_enrollment(enrollment).error(), ErrorCode::managed_grant_expired);
    EXPECT_EQ(load_lan_enrollment(storage, copy).error(), ErrorCode::managed_grant_expired);
    EXPECT_EQ(keep(grant()).error(), ErrorCode::managed_grant_expired);
}

// The organiser has said something else about the grant since the copy was opened.
TEST_F(LanPermits, EndWithTheRight)
{
    ASSERT_TRUE(keep(grant()));
    auto const enrollment = load_lan_enrollment(storage, copy).value().value();
    auto const asked = StatusQuestion::about(copy->access).value();
    // The copy stays open with the grant it was opened with, so the check has to notice the newer
    // receipt in the storage.
    ASSERT_TRUE(store_status_receipt(storage, asked, answer(asked, 2, Handoff::Pending), SlotLock::Held));
    EXPECT_EQ(check_lan_enrollment(enrollment).error(), ErrorCode::managed_access_denied);
}

TEST_F(LanPermits, AreReplacedAfterARenewal)
{
    ASSERT_TRUE(keep(grant()));
    renew();
    EXPECT_FALSE(load_lan_enrollment(storage, copy).value());
    // The role of the old permit is kept, which tells what to ask for in its place.
    EXPECT_EQ(find_outdated_lan_permit(storage, *copy).value().value().role, LanRole::Coordinator);
    ASSERT_TRUE(keep(grant()));
    EXPECT_TRUE(load_lan_enrollment(storage, copy).value());
    EXPECT_FALSE(find_outdated_lan_permit(storage, *copy).value());
}

TEST_F(LanPermits, AreReplacedAfterAHandoff)
{
    ASSERT_TRUE(keep(grant()));
    // The roster key is needed to store the handoff, so it is taken out before the copy is closed.
    auto const unlocked = copy->unlocked();
    copy.reset();
    // The copy is closed by now, which this needs, since it takes the slot's lock itself.
    auto const access = refresh(unlocked.access, 2, Handoff::Pending).value();
    storage.pending_codes.add({}, successor, *OperatorCode::parse("2222222222222222"));
    auto question = StatusQuestion::about(access).value();
    // The status key goes into the question before the answer is signed, and the same question is
    // later stored with the handoff.
    question.question.status_key = prepare_handoff(storage, access, successor, "2222222222222222").value();
    auto next = access.grant;
    next.grant_id = sketched_id("next grant");
    next.account_id = successor;
    next.issued_at = now();
    // The receipt still names the old grant, because the question was about that one, while the
    // new grant has its own id and account.
    IssuedHandoff const issued { sign_document(key, next), answer(question, 3, Handoff::Completed) };
    ASSERT_TRUE(store_handoff(storage, { access, unlocked.roster_key }, question.question, issued, "2222222222222222", SlotLock::Take));
    open("2222222222222222");
    EXPECT_FALSE(load_lan_enrollment(storage, copy).value());
    // The permit was issued for the former grant, and the handoff recorded here links it to the
    // present one.
    EXPECT_TRUE(find_outdated_lan_permit(storage, *copy).value());

    // A permit of a grant that was never handed over here is of no use.
    change_row("grant_id = '" + sketched_id("foreign grant") + "'");
    EXPECT_FALSE(find_outdated_lan_permit(storage, *copy).value());
}

TEST_F(LanPermits, AreAbsentWhenDamaged)
{
    ASSERT_TRUE(keep(grant()));
    // The length stays the same, so only the contents are spoilt.
    change_row("sealed = zeroblob(length(sealed))");
    EXPECT_FALSE(load_lan_enrollment(storage, copy).value());
    renew();
    // A damaged permit can't tell its role, so after a renewal it isn't offered for replacement
    // either.
    EXPECT_FALSE(find_outdated_lan_permit(storage, *copy).value());
}

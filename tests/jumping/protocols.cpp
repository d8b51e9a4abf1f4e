/*
 * Each Office plays one computer with its own workspace, and the tests follow jumping protocols as
 * they are entered, logged, exchanged, reviewed and confirmed between several of them. Saving and
 * confirming both go through record, which remembers the input once its transaction is committed;
 * the review list is then worked out from that remembered input and the journal read afresh from
 * the database. Journals travel only by receive_from, one way at a time, so the order of saves and
 * exchanges decides who knows what. The JumpingJournal tests go at the log itself with altered,
 * unnumberable and damaged operations.
 */
#include <gtest/gtest.h>

#include "base/Hex.h"
#include "journal/ExchangeFile.h"
#include "jumping/ProtocolReview.h"
#include "platform/Sealing.h"
#include "support/RosterMaker.h"
#include "support/TestWorkspace.h"

namespace {

// One program with one start, so that front() in Office finds both the program and the
// performance.
constexpr std::string_view sketch = R"({"programs": [
    {"name": "Маршрут", "discipline": "show_jumping", "judges": [["JURY", "Орлова Вера"]], "starts": [["Белова Анна", "Гранит"]]}
]})";

// Only the elapsed time is filled in, as the text that was typed; the other parts keep their
// defaults, so two rounds made here differ in nothing but that text.
DesktopResultInput round_in(std::string elapsed)
{
    return { DesktopResultInput::ShowJumping { { { .elapsed = std::move(elapsed) } }, {} } };
}

// A computer of the office on which one operator enters the protocol of the only performance.
struct Office : TestWorkspace {
    // All offices are made from the same sketch. The exchanges rely on their competition, program
    // and performance ids being equal.
    Office()
        : TestWorkspace(make_roster(sketch))
    {
    }

    // A reference into the open roster, so a test that changes the program changes what this
    // office saves and lists afterwards.
    DesktopRosterProgram& program { open.roster.programs.front() };
    std::string performance { open.roster.entries.front().performance_id.value() };
    DesktopJumpingSetup setup { 1, jumping::Timing::Electronic, { "60.000" }, { "120.000" }, "0.010" };
    // What this office has entered last, draft or confirmed. It is empty until the first success,
    // and a test may set it directly to have a saved protocol without an operation in the journal.
    std::optional<DesktopResultInput> saved;

    // What is saved before may be left out.
    std::optional<ErrorCode> record(ProtocolToRecord save)
    {
        // The pointer into the member stays good for the call, because saved is assigned only
        // after the commit.
        save.saved = saved ? &*saved : nullptr;
        auto transaction = Transaction::begin(connection).value();
        auto recorded = record_jumping_protocol(competition, program, save);
        // Leaving here commits nothing and keeps saved as it was, so a refused protocol does not
        // count as entered in the next step of a test.
        if (!recorded)
            return recorded.error().code;
        EXPECT_TRUE(transaction.commit());
        saved = save.input;
        return {};
    }
    // Without paper_confirmed the protocol is a draft: it is remembered in saved but adds no
    // operation to the journal.
    std::optional<ErrorCode> save(std::string elapsed, bool paper_confirmed = true)
    {
        return record({ performance, round_in(std::move(elapsed)), &setup, {}, paper_confirmed, {} });
    }
    // Hands back the token and the operation id that rows() gave out, so a decision made on an
    // outdated list can be told from a current one. The id is empty where the variant is this
    // office's own draft.
    std::optional<ErrorCode> confirm(DesktopJumpingSyncRow const& row, DesktopJumpingSyncVariant const& variant, bool paper_confirmed = true)
    {
        return record({ performance, variant.input, &setup, {}, paper_confirmed, ConfirmedVariant { row.token, variant.operation_id } });
    }

    std::vector<DesktopJumpingSyncRow> rows() { return list_jumping_review_items(state(), program.id, &setup, saved ? SavedProtocols { { performance, &*saved } } : SavedProtocols {}).value(); }
    bool is_pending() { return has_pending_protocols(state(), program.id, &setup).value(); }
    // Read from the database on each call. What receive or add does on such a temporary journal is
    // stored there, and the next call sees it.
    JumpingSyncState state() { return read_jumping_log_state(competition).value(); }

    // Takes over all that another computer has, as an exchange does.
    void receive_from(Office& other)
    {
        // The other office learns nothing by this; for both to know the same, each has to receive
        // from the other.
        auto const file = write_exchange_file(other.state().journal).value();
        EXPECT_TRUE(state().journal.receive(read_exchange_file<JumpingOperation>(competition, file->bytes).value()));
    }
};

}

// The stored row is unsealed and compared as a whole text, so a renamed key or another order of
// members is noticed as well.
TEST(JumpingProtocols, AreLoggedAsOtherComputersReadThem)
{
    Office office;
    EXPECT_EQ(office.save("58.10", false), std::nullopt);
    EXPECT_EQ(office.state().journal.log().operations.size(), 0); // a draft stays here
    // A confirmed protocol is refused without a setup, even though the same input has just been
    // kept as a draft.
    EXPECT_EQ(office.record({ office.performance, round_in("58.10"), nullptr, {}, true, {} }), ErrorCode::results_setup_required);
    EXPECT_EQ(office.save("58.12"), std::nullopt);

    auto text = query_one_row(office.connection, "SELECT sealed_record, replica_id FROM local_jumping_operation", {}, [&](Row const& row) {
        auto replica = Uuid::parse(row.column_text(1)).value();
        // The seal opens only with the binding it was made with. Both halves of the replica id are
        // part of it, so a row put under another replica would not open.
        auto binding = join_bytes("trevalon.desktop-jumping-operation:1", Bytes32 { 2 }, replica.high, replica.low, std::uint64_t(1));
        return std::string(text_of(open_sealed_record(office.open.key, binding, row.column_bytes(0)).value()));
    }).value();
    auto const replica = office.state().journal.log().operations.begin()->first.replica_id.to_string();
    // The fingerprint is the SHA-256 of the compact JSON array of timing, both lists of times and
    // step. The setup's revision is not in it.
    auto const fingerprint = to_hex(sha256(bytes_of(R"(["electronic",["60.000"],["120.000"],"0.010"])")));
    // The counter is 1 although three protocols were tried: neither the draft nor the refused one
    // used up a number.
    EXPECT_EQ(text,
        R"({"competitionId":")" + office.open.roster.competition.id + R"(","replicaId":")" + replica + R"(","counter":1,"clock":[[")" + replica
            + R"(",1]],"key":{"programId":")" + office.program.id + R"(","performanceId":")" + office.performance + R"(","judgingRevisionId":")"
            + office.program.judging->id + R"("},"protocol":{"setup":)" + json::write(office.setup) + R"(,"value":{"setupFingerprint":")" + fingerprint
            + R"(","input":)" + json::write(round_in("58.12")) + "}}}");
    EXPECT_EQ(json::read<JumpingOperation>(text), office.state().journal.log().operations.begin()->second);
}

TEST(JumpingProtocols, EnteredUnderOtherNormsOfTimeHoldUpNobody)
{
    Office a;
    Office b;
    b.setup.time_allowed = { "61.000" };
    // The second time is a correction, which has to pass between the two offices just as the first
    // entry did.
    for (auto const* elapsed : { "58.12", "58.50" }) {
        EXPECT_EQ(a.save(elapsed), std::nullopt);
        b.receive_from(a);
        EXPECT_EQ(b.rows().size(), 1);
        // b enters the same elapsed time under its own 61.000, and the protocol logged under
        // 60.000 does not stop it.
        EXPECT_EQ(b.save(elapsed), std::nullopt);
        a.receive_from(b);
        EXPECT_EQ(a.rows().size(), 1);
    }
    // A row can be listed without being pending. a still sees what b logged under 61.000, yet its
    // own save of 58.50 went through beside such a row.
    EXPECT_FALSE(a.is_pending());
}

TEST(JumpingProtocols, EnteredUnderMistypedNormsOfTimeReplaceNoRightOnes)
{
    Office a;
    Office mistaken;
    Office c;
    mistaken.setup.time_allowed = { "61.000" };
    EXPECT_EQ(a.save("58.12"), std::nullopt);
    mistaken.receive_from(a);
    EXPECT_EQ(mistaken.save("58.12"), std::nullopt);
    // By entering the time itself, this office has settled the matter for its own norms, so it has
    // nothing left to review.
    EXPECT_TRUE(mistaken.rows().empty());

    // One exchange brings both protocols, since the mistaken office passes on the one it had
    // received from a.
    c.receive_from(mistaken);
    EXPECT_TRUE(c.is_pending());
    auto const rows = c.rows();
    ASSERT_EQ(rows.size(), 1);
    ASSERT_EQ(rows[0].variants.size(), 2);
    // The variants' order is not relied on: the one whose setup agrees with c's own 60.000 is
    // picked.
    EXPECT_EQ(c.confirm(rows[0], rows[0].variants[rows[0].variants[0].setup_matches ? 0 : 1]), std::nullopt);

    // It is shown until a person has decided.
    a.receive_from(mistaken);
    EXPECT_EQ(a.rows().size(), 1);
    // Entering the same time once more is the decision. It clears the row, although the value of
    // a's protocol has not changed.
    EXPECT_EQ(a.save("58.12"), std::nullopt);
    for (auto* office : { &a, &c })
        EXPECT_TRUE(office->rows().empty());
}

TEST(JumpingProtocols, OfTwoComputersWaitUntilOneIsConfirmed)
{
    Office a;
    Office b;
    EXPECT_EQ(a.save("58.12"), std::nullopt);
    EXPECT_TRUE(a.rows().empty());
    b.receive_from(a);

    // Not conflicted, but b has not adopted it.
    auto rows = b.rows();
    ASSERT_EQ(rows.size(), 1);
    // There is only one protocol, so nothing contradicts it, but it is not local and still waits
    // for b.
    EXPECT_FALSE(rows[0].conflicted);
    ASSERT_EQ(rows[0].variants.size(), 1);
    EXPECT_FALSE(rows[0].variants[0].local);
    // Another time than the waiting one is held back, and a confirmation without the paper does
    // not count either.
    EXPECT_EQ(b.save("58.13"), ErrorCode::jumping_sync_pending);
    EXPECT_EQ(b.confirm(rows[0], rows[0].variants[0], false), ErrorCode::jumping_sync_stale);
    // A different revision number does not matter, as the times, timing and step by which setups
    // are compared are the same.
    b.setup.revision = 7;
    EXPECT_EQ(b.confirm(rows[0], rows[0].variants[0]), std::nullopt);
    EXPECT_TRUE(b.rows().empty());
    EXPECT_EQ(b.confirm(rows[0], rows[0].variants[0]), ErrorCode::jumping_sync_stale); // nothing to confirm any more

    // The same value from elsewhere needs no confirmation; two new ones do.
    a.receive_from(b);
    EXPECT_TRUE(a.rows().empty());
    // Both enter 58.50 before either has heard of the other's. Equal values entered apart from
    // each other leave nothing to review.
    for (auto* office : { &a, &b })
        EXPECT_EQ(office->save("58.50"), std::nullopt);
    a.receive_from(b);
    b.receive_from(a);
    EXPECT_TRUE(a.rows().empty());
    EXPECT_TRUE(b.rows().empty());
    // Now the values differ and neither office knew of the other's, which is what makes the row
    // conflicted.
    EXPECT_EQ(a.save("59.00"), std::nullopt);
    EXPECT_EQ(b.save("57.00"), std::nullopt);
    b.receive_from(a);
    rows = b.rows();
    ASSERT_EQ(rows.size(), 1);
    EXPECT_TRUE(rows[0].conflicted);
    ASSERT_EQ(rows[0].variants.size(), 2);
    // foreign refers into rows and must not be used once rows is assigned again.
    auto const& foreign = rows[0].variants[rows[0].variants[0].local ? 1 : 0];
    EXPECT_EQ(foreign.input, round_in("59.00"));

    // The variant has to come back exactly as it was listed: a changed input is refused, and so is
    // an operation id with one more character.
    auto changed = foreign;
    changed.input = round_in("1.00");
    EXPECT_EQ(b.confirm(rows[0], changed), ErrorCode::jumping_sync_stale);
    changed = foreign;
    *changed.operation_id += "0";
    EXPECT_EQ(b.confirm(rows[0], changed), ErrorCode::jumping_sync_stale);
    // Another step makes another setup, which has an error of its own. The step is put back
    // because the confirmation further down needs matching setups.
    b.setup.elapsed_step = "0.100";
    EXPECT_EQ(b.confirm(rows[0], foreign), ErrorCode::jumping_sync_setup_mismatch);
    b.setup.elapsed_step = "0.010";

    // A third protocol arrives while the operator decides.
    EXPECT_EQ(a.save("60.00"), std::nullopt);
    b.receive_from(a);
    // The token dates from before 60.00 arrived, so the choice of 59.00 is refused until the list
    // has been read again.
    EXPECT_EQ(b.confirm(rows[0], foreign), ErrorCode::jumping_sync_stale);
    rows = b.rows();
    EXPECT_EQ(b.confirm(rows[0], rows[0].variants[0]), std::nullopt);
    EXPECT_TRUE(b.rows().empty());
}

TEST(JumpingProtocols, AreComparedByWhoEntersTheOnlyOneOfTheOthers)
{
    Office a;
    Office b;
    EXPECT_EQ(a.save("58.12"), std::nullopt);
    b.receive_from(a);
    // Typing the time that the only waiting protocol has is as good as confirming it; no token is
    // needed.
    EXPECT_EQ(b.save("58.12"), std::nullopt);
    EXPECT_FALSE(b.is_pending());
    a.receive_from(b);
    EXPECT_TRUE(a.rows().empty());

    // Also where it corrects what was confirmed here.
    EXPECT_EQ(a.save("58.50"), std::nullopt);
    b.receive_from(a);
    // One hundredth off is a different protocol and waits; the exact 58.50 passes.
    EXPECT_EQ(b.save("58.51"), ErrorCode::jumping_sync_pending);
    EXPECT_EQ(b.save("58.50"), std::nullopt);
    EXPECT_TRUE(b.rows().empty());

    // Of two, a person has to choose.
    a.receive_from(b);
    EXPECT_EQ(a.save("59.00"), std::nullopt);
    EXPECT_EQ(b.save("57.00"), std::nullopt);
    Office c;
    // c gets 59.00 and 57.00 from elsewhere, while b has logged one of them itself.
    for (auto* other : { &a, &b })
        c.receive_from(*other);
    b.receive_from(a);
    // With two differing protocols, typing either time settles nothing, not even b's own 57.00.
    for (auto* office : { &b, &c }) {
        for (auto const* elapsed : { "59.00", "57.00" })
            EXPECT_EQ(office->save(elapsed), ErrorCode::jumping_sync_pending);
    }
}

TEST(JumpingProtocols, GetInWithoutAWrongOneBeforeThem)
{
    Office a;
    Office b;
    EXPECT_EQ(a.save("58.12"), std::nullopt);
    b.receive_from(a);
    EXPECT_EQ(b.save("58.12", false), std::nullopt);
    EXPECT_EQ(b.rows().at(0).variants.size(), 1); // one choice for the same protocol
    auto const outdated = b.rows()[0];
    EXPECT_EQ(b.save("58.21", false), std::nullopt);
    // The journal has not changed since the row was read, only the draft from 58.12 to 58.21, and
    // that alone outdates the token.
    EXPECT_EQ(b.confirm(outdated, outdated.variants[0]), ErrorCode::jumping_sync_stale);

    auto const row = b.rows().at(0);
    ASSERT_EQ(row.variants.size(), 2);
    // The logged protocol comes first and the draft after it. The draft has no operation id
    // because it was never logged.
    auto const& own = row.variants[1];
    EXPECT_FALSE(own.operation_id || own.local || !own.setup_matches);
    EXPECT_EQ(own.input, round_in("58.21"));
    // Confirming the own variant logs the draft in answer to the one from a, so 58.21 gets in
    // without 58.12 being adopted first.
    EXPECT_EQ(b.confirm(row, own), std::nullopt);
    EXPECT_FALSE(b.is_pending());

    // So does one that was confirmed under an older roster, from which no journal is taken over.
    Office c;
    c.saved = round_in("58.27");
    c.receive_from(a);
    // Both calls of rows() give an equal token, since nothing is written between them. The
    // temporaries live until confirm has returned.
    EXPECT_EQ(c.confirm(c.rows().at(0), c.rows()[0].variants.at(1)), std::nullopt);

    // The other one is asked in turn.
    a.receive_from(b);
    EXPECT_TRUE(a.is_pending());
    EXPECT_EQ(a.save("58.21"), std::nullopt);
    EXPECT_FALSE(a.is_pending());
}

TEST(JumpingProtocols, HoldUpNothingAsDrafts)
{
    Office a;
    Office b;
    EXPECT_EQ(a.save("58.12"), std::nullopt);
    b.receive_from(a);
    EXPECT_EQ(b.save("58.12"), std::nullopt);
    EXPECT_EQ(b.save("58.21", false), std::nullopt);
    // The draft differs from the confirmed 58.12, but there is no undecided protocol from
    // elsewhere to set it against.
    EXPECT_TRUE(b.rows().empty());

    // Beside one that was entered under other norms of time it is shown, and can still be saved as it is.
    Office mistaken;
    mistaken.setup.time_allowed = { "61.000" };
    EXPECT_EQ(mistaken.save("58.12"), std::nullopt);
    b.receive_from(mistaken);
    // The three are the 58.12 confirmed here, the 58.12 entered under 61.000 and the draft of
    // 58.21.
    EXPECT_EQ(b.rows().at(0).variants.size(), 3);
    EXPECT_FALSE(b.is_pending());
    EXPECT_EQ(b.save("58.21"), std::nullopt);
    EXPECT_TRUE(b.rows().empty());
}

TEST(JumpingProtocols, AreAdoptedUnderOneJudgingRevision)
{
    Office a;
    EXPECT_EQ(a.save("58.12"), std::nullopt);
    Office b;
    // Any other well-formed id will do as a second judging revision. It has to be set before
    // saving, as it goes into the operation's key.
    b.program.judging->id = a.performance;
    EXPECT_EQ(b.save("58.12"), std::nullopt);
    a.receive_from(b);
    auto const rows = a.rows();
    // Equal times under one revision would leave no row. Here the key differs, so a is shown the
    // foreign protocol and its own is not among the variants.
    ASSERT_EQ(rows.size(), 1);
    ASSERT_EQ(rows[0].variants.size(), 1);
    EXPECT_FALSE(rows[0].variants[0].local);
}

TEST(JumpingJournal, RefusesWhatNoComputerWrites)
{
    Office office;
    office.save("58.12");
    auto const operation = office.state().journal.log().operations.begin()->second;
    auto const text = json::write(operation);
    // Replaces the first place where the part occurs. If it occurs nowhere, replace throws instead
    // of testing an unaltered text.
    auto with = [&](std::string_view part, std::string_view replacement) {
        return std::string(text).replace(text.find(part), part.size(), replacement);
    };
    // Puts that many other replicas before the office's own entry. With 5460 others the clock has
    // 5461 entries and is accepted; one more is refused.
    auto with_clock_of = [&](int others) {
        std::string clock = R"("clock":[)";
        for (int i = 1; i <= others; ++i)
            clock += R"([")" + Uuid { 0, std::uint64_t(i) }.to_string() + R"(",1],)";
        return with(R"("clock":[)", clock);
    };
    // A text that cannot be read and an operation that the journal turns down count as the same
    // refusal.
    auto refusal = [&](std::string_view text) -> std::optional<ErrorCode> {
        auto received = json::read<JumpingOperation>(text);
        if (!received)
            return ErrorCode::jumping_sync_invalid;
        // Each operation goes to a new office, so nothing added before can influence the outcome.
        auto recorded = Office().state().journal.add(*received);
        return recorded ? std::nullopt : std::optional(recorded.error().code);
    };
    EXPECT_EQ(refusal(text), std::nullopt);
    EXPECT_EQ(refusal(with_clock_of(5460)), std::nullopt);
    auto const replica = operation.replica_id.to_string();
    // In turn: a clock too long, a counter that contradicts the clock, a replica listed twice, a
    // clock entry as an object, two ids out of form, and an elapsed time of 262144 digits.
    for (auto const& refused : {
             with_clock_of(5461),
             with(R"("counter":1)", R"("counter":2)"),
             with(R"("clock":[)", R"("clock":[[")" + replica + R"(",1],)"),
             with(R"("clock":[)", R"("clock":[{"replicaId":"00000000-0000-0000-0000-000000000001","counter":1},)"),
             with(office.program.id, "00000000-0000-0000-0000-000000000000"),
             with(office.program.id, "0123456789ABCDEF0123456789ABCDEF"),
             with("58.12", std::string(1 << 18, '1')),
         })
        EXPECT_EQ(refusal(refused), ErrorCode::jumping_sync_invalid) << refused.substr(0, 1000);
}

TEST(JumpingJournal, RefusesAProtocolThatItCannotNumber)
{
    Office office;
    office.save("58.12");
    auto journal = office.state().journal;
    auto last = journal.log().operations.begin()->second;
    // The counter and the replica's own clock entry have to agree, or add would refuse the
    // operation. After INT64_MAX there is no next number.
    last.counter = last.clock[last.replica_id] = INT64_MAX;
    // This is stored in the office's database, so the save below continues from it.
    ASSERT_TRUE(journal.add(last));
    EXPECT_EQ(office.save("58.12"), ErrorCode::jumping_sync_export_too_large);
}

TEST(JumpingJournal, ReportsARowThatWasDamaged)
{
    Office office;
    office.save("58.12");
    // The trigger forbids updates and has to go first. A hundred zero bytes then stand where the
    // sealed record was, and saving reports this instead of passing over the row.
    ASSERT_TRUE(execute_batch(office.connection, "DROP TRIGGER local_jumping_operation_no_update; UPDATE local_jumping_operation SET sealed_record = zeroblob(100)"));
    EXPECT_EQ(office.save("58.12"), ErrorCode::jumping_sync_invalid);
}

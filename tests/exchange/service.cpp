/*
 * Checks the JSON that goes to the service and the replies that come back, without a network. A
 * reply is built from the request of one computer and given to another, which should then have the
 * same journal. Both kinds of journal run through the same steps, apart from small differences in
 * their fields.
 */
#include <gtest/gtest.h>

#include "exchange/Office.h"

// What a computer sends is what another one gets back, with a count.
static json::Value::Object reply_to(std::string const& sent, JournalExchange const& journal)
{
    auto reply = *json::read<json::Value>(sent).value().get<json::Value::Object>();
    // Recognises the journal by its address, so it must be given the original object and not a
    // copy. Replies for marks lack these two fields, while those for protocols keep the export id.
    if (&journal == &mark_exchange) {
        reply.erase("exportId");
        reply.erase("rosterVersion");
    }
    reply.emplace("accepted", 0);
    return reply;
}

TEST(ExchangeWithTheService, CarriesBothJournalsAsJson)
{
    OfficeComputer const anna;
    OfficeComputer const vera;
    EXPECT_EQ(anna.enter_mark("Белова", "Орлова Вера", "7"), std::nullopt);
    EXPECT_EQ(anna.enter_round("Белова", "51"), std::nullopt);
    for (auto const* journal : { &mark_exchange, &protocol_exchange }) {
        bool const is_of_marks = journal == &mark_exchange;
        auto competition = anna.open();
        auto const sent = journal->write_for_service(competition).value();
        // The order of the fields is checked as well. Just the request for marks carries a roster
        // version.
        auto const begin = is_of_marks ? R"({"exportId":")" + competition.roster.export_id + R"(","rosterVersion":"1","operations":[{"competitionId":")"
                                       : R"({"exportId":")" + competition.roster.export_id + R"(","operations":[{"competitionId":")";
        EXPECT_EQ(sent.substr(0, begin.size()), begin);

        auto reply = reply_to(sent, *journal);
        auto other = vera.open();
        // Holds the reply by reference, so fields added or erased further down are part of the
        // next call.
        auto receive = [&](std::uint64_t accepted) {
            reply.insert_or_assign("accepted", accepted);
            return journal->receive_reply(other, json::write(json::Value(reply)));
        };
        auto const refusal = journal->when_invalid;
        // The reply holds one operation, so a count of 2 cannot be right.
        EXPECT_EQ(receive(2).error(), refusal);
        EXPECT_EQ(receive(1).value(), 1);
        // Nothing is new the second time, so the answer is 0.
        EXPECT_EQ(receive(0).value(), 0);
        EXPECT_EQ(vera.write(*journal).file->fingerprint, anna.write(*journal).file->fingerprint);
        // An additional field is enough for a refusal, even an empty one. It is erased again so
        // that the next check has one cause.
        reply.insert_or_assign("note", "");
        EXPECT_EQ(receive(1).error(), refusal);
        reply.erase("note");
        if (!is_of_marks) {
            reply.insert_or_assign("rosterVersion", "2");
            EXPECT_EQ(receive(1).error(), refusal);
        }
    }
}

TEST(ExchangeWithTheService, BringsBackWhatAnOlderCopyLacks)
{
    OfficeComputer const anna;
    OfficeComputer const vera;
    EXPECT_EQ(anna.enter_mark("Белова", "Орлова Вера", "7"), std::nullopt);
    EXPECT_EQ(anna.enter_round("Белова", "51"), std::nullopt);
    for (auto const* journal : { &mark_exchange, &protocol_exchange }) {
        auto sender = anna.open();
        auto const reply = json::write(json::Value(reply_to(journal->write_for_service(sender).value(), *journal)));
        auto competition = vera.open();
        // A snapshot from before the reply, which later stands for a restored backup.
        auto older_copy = Connection::open_in_memory().value();
        ASSERT_TRUE(copy_database(competition.database, older_copy));
        EXPECT_EQ(journal->receive_reply(competition, reply).value(), 1);
        EXPECT_EQ(journal->receive_reply(competition, reply).value(), 0);
        ASSERT_TRUE(copy_database(older_copy, competition.database)); // put back by its user
        // The count is 0 when the operation is there and 1 once the old state is back, with the
        // same open competition. What is known must therefore be judged by the database and not by
        // memory.
        EXPECT_EQ(journal->receive_reply(competition, reply).value(), 1);
    }
}

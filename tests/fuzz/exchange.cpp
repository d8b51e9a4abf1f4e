#include <thread>

#include "../exchange/Office.h"
#include "../support/ConnectedSockets.h"
#include "Changes.h"
#include "exchange/LanExchange.h"
#include "platform/Sealing.h"

// Whoever has the roster can seal any journal, and anyone on the network can send anything. Whatever comes, the journal takes
// all of it and reads as before, or stays as it was; and an exchange ends.
//
// The first byte of the input says what follows it: a file or its document, changes of a good one, or what a partner sends.

namespace {

enum class Input {
    File,
    Document,
    ChangedDocument,
    Connection, // from its first byte on
    Records, // of a partner who has proved that he knows the roster
};

std::string good_document(JournalExchange const& journal)
{
    OfficeComputer const other;
    for (auto const* rider : { "Белова", "Лаптева" }) {
        check(!other.enter_mark(rider, "Орлова Вера", "7"));
        check(!other.enter_round(rider, "51"));
    }
    auto competition = other.open();
    auto const text = journal.write_for_service(competition).value();
    return json::write(*json::parse(text)->find("operations"));
}

void receive(OfficeComputer const& computer, JournalExchange const& journal, ByteView file)
{
    auto const before = computer.write(journal);
    auto const added = computer.receive(journal, file);
    auto const after = computer.write(journal);
    check(after.operation_count == before.operation_count + added.value_or(0));
    check(added.value_or(0) > 0 || after.file->fingerprint == before.file->fingerprint);
}

void send(LanSession& partner, ByteView input)
{
    for (; !input.empty(); input = input.subspan(std::min<std::size_t>(input.size(), 1 + input[0] % 64))) {
        auto const record = input.subspan(1, std::min<std::size_t>(input.size() - 1, input[0] % 64));
        (void)(input[0] < 64 ? partner.write_proof("peer-ack")
                : input[0] < 128
                ? partner.write_fingerprint("peer-fingerprint", sha256(record))
                : partner.write_frame("peer-packet", record, greatest_exchange_file));
    }
}

}

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size)
{
    if (size == 0)
        return 0;
    static std::array const journals { &mark_exchange, &protocol_exchange };
    static std::array const documents { good_document(mark_exchange), good_document(protocol_exchange) };
    static OfficeComputer const computer;
    auto const kind = data[0] % 2;
    auto const& journal = *journals[kind];
    ByteView input(data + 1, size - 1);

    auto seal = [&](std::string_view document) {
        auto competition = computer.open();
        return detail::seal_exchange_file(competition, kind ? JournalOf<JumpingOperation>::kind : JournalOf<ScoreOperation>::kind, document).value().bytes;
    };
    switch (static_cast<Input>(data[0] / 2 % 5)) {
    case Input::File:
        receive(computer, journal, input);
        break;
    case Input::Document:
        receive(computer, journal, seal(text_of(input)));
        break;
    case Input::ChangedDocument: {
        auto document = documents[kind];
        Changes changes(input);
        change_bytes(document, changes);
        receive(computer, journal, seal(document));
        break;
    }
    case Input::Connection:
    case Input::Records: {
        ConnectedSockets connection;
        std::jthread const host([&] { (void)exchange_journals(std::move(connection.host), LanMode::host, journal, *computer.handle, [](auto) {}); });
        auto partner = std::move(connection.peer);
        partner.set_deadline(std::chrono::steady_clock::now() + std::chrono::seconds(5));
        if (static_cast<Input>(data[0] / 2 % 5) == Input::Connection) {
            (void)partner.write(input);
        } else if (auto session = LanSession::open(std::move(partner), LanMode::peer, journal.lan_hello, computer.handle->key(), computer.open().package_digest().value())) {
            send(*session, input);
        }
        break;
    }
    }
    return 0;
}

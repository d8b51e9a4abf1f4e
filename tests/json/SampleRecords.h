/*
 * Defines records and the tables by which the json code reads, writes and describes them. Each
 * type only declares its table. The arrays below pair members with their names in JSON, and the
 * definitions at the end join an array to the type's name. The order within an array is also the
 * order in written text and in the array form of a record.
 */
#pragma once

#include "json/Record.h"

// Records with a field of every kind, for the tests, the fuzzer and the benchmark.
namespace sample {

enum class Source : std::uint8_t {
    Imported,
    Generated,
};
// Spellings are found by the enumerator's position, so both lists must keep the same order.
constexpr std::array<std::string_view, 2> spellings(Source) { return { "imported", "generated" }; }

struct Start {
    std::string name;
    std::uint16_t position;
    std::optional<Decimal> mark;
    static const json::Table fields;
    bool operator==(Start const&) const = default;
};

struct Draw {
    Source source;
    std::vector<Start> starts;
    std::vector<std::pair<std::string, std::uint64_t>> clock;
    std::array<std::uint8_t, 3> salt;
    Bytes sealed;
    std::optional<std::int64_t> points;
    bool is_gone;
    std::string token;
    double ratio;
    Uuid id;
    json::Value extra;
    std::uint32_t trusted { 7 };
    static const json::Table fields;
    bool operator==(Draw const&) const = default;
};

struct Nothing {
    bool operator==(Nothing const&) const = default;
};
struct Message {
    std::variant<Start, Nothing> content;
    static const json::Variants variants;
    bool operator==(Message const&) const = default;
};

inline constexpr json::Field start[] {
    json::field<&Start::name>("name"),
    json::field<&Start::position>("position"),
    json::field<&Start::mark>("mark"),
};

// A third clock entry is refused. The key points must be there even when its value is null, while
// Start's mark may be missing. isGone may be missing and is not written while false; trusted may
// be missing too, but is written.
inline constexpr json::Field draw[] {
    json::field<&Draw::source>("source"),
    json::field<&Draw::starts>("starts"),
    json::field<&Draw::clock>("clock").at_most(2),
    json::field<&Draw::salt>("salt"),
    json::field<&Draw::sealed>("sealed"),
    json::field<&Draw::points>("points").present(),
    json::field<&Draw::is_gone>("isGone").or_default().left_out(),
    json::field<&Draw::token, json::PlainString>("token"),
    json::field<&Draw::ratio>("ratio"),
    json::field<&Draw::id>("id"),
    json::field<&Draw::extra>("extra"),
    json::field<&Draw::trusted>("trusted").or_default(),
};

inline constexpr json::Variant message[] {
    json::variant<&Message::content, Start>("start"),
    json::variant<&Message::content, Nothing>("nothing"),
};

// A closed table refuses keys it does not know, an open one skips them.
inline const json::Table Start::fields { "Start", json::closed, start };
inline const json::Table Draw::fields { "Draw", json::open, draw };
inline const json::Variants Message::variants { "Message", "kind", message };

}

/*
 * Opens roster packages, whole and spoilt, and compares the outcome with what is expected. A
 * sketch becomes a roster, the roster becomes JSON, and the JSON a package sealed for any_code. To
 * spoil one, changed parses a JSON text, sets or removes values by path and writes it again. The
 * envelope test does this to the finished package, while the roster test changes the JSON before
 * it is sealed, so that the content is what gets judged. refusal turns the outcome into an error
 * code, or none where the package opens.
 */
#include <gmock/gmock.h>

#include <charconv>

#include "support/RosterMaker.h"

// Two classes in one program, a drawn program, and all that a roster may hold.
static constexpr std::string_view sketch = R"({
    "programs": [
        {
            "name": "Езда",
            "arena": "Поле 1",
            "startsAt": "2026-09-12T06:00:00Z",
            "judges": [["H", "Ким Олег"], ["C", "Орлова Вера"], ["B", "Ершов Пётр"]],
            "starts": [["Белова Анна", "Гранит"], ["Белова Анна", "Гранит", "Юниоры", "Заря"], ["Белова Анна", "Туман"]],
            "minutesBetweenDrawnStarts": 7
        },
        {
            "name": "Маршрут",
            "discipline": "show_jumping",
            "starts": [["Белова Анна", "Гранит"]]
        }
    ]
})";

// The value at a path such as "programs.0.name". The last key of the path may be new.
static json::Value& at(json::Value& tree, std::string_view path)
{
    // Without a dot, find gives npos and the key is the whole path. For programs.0.name the key is
    // programs, and 0.name is left for the next call.
    auto key = path.substr(0, path.find('.'));
    // from_chars leaves this at 0 when the key is no number. Objects use the key itself, so the
    // index matters for arrays alone.
    std::size_t index = 0;
    std::from_chars(key.begin(), key.end(), index);
    auto* object = tree.get<json::Value::Object>();
    auto& value = object ? (*object)[std::string(key)] : tree.get<json::Value::Array>()->at(index);
    return key.size() == path.size() ? value : at(value, path.substr(key.size() + 1));
}

// Another JSON text for the value at a path, or none to take it away.
struct Change {
    std::string_view path;
    std::optional<std::string> text;
};

static std::string changed(std::string_view json, std::vector<Change> const& changes)
{
    auto tree = json::parse(json).value();
    for (auto const& [path, text] : changes) {
        if (text) {
            at(tree, path) = json::parse(*text).value();
            continue;
        }
        // For programs.0.arena the last dot is at 10, so arena is erased from programs.0. A key of
        // the outermost object has no dot: parent is npos, parent + 1 wraps round to 0, and the
        // whole path is the key.
        auto parent = path.rfind('.');
        auto& object = parent == std::string_view::npos ? tree : at(tree, path.substr(0, parent));
        object.get<json::Value::Object>()->erase(std::string(path.substr(parent + 1)));
    }
    return json::write(tree);
}

// Gives none when the package opens, so an accepted package compares equal to std::nullopt. The
// default code is the one that the packages are sealed with, for tests whose fault lies elsewhere.
static std::optional<ErrorCode> refusal(std::string_view package, std::string_view transfer_code = any_code)
{
    auto roster = open_desktop_roster_package(package, decode_transfer_code(transfer_code));
    return roster ? std::nullopt : std::optional(roster.error().code);
}

TEST(RosterPackage, GivesTheRosterAndItsKey)
{
    auto roster = make_roster(sketch);
    auto opened = open_desktop_roster_package(" " + make_roster_package(roster, any_code) + "\r\n", any_key);
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->roster, roster);
    EXPECT_EQ(opened->key, any_key);
    // The page gets every key, the empty ones as null.
    EXPECT_THAT(json::write(opened->roster), testing::HasSubstr(R"("arena":null,"startsAt":null,"orderInDay":2,"regulationRevisionId":null,"classes":[{)"));
}

TEST(RosterPackage, RefusesEachFaultOfTheEnvelopeInItsTurn)
{
    using enum ErrorCode;
    auto package = make_roster_package(make_roster(sketch), any_code);
    auto envelope = json::read<RosterEnvelope>(package).value();
    auto with = [&](std::vector<Change> const& changes) { return changed(package, changes); };
    auto quoted = [](std::string const& text) { return '"' + text + '"'; };
    auto escaped = package;
    // The escape stands for the same letter t, so the parsed format would be unchanged. What is
    // refused is the spelling.
    escaped.replace(package.find("trevalon"), 1, "\\u0074");
    auto short_code = any_code.substr(1);
    // A key of 32 bytes has 256 bits, and 43 characters of 6 bits carry 258. The two left over
    // must be 0, but 9 is number 61 of the alphabet, 111101 in binary, and ends in 01.
    auto code_with_stray_bits = any_code.substr(0, 42) + '9';

    // AAAAA is one group of four characters and a single one, whose 6 bits make no byte. The
    // padding case drops a character for the = that it adds, so the length stays the same.
    struct Case {
        std::string_view fault;
        std::string package;
        std::string code;
        ErrorCode expected;
    };
    // The cases down to the short code carry a second, later fault, and the expected error tells
    // which check comes first. An unknown version is reported although the content is empty, a
    // wrong format comes before the version, and an unusable code is reported before an empty
    // nonce.
    Case const cases[] {
        { "longer than any package", package + std::string(greatest_package_size + 1 - package.size(), ' '), short_code, invalid_roster_package },
        { "no JSON", package.substr(1), short_code, invalid_roster_package },
        { "unknown key", with({ { "note", "1" } }), short_code, invalid_roster_package },
        { "missing key", with({ { "tag", {} } }), short_code, invalid_roster_package },
        { "escape sequence", escaped, short_code, invalid_roster_package },
        { "other format", with({ { "format", quoted("trevalon.desktop-roster:1") }, { "version", "2" } }), short_code, invalid_roster_package },
        { "other version", with({ { "version", "2" }, { "ciphertext", quoted("") } }), short_code, unsupported_roster_version },
        { "no content", with({ { "ciphertext", quoted("") } }), short_code, invalid_roster_package },
        { "short code", with({ { "nonce", quoted("") } }), short_code, invalid_transfer_code },
        { "long code", package, 'A' + any_code, invalid_transfer_code },
        { "stray bits in the code", package, code_with_stray_bits, invalid_transfer_code },
        { "padding", with({ { "nonce", quoted(envelope.nonce.substr(1) + '=') } }), any_code, invalid_roster_package },
        { "ordinary alphabet", with({ { "tag", quoted('+' + envelope.tag.substr(1)) } }), any_code, invalid_roster_package },
        { "tag of another length", with({ { "tag", quoted(envelope.nonce) } }), any_code, invalid_roster_package },
        { "other nonce", with({ { "nonce", quoted("AAAAAAAAAAAAAAAA") } }), any_code, invalid_roster_package },
        { "content cut off in a group", with({ { "ciphertext", quoted("AAAAA") } }), any_code, invalid_roster_package },
        { "other code", package, 'B' + any_code.substr(1), invalid_roster_package },
    };
    for (auto const& [fault, text, transfer_code, expected] : cases)
        EXPECT_EQ(refusal(text, transfer_code), expected) << fault;
    // Spaces fill the package up to exactly the greatest size, which is still accepted. The first
    // case is one byte longer.
    EXPECT_EQ(refusal(package + std::string(greatest_package_size - package.size(), ' ')), std::nullopt);
}

TEST(RosterPackage, ChecksTheWholeRoster)
{
    using enum ErrorCode;
    constexpr std::optional<ErrorCode> accepted;
    auto document = json::write(make_roster(sketch));
    auto tree = json::parse(document).value();
    auto same_as = [&](std::string_view path) { return json::write(at(tree, path)); };
    // A well-formed id that the roster does not contain. It will do as a regulation revision, but
    // not as the class of an entry, which must be one of its program's.
    std::string const id = R"("0123abcd-0123-0123-0123-0123456789ab")";

    // A bad exportId does not hide an unsupported abiVersion, but an unknown key deep in an entry
    // does: the shape of the whole document is read before the version is judged, and the values
    // after it.
    struct Case {
        // Days must be real ones: 2026 is no leap year, so 29 February is refused, as is 31
        // September. Core versions follow semantic versioning, where rc.01 is wrong for its
        // leading zero, while 007 after the plus sign may have them.
        std::vector<Change> changes;
        // Refusal as an invalid package is the rule, so just the other outcomes are written out.
        // Draw positions may leave gaps, as 70000 does, but may not be 0 or occur twice. A
        // performance may be drawn once, and in its own program.
        std::optional<ErrorCode> expected { invalid_roster_package };
    };
    // The first two entries are one ride, the third is another one, and the fourth belongs to the other program.
    Case const cases[] {
        { { { "note", "1" } } },
        { { { "entries", {} } } },
        { { { "abiVersion", R"("01")" }, { "exportId", R"("")" } }, unsupported_roster_version },
        { { { "abiVersion", R"("2")" }, { "entries.0.rank", "1" } } },
        { { { "exportId", R"("0123ABCD-0123-0123-0123-0123456789AB")" } } },
        { { { "competition.id", R"("0123abcd012301230123012345678901")" } } },
        { { { "competition.name", R"("")" }, { "competition.timezone", R"("Нигде")" } }, accepted },
        { { { "competition.timezone", R"("")" } } },
        { { { "competition.startsOn", R"("2026-9-12")" } } },
        { { { "competition.startsOn", R"("2026-09-13")" } }, accepted },
        { { { "competition.startsOn", R"("2026-09-14")" } } },
        { { { "competition.endsOn", R"("2026-09-31")" } } },
        { { { "exportedAt", R"("2026-03-01 10:00:00.5Z")" } }, accepted },
        { { { "exportedAt", R"("2026-03-01T10:00:00+03:00")" } } },
        { { { "exportedAt", R"("2026-03-01T10:00:00z")" } } },
        { { { "coreVersion", R"("2.0.0-rc.1+007")" } }, accepted },
        { { { "coreVersion", R"("2.0.0-rc.01")" } } },
        { { { "coreVersion", R"("1.4")" } } },
        { { { "coreVersion", R"("v1.4.0")" } } },
        { { { "coreVersion", R"("1.4.0.0")" } } },
        { { { "competition.rosterVersion", R"("0")" } }, accepted },
        { { { "competition.rosterVersion", R"("012")" } } },
        { { { "competition.rosterVersion", R"("")" } } },
        { { { "competition.rosterVersion", "1" } } },

        { { { "programs.0.arena", {} } } },
        { { { "programs.0.arena", "null" }, { "programs.0.startsAt", "null" }, { "programs.0.profile", "null" } }, accepted },
        { { { "programs.0.testId", R"("")" } } },
        { { { "programs.0.day", R"("2026-02-29")" } } },
        { { { "programs.1.id", same_as("programs.0.id") } } },
        { { { "programs.0.startsAt", R"("2026-09-12T06:00:00+00:00")" } } },
        { { { "programs.0.orderInDay", "999" } }, accepted },
        { { { "programs.0.orderInDay", "1000" } } },
        { { { "programs.0.regulationRevisionId", id } }, accepted },
        { { { "programs.0.regulationRevisionId", R"("1")" } } },
        { { { "programs.0.classes.1.id", same_as("entries.3.classId") } } },
        { { { "programs.0.profile.schemaVersion", "2" } } },
        { { { "programs.0.profile.profileId", R"("")" } } },
        { { { "programs.0.profile.profileVersion", "0" } } },
        { { { "programs.0.judging.revision", "0" } } },
        { { { "programs.0.judging.coreVersion", R"("1")" } } },
        { { { "programs.0.judging.assignments", "[]" } }, accepted },
        { { { "programs.0.judging.assignments.0.position", R"("JURY")" } }, accepted },
        { { { "programs.0.judging.assignments.0.position", R"("C")" } } },
        { { { "programs.0.judging.assignments.0.position", R"("h")" } } },
        { { { "programs.0.judging.assignments.0.id", same_as("programs.0.judging.assignments.1.id") } } },
        { { { "programs.0.judging.assignments.0.judgePersonId", R"("")" } } },

        { { { "entries.0.id", same_as("entries.1.id") } } },
        { { { "entries.0.athleteId", R"("")" } } },
        { { { "entries.0.classId", id } } },
        { { { "entries.0.classId", same_as("entries.3.classId") } } },
        { { { "entries.3.performanceId", "null" } }, accepted },
        { { { "entries.3.performanceId", same_as("entries.0.performanceId") } } },
        { { { "entries.2.performanceId", same_as("entries.0.performanceId") } } },

        { { { "programs.0.draw.items", "[]" } }, accepted },
        { { { "programs.0.draw.revision", "0" } } },
        { { { "programs.0.draw.sourceVersion", '"' + std::string(64, 'A') + '"' } } },
        { { { "programs.0.draw.sourceVersion", '"' + std::string(63, 'a') + '"' } } },
        { { { "programs.0.draw.items.0.position", "70000" } }, accepted },
        { { { "programs.0.draw.items.0.position", "2" } } },
        { { { "programs.0.draw.items.0.position", "0" } } },
        { { { "programs.0.draw.items.1.performanceId", same_as("entries.0.performanceId") } } },
        { { { "programs.0.draw.items.1.performanceId", same_as("entries.3.performanceId") } } },
        { { { "programs.0.draw.items.0.startsAt", "null" }, { "programs.0.draw.items.0.startNumber", "null" } }, accepted },
        { { { "programs.0.draw.items.0.startsAt", {} } } },
        { { { "programs.0.draw.items.0.startsAt", R"("")" } } },
    };
    // The message shows the first change, so each case needs at least one. An absent text means
    // that the key was taken away.
    for (auto const& [changes, expected] : cases)
        EXPECT_EQ(refusal(make_roster_package(changed(document, changes), any_code)), expected) << changes[0].path << ": " << changes[0].text.value_or("missing");
}

#pragma once

#include "roster/RosterPackage.h"

// The organiser's side of a competition, for tests and examples. A roster is sketched by names alone:
//
//     {
//         "name": "Кубок весны",
//         "programs": [
//             {
//                 "name": "Утренняя езда",
//                 "profile": "pony_1_1_2016",
//                 "judges": [["C", "Орлова Вера"], ["H", "Ким Олег"], ["B", "Ершов Пётр"]],
//                 "starts": [
//                     ["Белова Анна", "Гранит"],
//                     ["Белова Анна", "Туман", "Юниоры", "Заря"]
//                 ]
//             }
//         ]
//     }
//
// A start is a rider, a horse, and perhaps a class and a team; a pair that stands in two classes rides once for both.

struct StartSketch {
    std::string rider;
    std::string horse;
    std::string ranking { "Общий зачёт" };
    std::optional<std::string> team;

    static json::Table const fields;
};

struct ProgramSketch {
    std::string name;
    Discipline discipline { Discipline::Dressage };
    std::string day { "2026-09-12" };
    std::optional<std::string> arena;
    std::optional<std::string> starts_at;
    std::string profile { "rider_kids_walk" };
    // None: the program comes without a judging set-up.
    std::vector<std::pair<JudgingPanel, std::string>> judges;
    std::vector<StartSketch> starts;
    // Present: the roster brings the starts in their order, so many minutes apart from starts_at on.
    std::optional<std::uint32_t> minutes_between_drawn_starts;

    static json::Table const fields;
};

struct RosterSketch {
    std::string name { "Кубок весны" };
    std::string starts_on { "2026-09-12" };
    std::string ends_on { "2026-09-13" };
    std::string roster_version { "1" };
    std::string exported_at { "2026-09-10T15:00:00Z" };
    std::vector<ProgramSketch> programs;

    static json::Table const fields;
};

// The identifier that a sketched roster gives to the competition, program, rider, horse or judge of this name.
std::string sketched_id(std::string_view name);
// The ride of a pair in a program.
std::string sketched_performance_id(std::string_view program, std::string_view rider, std::string_view horse);

DesktopRoster make_roster(RosterSketch const&);
DesktopRoster make_roster(std::string_view sketch);

// A transfer code for every test that needs just one.
inline std::string const any_code = "AAECAwQFBgcICQoLDA0ODxAREhMUFRYXGBkaGxwdHh8";
inline Bytes32 const any_key = decode_transfer_code(any_code).value();

// The package of a roster document, which may be anything.
std::string make_roster_package(std::string_view document, std::string_view transfer_code);
std::string make_roster_package(DesktopRoster const&, std::string_view transfer_code);

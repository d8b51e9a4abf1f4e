/*
 * Reads result inputs from JSON and writes them back. The discipline decides which other keys
 * belong to an input, and each faulty text must give the expected kind of error. Reading allows
 * some freedom, such as keys in another order, but writing has one form, so the first test can
 * compare whole texts.
 */
#include <gtest/gtest.h>

#include "scores/ResultInput.h"

using Kind = json::Error::Kind;

TEST(ResultInput, IsWrittenWithEveryKeyInItsPlace)
{
    // An empty value is written as null and its key is kept. 4294967295 is the greatest number
    // that 32 bits hold.
    for (std::string_view text : {
             R"({"discipline":"dressage","sheets":[{"assignmentId":"a","marks":[{"elementId":"1","mark":"7,5"},{"elementId":"2","mark":null}]}],)"
             R"("officialRecord":{"disposition":"eliminated","reason":"veterinary_rejection","schemeErrors":1,"technicalErrors":4294967295}})",
             R"({"discipline":"dressage","sheets":[],"officialRecord":null})",
             R"({"discipline":"show_jumping","phases":[{"elapsed":"68.47","knockdowns":1,"waterFaults":0,"disobediences":2,"fallen":false},)"
             R"({"elapsed":null,"knockdowns":null,"waterFaults":null,"disobediences":null,"fallen":null}],"decision":{"disposition":"eliminated","reason":"падение"}})",
         }) {
        auto const input = json::read<DesktopResultInput>(text);
        ASSERT_TRUE(input) << input.error().message;
        EXPECT_EQ(json::write(*input), text);
        // The same input must also come from a tree of values, without passing through text.
        EXPECT_EQ(json::read<DesktopResultInput>(json::to_value(*input)), *input);
    }
}

TEST(ResultInput, TakesOnlyWhatBelongsToItsDiscipline)
{
    auto const empty_round = json::read<DesktopResultInput>(R"({"discipline":"show_jumping","phases":[]})").value();
    EXPECT_EQ(json::read<DesktopResultInput>(R"({"phases":[],"discipline":"show_jumping","decision":null})"), empty_round);
    // An array gives the values without keys, in their fixed order. It must be complete: an object
    // may leave decision out, but the array needs its null, as the ArrayLength case below shows.
    EXPECT_EQ(json::read<DesktopResultInput>(R"(["show_jumping",[],null])"), empty_round);

    // A mark is text, so the number 7.5 has the wrong type. A count below zero is out of range,
    // while 2.0 is not taken for an integer at all.
    for (auto const& [text, kind] : std::initializer_list<std::pair<std::string_view, Kind>> {
             { R"({"sheets":[]})", Kind::MissingKey },
             { R"({"discipline":"dressage"})", Kind::MissingKey },
             { R"({"discipline":"Dressage","sheets":[]})", Kind::UnknownVariant },
             { R"({"discipline":"dressage","sheets":[],"phases":[]})", Kind::UnknownKey },
             { R"(["show_jumping",[]])", Kind::ArrayLength },
             { R"({"discipline":"dressage","sheets":[{"assignmentId":"a","marks":[{"elementId":"1","mark":7.5}]}]})", Kind::WrongType },
             { R"({"discipline":"dressage","sheets":[],"officialRecord":{"disposition":"retired","schemeErrors":0,"technicalErrors":0}})", Kind::UnknownVariant },
             { R"({"discipline":"dressage","sheets":[],"officialRecord":{"disposition":"score","technicalErrors":0}})", Kind::MissingKey },
             { R"({"discipline":"show_jumping","phases":[],"decision":{"disposition":"withdrawn"}})", Kind::UnknownVariant },
             { R"({"discipline":"show_jumping","phases":[{"knockdowns":-1}]})", Kind::OutOfRange },
             { R"({"discipline":"show_jumping","phases":[{"knockdowns":2.0}]})", Kind::WrongType },
         }) {
        auto const input = json::read<DesktopResultInput>(text);
        ASSERT_FALSE(input) << text;
        EXPECT_EQ(input.error().kind, kind) << text << ": " << input.error().message;
    }
}

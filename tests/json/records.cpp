/*
 * Tests reading and writing of JSON, first for records with tables, then for plain text and for
 * WorkspaceError. A record can be read straight from text or from a parsed tree, and most forms
 * are tried both ways or compared with each other. The refusals start from one valid draw and
 * change a single part, so that the kind of error can be traced to that part. The last tests fix
 * the grammar, the depth limit, the reported places and the form in which errors cross over.
 */
#include <gmock/gmock.h>

#include "SampleRecords.h"

using json::Error;
using namespace sample;
using testing::HasSubstr;

namespace {

// This is letter for letter what the writer gives for the record, with fields in table order and
// isGone absent. The numbers stand at the ends of their ranges: 65535 for 16 bits, 4294967295 for
// 32 and both 64-bit limits.
constexpr std::string_view draw_text = R"({"source":"generated","starts":[{"name":"Ёж \"1\"\n\u0001","position":65535,"mark":"68.472"},{"name":"","position":0,"mark":null}],)"
                                       R"("clock":[["b",18446744073709551615],["a",0]],"salt":[0,128,255],"sealed":[],"points":-9223372036854775808,"token":"/é","ratio":0.1,)"
                                       R"("id":"01234567-89ab-cdef-0123-456789abcdef","extra":{"a":[1,-1,1.5,true,null],"b":{}},"trusted":4294967295})";

// The draw's text with one part replaced.
std::string draw_with(std::string_view part, std::string_view replacement)
{
    std::string text(draw_text);
    // Replaces the first occurrence only. The part must occur in the text, since replace throws
    // when find has found nothing.
    return text.replace(text.find(part), part.size(), replacement);
}

template<typename T>
std::optional<Error::Kind> fault_of(json::Result<T> const& result)
{
    // Gives no kind on success, so a text accepted by mistake fails the comparison instead of
    // reaching for an error that is not there.
    return result ? std::nullopt : std::optional(result.error().kind);
}

// nested(2) is [[]].
std::string nested(std::size_t levels) { return std::string(levels, '[') + std::string(levels, ']'); }

}

TEST(JsonRecord, ComesBackFromItsTextAndItsTree)
{
    auto const record = json::read<Draw>(draw_text).value();
    // A Decimal counts thousandths, so "68.472" is 68472.
    EXPECT_EQ(record.starts.at(0), (Start { "Ёж \"1\"\n\x01", 65535, Decimal { 68472 } }));
    EXPECT_EQ(record.clock.at(0).second, UINT64_MAX);
    EXPECT_EQ(json::write(record), draw_text);

    auto const tree = json::to_value(record);
    EXPECT_EQ(json::read<Draw>(tree).value(), record);
    // A tree writes its keys sorted, with clock, extra and id in front, where the record itself
    // begins with source.
    EXPECT_THAT(json::write(tree), testing::StartsWith(R"({"clock":[["b",18446744073709551615],["a",0]],"extra":{"a":[1,-1,1.5,true,null],"b":{}},"id":)"));
    EXPECT_EQ(json::write(json::parse(json::write(tree)).value()), json::write(tree));
}

TEST(JsonRecord, AcceptsTheOtherFormsOfTheSameRecord)
{
    // An empty mark may be written as null or left out. In the array form the values stand in
    // table order without their names, and an escaped key counts as the key it spells.
    auto const start = Start { "a", 1, {} };
    for (std::string_view text : {
             R"({"name":"a","position":1,"mark":null})",
             " {\t\"position\" : 1 ,\r\n \"n\\u0061me\" : \"\\u0061\" } \n",
             R"(["a",1,null])",
         }) {
        EXPECT_EQ(json::read<Start>(text), start) << text;
        EXPECT_EQ(json::read<Start>(json::parse(text).value()), start) << text;
    }
    // An enumerator may also come as an object with that single key and null as its value.
    EXPECT_EQ(json::read<Draw>(draw_with(R"("generated")", R"({"generated":null})"))->source, Source::Generated);
    // Draw skips the unknown key, but the skipped value still counts towards the depth. Its 127
    // lists inside the draw's own object make 128 levels, the most that is accepted.
    EXPECT_TRUE(json::read<Draw>(draw_with(R"("sealed")", R"("unknown":)" + nested(127) + R"(,"sealed")")));

    auto const without_default = json::read<Draw>(draw_with(R"(,"trusted":4294967295)", ""));
    EXPECT_EQ(without_default->trusted, 7);
    // Eleven values for twelve fields: the last one, trusted, takes its default. isGone has its
    // place here although the writer leaves it out, the identifier may come without hyphens, and a
    // whole number will do for ratio.
    EXPECT_EQ(json::read<Draw>(R"(["imported",[],[],[1,2,3],[],null,true,"",1,"00000000000000000000000000000001",null])")->trusted, 7);
}

TEST(JsonRecord, HasItsTypeInTypeScript)
{
    // Asking for a name also collects the declarations it needs. Start is never asked for, yet it
    // is declared because Draw and Message use it, and the declarations come sorted by name. Only
    // isGone is marked as possibly absent, since the writer may leave it out.
    json::TypeScript types;
    EXPECT_EQ(types.name<std::vector<std::optional<Draw>>>(), "(Draw | null)[]");
    EXPECT_EQ(types.name<Message>(), "Message");
    EXPECT_THAT(types.declarations(), testing::EndsWith(R"(
export type Draw = {
    source: 'imported' | 'generated';
    starts: Start[];
    clock: [string, number][];
    salt: number[];
    sealed: number[];
    points: number | null;
    isGone?: boolean;
    token: string;
    ratio: number;
    id: string;
    extra: unknown;
    trusted: number;
};

export type Message =
    | { kind: 'start'; name: string; position: number; mark: string | null; }
    | { kind: 'nothing'; };

export type Start = {
    name: string;
    position: number;
    mark: string | null;
};
)"));
}

TEST(JsonRecord, ATagMayStandAnywhere)
{
    // The tag is written first but may be read from the end of the object, which means that fields
    // can come before their type is known. In the array form it has to be the first element.
    // Nothing has no table and ignores other keys, while the closed Start refuses them even beside
    // a tag.
    Message const start { Start { "a", 1, {} } };
    Message const nothing { Nothing {} };
    EXPECT_EQ(json::write(start), R"({"kind":"start","name":"a","position":1,"mark":null})");
    EXPECT_EQ(json::write(nothing), R"({"kind":"nothing"})");
    EXPECT_EQ(json::read<Message>(json::write(start)), start);
    EXPECT_EQ(json::read<Message>(json::to_value(start)), start);
    EXPECT_EQ(json::read<Message>(R"({"position":1,"name":"a","kind":"start"})"), start);
    EXPECT_EQ(json::read<Message>(R"(["start","a",1,null])"), start);
    EXPECT_EQ(json::read<Message>(R"({"other":1,"kind":"nothing"})"), nothing);

    // A tag is matched by case and must be a plain string: the object form that an enumerator may
    // take is a wrong type here.
    for (auto const& [text, kind] : std::initializer_list<std::pair<std::string_view, Error::Kind>> {
             { R"({"name":"a","position":1})", Error::Kind::MissingKey },
             { R"([])", Error::Kind::MissingKey },
             { R"({"kind":"start","kind":"start","name":"a","position":1})", Error::Kind::DuplicateKey },
             { R"({"kind":"start","name":"a","position":1,"x":1})", Error::Kind::UnknownKey },
             { R"({"kind":"Start"})", Error::Kind::UnknownVariant },
             { R"({"kind":{"nothing":null}})", Error::Kind::WrongType },
             { R"("nothing")", Error::Kind::WrongType },
             { R"({"kind":"nothing")", Error::Kind::Syntax },
         })
        EXPECT_EQ(fault_of(json::read<Message>(text)), kind) << text;
}

TEST(JsonRecord, RefusesTheFirstFault)
{
    struct Case {
        std::string text;
        Error::Kind kind;
        std::string_view named;
    };
    // Reading stops at the first fault it meets. The repeated source is reported although the text
    // breaks off right after it, and a bad id is reported before the missing source, because
    // missing keys are noticed only at the end of the object. A whole number beyond its type is
    // out of range, while 1.0 and 1e0 are the wrong type even where the value would fit. A fourth
    // element in salt is a syntax error, since the reader expects the closing bracket there.
    for (auto const& [text, kind, named] : std::initializer_list<Case> {
             { draw_with(R"("ratio":0.1,)", ""), Error::Kind::MissingKey, "ratio" },
             { draw_with(R"("points":-9223372036854775808,)", ""), Error::Kind::MissingKey, "points" },
             { R"({"id":"","trusted":1})", Error::Kind::InvalidText, " не является идентификатором UUID" },
             { "{}", Error::Kind::MissingKey, "source" },
             { R"({"source":"imported","source":)", Error::Kind::DuplicateKey, "source" },
             { draw_with(R"("position":0)", R"("position":0,"Position":0)"), Error::Kind::UnknownKey, "`Position`, expected one of `name`, `position`, `mark`" },
             { draw_with("65535", "65536"), Error::Kind::OutOfRange, "u16" },
             { draw_with("65535", "-1"), Error::Kind::OutOfRange, "u16" },
             { draw_with("65535", "1.0"), Error::Kind::WrongType, "u16" },
             { draw_with("65535", "1e0"), Error::Kind::WrongType, "u16" },
             { draw_with("65535", "\"1\""), Error::Kind::WrongType, "u16" },
             { draw_with("18446744073709551615", "18446744073709551616"), Error::Kind::OutOfRange, "u64" },
             { draw_with("-9223372036854775808", "-9223372036854775809"), Error::Kind::OutOfRange, "i64" },
             { draw_with(R"(["a",0])", R"(["a",0],["a",0])"), Error::Kind::ListLength, "at most 2" },
             { draw_with(R"(["a",0])", R"(["a"])"), Error::Kind::ArrayLength, "a tuple of size 2" },
             { draw_with("[0,128,255]", "[0,128]"), Error::Kind::ArrayLength, "3" },
             { draw_with("[0,128,255]", "[0,128,255,0]"), Error::Kind::Syntax, "" },
             { draw_with("[0,128,255]", "\"\""), Error::Kind::WrongType, "an array" },
             { draw_with("[0,128,255]", "[0,128,256]"), Error::Kind::OutOfRange, "u8" },
             { draw_with("/é", "\\/"), Error::Kind::WrongType, "escape" },
             { draw_with("generated", "Generated"), Error::Kind::UnknownVariant, "`imported`, `generated`" },
             { draw_with(R"("generated")", R"({"generated":true})"), Error::Kind::WrongType, "null" },
             { draw_with(R"("generated")", R"({"generated":null,"imported":null})"), Error::Kind::WrongType, "map with a single key" },
             { draw_with(R"("generated")", "1"), Error::Kind::WrongType, "string or map" },
             { draw_with(R"("68.472")", "68.472"), Error::Kind::WrongType, "величина 68.472 передана числом; ожидается строка вида \"68.472\", иначе третий знак теряется при разборе JSON в браузере" },
             { draw_with("68.472", "abc"), Error::Kind::InvalidText, "не удалось разобрать величину \"abc\"" },
             { draw_with(R"("68.472")", "true"), Error::Kind::WrongType, "десятичное число строкой, не более трёх знаков после запятой, например \"68.472\"" },
             { draw_with(R"([{"name")", R"([1,{"name")"), Error::Kind::WrongType, "struct Start" },
             { "1", Error::Kind::WrongType, "struct Draw" },
             { "[\"imported\"]", Error::Kind::ArrayLength, "struct Draw with 12 elements" },
         }) {
        auto const result = json::read<Draw>(text);
        ASSERT_FALSE(result) << text;
        EXPECT_EQ(result.error().kind, kind) << text << result.error().message;
        // Only a part of the message is compared, and an empty part fits any message.
        EXPECT_THAT(result.error().message, HasSubstr(named)) << text;
    }
    // From a tree there is no place in a text, and too long an array is told by its length.
    auto const error = json::read<Start>(json::parse(R"(["a",1,null,1])").value()).error();
    EXPECT_EQ(error, (Error { Error::Kind::ArrayLength, "found 4 elements, expected fewer elements in array" }));
}

TEST(JsonText, IsReadToTheLetter)
{
    // Besides broken structure and numbers, strings are held to valid Unicode: no raw control
    // characters, no lone surrogates, and no bytes that are not proper UTF-8. The byte cases
    // include a zero spelled in two bytes, an encoded surrogate (U+D800) and U+110000, one past
    // the last code point. A byte order mark, a vertical tab and a comment do not count as space.
    for (std::string_view text : {
             "",
             " ",
             "{",
             "[1",
             "[1,]",
             "{\"a\":1,}",
             "{\"a\"}",
             "{\"a\":}",
             "{a:1}",
             "[1 2]",
             "1 2",
             "{}{}",
             "tru",
             "nul",
             "NaN",
             "+1",
             "01",
             "-",
             "1.",
             ".5",
             "1e",
             "0x1",
             "'a'",
             "\"",
             "\"\\x\"",
             "\"\\u12g4\"",
             "\"\t\"",
             "\"\x01\"",
             "\"\\ud800\"",
             "\"\\udc00\"",
             "\"\\ud800\\u0041\"",
             "\"\xff\"",
             "\"\xc0\x80\"",
             "\"\xed\xa0\x80\"",
             "\"\xf4\x90\x80\x80\"",
             "\xef\xbb\xbf{}",
             "\v1",
             "// 1\n1",
             "]",
             "[}",
         })
        EXPECT_EQ(fault_of(json::parse(text)), Error::Kind::Syntax) << text;
    // The length is given because a zero byte would otherwise end the literal. In the next line
    // \000 is one byte and the 1 after it another, three in all.
    EXPECT_EQ(fault_of(json::parse(std::string_view("1\0", 2))), Error::Kind::Syntax);
    EXPECT_EQ(fault_of(json::parse(std::string_view("1\0001", 3))), Error::Kind::Syntax);

    // The two escapes are a surrogate pair and join into U+1F600, 4 bytes in UTF-8. With the zero
    // after it the string has 5.
    EXPECT_EQ(json::parse("\"\\ud83d\\ude00\\u0000\""), json::Value(std::string("😀\0", 5)));
    // In a tree the last of two equal keys wins, whereas a record refuses its second.
    EXPECT_EQ(json::parse(R"({"b":1,"a":2,"b":3})"), json::Value(json::Value::Object { { "a", 2 }, { "b", 3 } }));
    // Numbers with a point or an exponent stay fractional, so 1e2 comes out as 100.0.
    // 18446744073709551616 is one more than 64 bits hold and turns into a double, and -0 becomes
    // the whole number 0.
    EXPECT_EQ(json::write(json::parse("[1.0,1e2,-0.5,1.7976931348623157e308,5e-324,18446744073709551616,-0]").value()), "[1.0,100.0,-0.5,1.7976931348623157e+308,5e-324,18446744073709551616.0,0]");

    // 128 levels are the limit. The million brackets must end in the same error and not in an
    // exhausted stack.
    EXPECT_TRUE(json::parse(nested(128)));
    EXPECT_EQ(fault_of(json::parse(nested(129))), Error::Kind::Syntax);
    EXPECT_EQ(fault_of(json::parse(std::string(1000000, '['))), Error::Kind::Syntax);
    EXPECT_EQ(fault_of(json::read<WorkspaceError>(R"({"x":)" + nested(128))), Error::Kind::Syntax);
}

TEST(JsonText, TellsWhereItBreaks)
{
    auto const syntax = json::parse("{\n \"a\": tru }").error();
    // Lines count from 1, and the column is the number of characters of that line already passed:
    // 9 up to the end of tru. The unknown key below is reported from before its first quote, hence
    // column 0.
    EXPECT_EQ(std::pair(syntax.line, syntax.column), std::pair(std::size_t { 2 }, std::size_t { 9 })) << syntax.message;
    auto const unknown = json::read<Start>("{\n\n\"x\":1}").error();
    EXPECT_EQ(std::pair(unknown.line, unknown.column), std::pair(std::size_t { 3 }, std::size_t { 0 }));
    EXPECT_EQ(json::parse("").error().line, 1);
}

TEST(WorkspaceError, CrossesAsCodeAndMessage)
{
    // Made from the code alone, the error brings its own message, which is then written out.
    WorkspaceError const error(ErrorCode::draw_locked);
    auto const text = json::write(error);
    EXPECT_EQ(text, R"({"code":"draw_locked","message":"Откройте локальный состав, чтобы продолжить."})");
    // The code may come as an object with a single key and an empty object as its value. Order is
    // free and unknown keys are skipped.
    EXPECT_EQ(json::read<WorkspaceError>(R"({"message":"a","other":[1],"code":{"draw_locked":{}}})"), WorkspaceError(ErrorCode::draw_locked, "a"));
    // Codes travel by name only, so an unknown name and a number are both refused, each with its
    // own kind of error.
    EXPECT_EQ(fault_of(json::read<WorkspaceError>(R"({"code":"draw_lost","message":""})")), Error::Kind::UnknownVariant);
    EXPECT_EQ(fault_of(json::read<WorkspaceError>(R"({"code":18,"message":""})")), Error::Kind::WrongType);
}

/*
 * Fills records from parsed nodes and writes them as text, led by tables of fields instead of code
 * for each struct. read_record chooses between the object and the array form; read_tagged first
 * finds the tag, puts the alternative it names into the variant and then reads that alternative's
 * fields. Both go through read_members or read_elements, which hand the values to read_field.
 * Records travel as void pointers, so a table must belong to the type behind the pointer. The
 * first error returns at once and can leave a record partly filled.
 */
#include "json/Record.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <bitset>
#include <cassert>
#include <ranges>

#include "json/Document.h"

namespace json {

namespace {

using Kind = Node::Kind;
using Missing = Field::Missing;

Error missing_key(Node const& object, std::string_view key)
{
    return error_at(object, Error::Kind::MissingKey, fmt::format("missing field `{}`", key));
}

Error duplicate_key(Node const& key)
{
    return error_at(key, Error::Kind::DuplicateKey, fmt::format("duplicate field `{}`", key.text()));
}

// Names in their order, for the message about one that is not among them.
std::string list(auto const& names)
{
    return fmt::format("`{}`", fmt::join(names, "`, `"));
}

Error unknown_name(Node const& name, auto const& names)
{
    return error_at(name, Error::Kind::UnknownVariant, fmt::format("unknown variant `{}`, expected one of {}", name.text(), list(names)));
}

Result<> read_field(Field const& field, Node const& value, void* record)
{
    // The length is compared before any element is read, so a list over its limit is refused
    // without being built. The limit counts elements of arrays alone; a long string passes.
    if (value.kind == Kind::Array && value.size > field.maximum_length)
        return fail(error_at(value, Error::Kind::ListLength, fmt::format("`{}` has {} elements, expected at most {}", field.key, value.size, field.maximum_length)));
    return field.read(value, field.member(record));
}

// Reads the members of an object. The tag of a tagged record is none of the fields.
Result<> read_members(Node const& object, Table const& table, void* record, std::optional<std::string_view> tag = {})
{
    // One bit for each position in the table. The constructor of Table refuses more than
    // maximum_fields, so an index into the table is also one into this set.
    std::bitset<Table::maximum_fields> met;
    std::size_t index = 0; // most objects have their keys in the order of the table
    for (auto const* key = object.begin(); key != object.end(); key = &key->next().next()) {
        auto const name = TRY(read_text(*key));
        auto const& value = key->next();
        // An untagged record passes no tag, and an empty optional equals no name, so nothing is
        // skipped there.
        if (name == tag)
            continue;
        // Tries the field after the last one met and searches only when that fails. With fields a,
        // b, c and keys a, c, b: a matches at 0, c is not b and is found at 2, and b comes with
        // index 3, past the end, so it is searched for. The size must be compared first, or index
        // 3 would be used on three fields.
        if (index == table.fields.size() || table.fields[index].key != name)
            index = std::ranges::find(table.fields, name, &Field::key) - table.fields.begin();
        if (index == table.fields.size()) {
            if (table.unknown_keys == closed)
                return fail(error_at(*key, Error::Kind::UnknownKey, fmt::format("unknown field `{}`, expected one of {}", name, list(std::views::transform(table.fields, &Field::key)))));
            // Skipping a key does not excuse its value: a broken one still ends the reading. The
            // index stays past the end, so the next key is looked up by a search.
            if (value.kind == Kind::Broken)
                return fail(wrong_type(value, "a value"));
            continue;
        }
        // Checked before the value is read, so a repeated key never overwrites the first value.
        if (met[index])
            return fail(duplicate_key(*key));
        met[index] = true;
        TRY(read_field(table.fields[index], value, record));
        ++index;
    }
    // Runs after the last key, so faults in the members are reported before a missing one. Fields
    // marked Absent or Default are left untouched, which is why the record must arrive blank.
    for (std::size_t i = 0; i < table.fields.size(); ++i) {
        if (!met[i] && table.fields[i].missing == Missing::Refused)
            return fail(missing_key(object, table.fields[i].key));
    }
    return {};
}

// Reads the elements of an array, from the given one on, as the fields in their order.
Result<> read_elements(Node const& array, Node const* element, Table const& table, void* record)
{
    for (auto const& field : table.fields) {
        // An array may end early only before fields marked Default. The loop goes on instead of
        // stopping, so that a later field that needs a value still fails. With a required and b by
        // default, [1] is accepted and [] is not.
        if (element == array.end()) {
            if (field.missing == Missing::Default)
                continue;
            return fail(error_at(array, Error::Kind::ArrayLength, fmt::format("found {} elements, expected struct {} with {} elements", array.size, table.name, table.fields.size())));
        }
        TRY(read_field(field, *element, record));
        element = &element->next();
    }
    if (element != array.end())
        return fail(surplus_elements(array, *element));
    return {};
}

// The caller says what stands before the first member: an opening brace for a plain record, or a
// comma when the tag is already written.
void write_members(std::string& out, Table const& table, void const* record, char before)
{
    for (auto const& field : table.fields) {
        // The accessor takes a mutable pointer because reading shares it. Here it only computes an
        // address, and the value is passed on as const.
        void const* value = field.member(const_cast<void*>(record));
        if (field.is_left_out && field.is_absent(value))
            continue;
        out += before;
        out += '"';
        // The key is copied without escaping, so keys in a table must not need any.
        out += field.key;
        out += "\":";
        field.write(out, value);
        before = ',';
    }
    // A brace still waiting in `before` means that no member was written, so both braces are due.
    // After a tag it is a comma from the start, and one closing brace is enough.
    out += before == '{' ? "{}" : "}";
}

// The value of the tag key, which may stand anywhere in the object.
Result<Node const*> find_tag(Node const& object, std::string_view tag_key)
{
    Node const* tag = nullptr;
    for (auto const* key = object.begin(); key != object.end(); key = &key->next().next()) {
        if (TRY(read_text(*key)) != tag_key)
            continue;
        // The search goes on after the first match so that a second tag is refused; read_members
        // skips tag keys and would not notice it.
        if (tag)
            return fail(duplicate_key(*key));
        tag = &key->next();
    }
    if (!tag)
        return fail(missing_key(object, tag_key));
    return tag;
}

}

// Gives the position of the name in the list. With the names production and test, "test", {"test":
// null} and {"test": {}} all give 1.
Result<std::size_t> read_name(Node const& node, std::span<std::string_view const> names)
{
    auto const* name = &node;
    // An object may name the value by its only key.
    if (node.kind == Kind::Object) {
        if (node.size != 1)
            return fail(wrong_type(node, "map with a single key"));
        name = node.begin();
    } else if (node.kind != Kind::String) {
        return fail(wrong_type(node, "string or map"));
    }
    auto const found = std::ranges::find(names, TRY(read_text(*name)));
    if (found == names.end())
        return fail(unknown_name(*name, names));
    // The name has been checked by now, so an unknown name is reported ahead of an unsuitable
    // value beside it.
    if (name != &node) {
        auto const& value = name->next();
        if (value.kind != Kind::Null && !(value.kind == Kind::Object && value.size == 0))
            return fail(wrong_type(value, "null"));
    }
    return found - names.begin();
}

Result<> read_record(Node const& node, Table const& table, void* record)
{
    if (node.kind == Kind::Object)
        return read_members(node, table, record);
    if (node.kind == Kind::Array)
        return read_elements(node, node.begin(), table, record);
    return fail(wrong_type(node, fmt::format("struct {}", table.name)));
}

void write_record(std::string& out, Table const& table, void const* record)
{
    write_members(out, table, record, '{');
}

Result<> read_tagged(Node const& node, Variants const& variants, void* record)
{
    // In an object the tag is looked up by its key; in an array it is the first element, so an
    // empty array counts as a missing tag.
    Node const* tag;
    if (node.kind == Kind::Object)
        tag = TRY(find_tag(node, variants.tag_key));
    else if (node.kind != Kind::Array)
        return fail(wrong_type(node, fmt::format("internally tagged enum {}", variants.name)));
    else if (tag = node.begin(); tag == node.end())
        return fail(missing_key(node, variants.tag_key));

    auto const name = TRY(read_text(*tag));
    auto const alternative = std::ranges::find(variants.alternatives, name, &Variant::tag);
    if (alternative == variants.alternatives.end())
        return fail(unknown_name(*tag, std::views::transform(variants.alternatives, &Variant::tag)));
    // Replaces whatever the variant held with a fresh alternative, and only once the tag is known
    // to be valid. The fields are then read into that alternative, so this has to come before
    // them.
    auto* const fields = alternative->emplace(record);
    if (node.kind == Kind::Object)
        return read_members(node, alternative->table, fields, variants.tag_key);
    return read_elements(node, &tag->next(), alternative->table, fields);
}

void write_tagged(std::string& out, Variants const& variants, void const* record)
{
    // A getter gives null unless its alternative is the one held. The table must therefore list
    // the alternative that the record holds, as the place found is dereferenced directly.
    auto const& held = *std::ranges::find_if(variants.alternatives, [&](auto const& alternative) { return alternative.get(record); });
    out += '{';
    write_text(out, variants.tag_key);
    out += ':';
    write_text(out, held.tag);
    write_members(out, held.table, held.get(record), ',');
}

Result<> Type<ErrorCode>::read(Node const& node, ErrorCode& code)
{
    // Built on the first call and kept, since read_name needs a list to search. Entry i is the
    // name of code i, which lets the position found be cast back to the code.
    static auto const names = [] {
        std::array<std::string_view, error_code_count> names;
        for (std::size_t i = 0; i < names.size(); ++i)
            names[i] = error_code_name(static_cast<ErrorCode>(i));
        return names;
    }();
    code = static_cast<ErrorCode>(TRY(read_name(node, names)));
    return {};
}

namespace {

constexpr Field workspace_error[] {
    field<&WorkspaceError::code>("code"),
    field<&WorkspaceError::message>("message"),
};

}

const Table TableOf<WorkspaceError>::fields { "WorkspaceError", open, workspace_error };

Result<Value> parse(std::string_view text) { return read<Value>(text); }

// Takes a function pointer and an untyped target, so the templates in the header share this one
// function and need not know Document.
Result<> detail::read_text(std::string_view text, ReadFunction read, void* value)
{
    return Document(text).read(read, value);
}

Result<> detail::read_value(Value const& source, ReadFunction read, void* value)
{
    return Document(source).read(read, value);
}

Value detail::value_of_own_text(std::string_view text)
{
    Value value;
    auto const result = Document(text, Document::Source::Own).read(read_as<Value>, &value);
    // The text comes from write, so a failure here means that a codec wrote something that cannot
    // be read back. Numbers that are not finite do not cause this, as they are written as null.
    assert(result);
    return value;
}

}

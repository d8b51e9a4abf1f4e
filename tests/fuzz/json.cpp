#include "../json/SampleRecords.h"
#include "Changes.h"

// Whatever the text, reading ends with a record or an error. What was read comes back from its own text and tree.

template<typename T>
static void read_as_record(std::string_view text)
{
    auto const record = json::read<T>(text);
    if (!record) {
        check(record.error().line > 0 && !record.error().message.empty());
        return;
    }
    check(json::read<T>(json::write(*record)) == *record);
    check(json::read<T>(json::to_value(*record)) == *record);
    check(json::read<T>(json::parse(text).value()) == *record);
}

extern "C" int LLVMFuzzerTestOneInput(std::uint8_t const* data, std::size_t size)
{
    auto const text = text_of({ data, size });
    if (auto const value = json::parse(text))
        check(json::parse(json::write(*value)) == *value);
    read_as_record<sample::Draw>(text);
    read_as_record<sample::Message>(text);
    read_as_record<std::vector<sample::Start>>(text);
    read_as_record<WorkspaceError>(text);
    return 0;
}

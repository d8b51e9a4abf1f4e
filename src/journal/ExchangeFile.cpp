/*
 * Turns the text of a journal into a sealed file and back. Both ways build the same header and the
 * same binding, so a change to either makes existing files unreadable.
 */
#include "journal/ExchangeFile.h"

#include "platform/Sealing.h"

static Bytes header_of(JournalKind const& kind)
{
    return join_bytes(kind.exchange_tag, std::uint8_t { 0 }, std::uint8_t { 1 });
}

// Ties the record to the kind of journal and the roster's package; with another of either it
// doesn't unseal.
static Result<Bytes> binding_of(OpenCompetition& competition, JournalKind const& kind)
{
    auto const package_digest = TRY(competition.package_digest(kind.when_not_imported));
    return join_bytes(kind.exchange_context, package_digest);
}

Result<ExchangeFile> detail::seal_exchange_file(OpenCompetition& competition, JournalKind const& kind, std::string_view document)
{
    auto const binding = TRY(binding_of(competition, kind));
    auto const sealed = TRY(competition.seal(binding, bytes_of(document)));
    auto bytes = join_bytes(header_of(kind), sealed);
    // Measured with header and seal, as the receiver does.
    if (bytes.size() > greatest_exchange_file)
        return fail(kind.when_too_large);
    return ExchangeFile { std::move(bytes), sha256(bytes_of(document)) };
}

Result<Bytes> detail::unseal_exchange_file(OpenCompetition& competition, JournalKind const& kind, ByteView file)
{
    auto const header = header_of(kind);
    // Tested before unsealing; the matching header also ensures that subspan stays within the
    // file.
    if (file.size() > greatest_exchange_file || !text_of(file).starts_with(text_of(header)))
        return fail(kind.when_invalid);
    auto const binding = TRY(binding_of(competition, kind));
    return TRY_OR(competition.unseal(binding, file.subspan(header.size())), kind.when_invalid);
}

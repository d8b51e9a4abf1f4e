/*
 * Stores the access data of the followed coordinator as sealed JSON in the database's folder, and
 * reads it back. Both directions build the same binding from the package digest, so what was
 * sealed under another digest does not come back as access data.
 */
#include "coordination/FollowedCoordinator.h"

#include "platform/Files.h"

static constexpr char const* file_name = "draw-lan-coordinator";
static constexpr std::size_t greatest_file = 4096;

static constexpr json::Field access_fields[] {
    json::field<&DrawLanAccess::address>("address"),
    json::field<&DrawLanAccess::code>("code"),
};
json::Table const DrawLanAccess::fields { "DrawLanAccess", json::closed, access_fields };

static Result<Bytes> access_binding(OpenCompetition& competition)
{
    return join_bytes("trevalon.desktop-draw-lan.access:1", TRY(competition.package_digest()));
}

Result<std::optional<DrawLanAccess>> read_followed_coordinator(OpenCompetition& competition)
{
    auto const path = competition.database.file().parent_path() / file_name;
    // A missing file is an ordinary answer and not an error, so it is looked for before the read.
    if (!TRY(inspect_plain_file(path)))
        return std::nullopt;
    auto const sealed = TRY(read_file(path, greatest_file));
    auto access = competition.unseal_as<DrawLanAccess>(TRY(access_binding(competition)), sealed);
    return access ? std::optional(std::move(*access)) : std::nullopt;
}

Result<> keep_followed_coordinator(OpenCompetition& competition, std::optional<DrawLanAccess> const& access)
{
    auto const folder = competition.database.file().parent_path();
    if (!access)
        return remove_replaced_file(folder / file_name);
    auto const text = json::write(*access);
    // If sealing or appending fails, replace isn't reached and the access kept so far stays.
    auto file = TRY(PendingFile::create(folder));
    TRY(file.append(TRY(competition.seal(TRY(access_binding(competition)), bytes_of(text)))));
    return file.replace(file_name);
}

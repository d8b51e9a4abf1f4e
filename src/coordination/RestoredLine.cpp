/*
 * Marks a workspace as restored by writing the id of its line beside the database, and later
 * compares that with the line the database has.
 */
#include "coordination/RestoredLine.h"

#include "coordination/ConfirmedOrders.h"
#include "platform/Files.h"

static constexpr char const* file_name = "draw-lan-restored";
static constexpr std::size_t line_id_size = 36;

Result<> remember_restored_line(std::filesystem::path const& database, std::string const& line_id)
{
    auto file = TRY(PendingFile::create(database.parent_path()));
    TRY(file.append(bytes_of(line_id)));
    return file.replace(file_name); // a restore that has failed may have left one
}

Result<bool> has_restored_line(OpenCompetition& competition)
{
    auto const line_id = TRY(read_draw_lan_line(competition.database, TRY(competition.package_digest())));
    auto const path = competition.database.file().parent_path() / file_name;
    // The file need not be deleted: once the workspace has begun another line, the ids differ and
    // the answer is no.
    return line_id && TRY(inspect_plain_file(path)) && text_of(TRY(read_file(path, line_id_size))) == *line_id;
}

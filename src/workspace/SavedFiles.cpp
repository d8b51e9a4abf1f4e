/*
 * Writes files under fresh names into a subfolder of a workspace, and finds the newest file of a
 * kind again. create_file() makes the subfolder if need be and starts a pending file there; the
 * caller appends to it and then calls publish(), which gives it its name and returns where it
 * lies. Whichever step fails, the caller gets the one error code of the SavedFileFolder, which
 * NewSavedFile carries along.
 */
#include "workspace/SavedFiles.h"

#include <algorithm>

#include "base/Text.h"
#include "platform/Folders.h"
#include "platform/Random.h"

static constexpr json::Field location_fields[] {
    json::field<&SavedFileLocation::filename>("filename"),
    json::field<&SavedFileLocation::directory>("directory"),
};
json::Table const SavedFileLocation::fields { "SavedFileLocation", json::closed, location_fields };

Result<> NewSavedFile::append(ByteView content)
{
    TRY_OR(m_file.append(content), m_failure);
    return {};
}

Result<> NewSavedFile::flush()
{
    TRY_OR(m_file.flush(), m_failure);
    return {};
}

Result<SavedFileLocation> NewSavedFile::publish()
{
    SavedFileLocation location { m_name, m_file.folder() };
    TRY_OR(m_file.publish(m_name), m_failure);
    return location;
}

// The workspace's own folder is never made here: where it has vanished, so has the workspace.
Result<std::filesystem::path> SavedFileFolder::ensure_in(std::filesystem::path const& workspace_folder) const
{
    auto folder = workspace_folder / name;
    // The path goes out as JSON text in SavedFileLocation, so one that is not UTF-8 fails before
    // anything is written.
    if (!TRY_OR(inspect_folder(workspace_folder), failure) || !is_valid_utf8(folder.native()))
        return fail(failure);
    TRY_OR(ensure_folder(folder), failure);
    return folder;
}

Result<NewSavedFile> SavedFileFolder::create_file(std::filesystem::path const& workspace_folder, std::string_view prefix, std::string_view extension) const
{
    auto folder = TRY(ensure_in(workspace_folder));
    auto id = TRY_OR(random_uuid(), failure).to_string();
    return NewSavedFile(TRY_OR(PendingFile::create(folder), failure), std::string(prefix) + id + std::string(extension), failure);
}

Result<> SavedFileFolder::show(std::filesystem::path const& workspace_folder) const
{
    TRY_OR(show_in_file_manager(TRY(ensure_in(workspace_folder))), failure);
    return {};
}

std::optional<std::filesystem::path> find_latest_saved_file(std::filesystem::path const& data_folder, std::string_view extension)
{
    std::optional<std::pair<std::filesystem::file_time_type, std::filesystem::path>> latest;
    std::error_code error;
    std::filesystem::recursive_directory_iterator entry(data_folder, std::filesystem::directory_options::skip_permission_denied, error);
    for (; !error && entry != std::filesystem::recursive_directory_iterator(); entry.increment(error)) {
        // Kept apart from the error of the walk, so that one unreadable file does not end the
        // search.
        std::error_code unreadable;
        if (entry->path().extension() == extension && entry->is_regular_file(unreadable))
            latest = std::max(latest, { { entry->last_write_time(unreadable), entry->path() } });
    }
    // Also the outcome where the data folder could not be opened.
    if (!latest)
        return {};
    return std::move(latest->second);
}

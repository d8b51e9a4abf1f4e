/*
 * Seals and opens secrets with one key file in the keys folder. protect_data makes the key if
 * there is none; unprotect_data never does, since a new key could not open old data.
 */
#include "platform/DataProtection.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "platform/Files.h"
#include "platform/Folders.h"
#include "platform/Random.h"
#include "platform/Sealing.h"

namespace {

constexpr std::string_view purpose = "trevalon.data-protection:1";
constexpr auto key_name = "data-protection.key";

Result<Bytes32> read_key(std::filesystem::path const& path)
{
    struct stat entry;
    // lstat examines the entry itself, not a link's target. Mode 0600 passes, 0640 does not.
    if (lstat(path.c_str(), &entry) != 0 || entry.st_uid != geteuid() || (entry.st_mode & 077) != 0)
        return fail(ErrorCode::storage_unavailable);
    Bytes32 key;
    auto const content = TRY(read_file(path, key.size()));
    if (content.size() != key.size())
        return fail(ErrorCode::storage_unavailable);
    std::ranges::copy(content, key.begin());
    return key;
}

Result<> make_key(std::filesystem::path const& folder)
{
    Bytes32 key;
    TRY(fill_with_random_bytes(key));
    auto file = TRY(PendingFile::create(folder));
    TRY(file.append(key));
    // The result is held back because a key file already in place counts as success. protect_data
    // then reads the key from disk, so programs racing here end up with the same one.
    auto const published = file.publish(key_name);
    // Another program of this user may have been faster.
    return TRY(inspect_plain_file(folder / key_name)) ? Result<> {} : published;
}

}

Result<Bytes> protect_data(ByteView secret)
{
    auto const folder = TRY(keys_folder());
    if (!TRY(inspect_plain_file(folder / key_name)))
        TRY(make_key(folder));
    return seal_record(TRY(read_key(folder / key_name)), bytes_of(purpose), secret);
}

Result<Bytes> unprotect_data(ByteView protected_secret)
{
    return open_sealed_record(TRY(read_key(TRY(keys_folder()) / key_name)), bytes_of(purpose), protected_secret);
}

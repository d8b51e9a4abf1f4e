/*
 * Gets random bytes from the kernel and makes random UUIDs of them.
 */
#include "platform/Random.h"

#include <sys/random.h>

#include <array>
#include <cerrno>

Result<> fill_with_random_bytes(std::span<std::uint8_t> buffer)
{
    while (!buffer.empty()) {
        auto count = getrandom(buffer.data(), buffer.size(), 0);
        // An interrupted call is repeated, and one that gives fewer bytes goes on with the rest.
        if (count < 0 && errno != EINTR)
            return fail(ErrorCode::storage_unavailable);
        if (count > 0)
            buffer = buffer.subspan(count);
    }
    return {};
}

Result<Uuid> random_uuid()
{
    std::array<std::uint8_t, 16> bytes;
    TRY(fill_with_random_bytes(bytes));
    return Uuid::from_bytes(bytes, 4);
}

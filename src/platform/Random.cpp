#include "platform/Random.h"

#include <sys/random.h>

#include <array>
#include <cerrno>

Result<> fill_with_random_bytes(std::span<std::uint8_t> buffer)
{
    while (!buffer.empty()) {
        auto count = getrandom(buffer.data(), buffer.size(), 0);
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
    Uuid uuid;
    for (std::size_t i = 0; i < 8; ++i) {
        uuid.high = uuid.high << 8 | bytes[i];
        uuid.low = uuid.low << 8 | bytes[8 + i];
    }
    uuid.high = (uuid.high & ~std::uint64_t { 0xf000 }) | 0x4000;
    uuid.low = (uuid.low & ~(std::uint64_t { 3 } << 62)) | std::uint64_t { 2 } << 62;
    return uuid;
}

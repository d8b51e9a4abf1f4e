#pragma once

#include <span>

#include "base/Result.h"
#include "base/Uuid.h"

// Fills the buffer from the system's random generator. A failure is storage_unavailable.
Result<> fill_with_random_bytes(std::span<std::uint8_t>);

// A fresh identifier of version 4.
Result<Uuid> random_uuid();

#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/Bytes.h"

// The URL-safe alphabet of RFC 4648 without padding.
std::string encode_base64url(ByteView);
// Refuses other characters, padding, and a last character whose unused bits are not zero.
std::optional<Bytes> decode_base64url(std::string_view);

// The ordinary alphabet with padding, as pages send files.
std::optional<Bytes> decode_base64(std::string_view);

#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "base/Bytes.h"

// The URL-safe alphabet of RFC 4648 without padding.
std::string encode_base64url(ByteView);
// Refuses other characters, padding, and a last character whose unused bits are not zero.
std::optional<Bytes> decode_base64url(std::string_view);

// For an array of bytes, such as Bytes32: nothing for any other number of them.
template<typename Array>
std::optional<Array> decode_base64url_as(std::string_view text)
{
    Array array;
    auto const bytes = decode_base64url(text);
    if (!bytes || bytes->size() != array.size())
        return {};
    std::ranges::copy(*bytes, array.begin());
    return array;
}

// The ordinary alphabet with padding, as pages send files.
std::optional<Bytes> decode_base64(std::string_view);

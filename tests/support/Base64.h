#pragma once

#include <algorithm>

#include "base/Base64Url.h"

// The ordinary alphabet with padding, as pages send files.
inline std::string encode_base64(ByteView bytes)
{
    auto text = encode_base64url(bytes);
    std::ranges::replace(text, '-', '+');
    std::ranges::replace(text, '_', '/');
    text.append((4 - text.size() % 4) % 4, '=');
    return text;
}

#pragma once

#include <optional>
#include <string_view>

#include "base/Bytes.h"
#include "base/Result.h"
#include "roster/Roster.h"

// A roster travels as a package: a JSON envelope with the roster's text under AES-256-GCM, and apart from it the
// transfer code, which is the key. The package's text is kept byte for byte as it came; its SHA-256 names it.

constexpr std::size_t greatest_package_size = 5'600'000;

struct RosterEnvelope {
    std::string format;
    std::uint32_t version { 0 };
    std::string nonce;
    std::string ciphertext;
    std::string tag;

    static json::Table const fields;

    static constexpr std::string_view only_format = "trevalon.desktop-roster";
    static constexpr std::uint32_t only_version = 1;
    static constexpr std::string_view associated_data = "trevalon.desktop-roster:1";
    static constexpr std::size_t greatest_ciphertext_length = 5'592'406; // 4 MiB in base64
};

// The key that a transfer code of 43 characters stands for.
std::optional<Bytes32> decode_transfer_code(std::string_view);
std::string encode_transfer_code(Bytes32 const& key);

// A roster with the key that opened it, which also seals what the workspace keeps about the competition.
struct OpenRoster {
    DesktopRoster roster;
    Bytes32 key;
};

// Opens a package and checks everything in it. A wrong key cannot be told from a damaged package. There is none where somebody has
// typed what is no transfer code: invalid_transfer_code.
Result<OpenRoster> open_desktop_roster_package(std::string_view package, std::optional<Bytes32> const& key);

/*
 * Turns the command line into a HostOptions, taking the arguments as pairs of a name and a value.
 * Whatever does not fit ends the program through one function that never returns, so the caller
 * gets options only if all of them could be read. When an option is repeated, the last one counts.
 */
#include "support/HostOptions.h"

#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <cstdlib>

#include "base/Hex.h"
#include "support/OrganiserKey.h"

namespace {

[[noreturn]] void refuse(std::string_view program)
{
    fmt::print(stderr, "usage: {} --data-folder DIR [--web-service PORT] [--certificate-authority FILE] [--organiser-key HEX]\n", program);
    std::exit(2);
}

std::optional<std::uint16_t> parse_port(std::string_view text)
{
    std::uint16_t port = 0;
    auto const* const end = text.data() + text.size();
    // Comparing with the end refuses "80x". For "65536" the digits are all consumed but port keeps
    // its 0, so the test for zero refuses numbers out of range as well as "0".
    return std::from_chars(text.data(), end, port).ptr == end && port ? std::optional(port) : std::nullopt;
}

}

HostOptions HostOptions::read(int argument_count, char** arguments)
{
    HostOptions options;
    for (int i = 1; i < argument_count; i += 2) {
        std::string_view const name = arguments[i];
        // A name at the very end has no value and is refused like one with an empty value.
        std::string_view const value = i + 1 < argument_count ? arguments[i + 1] : "";
        if (value.empty())
            refuse(arguments[0]);
        if (name == "--data-folder") {
            options.data_folder = std::filesystem::absolute(value);
        } else if (name == "--web-service") {
            options.surroundings.web_service_port = parse_port(value);
            if (!options.surroundings.web_service_port)
                refuse(arguments[0]);
        } else if (name == "--certificate-authority") {
            options.surroundings.certificate_authority = std::filesystem::absolute(value);
        } else if (name == "--organiser-key") {
            Bytes32 key;
            auto const bytes = parse_hex(value);
            // The size must be checked before the copy, which writes as many bytes as were parsed
            // into a key of fixed size.
            if (!bytes || bytes->size() != key.size())
                refuse(arguments[0]);
            std::ranges::copy(*bytes, key.begin());
            options.surroundings.organiser = accept_organiser(key);
        } else {
            refuse(arguments[0]);
        }
    }
    if (options.data_folder.empty())
        refuse(arguments[0]);
    return options;
}

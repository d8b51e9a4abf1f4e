#pragma once

#include <string_view>

#include "platform/Socket.h"

// Other computers of the office have addresses that the internet does not carry: 10.0.0.0/8, 172.16.0.0/12,
// 192.168.0.0/16 and 169.254.0.0/16. This computer itself, 127.0.0.1, is none of them.
bool is_lan_address(std::array<std::uint8_t, 4> const&);

// Where this computer is reached now that the network has given it another address in place of this one. Nothing while it still has
// it, or has none.
std::optional<Ipv4Endpoint> find_new_address(Ipv4Endpoint const& lost);

// What a person typed as the address of an office computer, without a port; white space around it does not count. Other
// texts fail with the given code and say what is wanted.
Result<Ipv4Endpoint> parse_lan_address(std::string_view text, std::uint16_t port, ErrorCode refusal);

// That of the computer which confirms start orders.
Result<Ipv4Endpoint> parse_draw_lan_address(std::string_view text);

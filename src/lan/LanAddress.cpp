/*
 * Decides which IPv4 addresses count as the office's, reads such an address from typed text, and
 * picks a substitute when this computer has lost the one it had.
 */
#include "lan/LanAddress.h"

#include <algorithm>
#include <functional>

#include "base/Text.h"

bool is_lan_address(std::array<std::uint8_t, 4> const& address)
{
    auto const [first, second, third, fourth] = address;
    return first == 10
        || (first == 172 && second >= 16 && second < 32)
        || (first == 192 && second == 168)
        || (first == 169 && second == 254);
}

std::optional<Ipv4Endpoint> find_new_address(Ipv4Endpoint const& lost)
{
    if (is_own_address(lost.address))
        return {};
    auto addresses = own_ipv4_addresses();
    std::erase_if(addresses, std::not_fn(is_lan_address));
    if (addresses.empty())
        return {};
    // The computer may be in other networks too. The office's has most likely stayed the same.
    auto const likeness = [&](auto const& address) { return std::ranges::mismatch(address, lost.address).in1 - address.begin(); };
    return Ipv4Endpoint { *std::ranges::max_element(addresses, {}, likeness), lost.port };
}

Result<Ipv4Endpoint> parse_lan_address(std::string_view text, std::uint16_t port, ErrorCode refusal)
{
    auto const address = parse_ipv4_address(std::string(trim(text)));
    if (!address || !is_lan_address(*address))
        return fail(WorkspaceError(refusal, "Укажите локальный IPv4-адрес, например 192.168.1.10."));
    return Ipv4Endpoint { *address, port };
}

Result<Ipv4Endpoint> parse_draw_lan_address(std::string_view text)
{
    constexpr std::uint16_t draw_port = 47652;
    return parse_lan_address(text, draw_port, ErrorCode::draw_input_invalid);
}

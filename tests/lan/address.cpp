/*
 * Checks which texts parse_draw_lan_address takes for an office computer: plain IPv4 addresses
 * from the private and link-local ranges, to which it adds the port itself, while everything else
 * gets the same refusal.
 */
#include <gtest/gtest.h>

#include "lan/LanAddress.h"

TEST(LanAddress, IsAPrivateOneWithoutPortOrOrnament)
{
    for (auto const* text : { "10.0.0.0", "10.255.255.255", "172.16.0.0", "172.31.255.254", "192.168.1.10", "169.254.0.1" })
        EXPECT_EQ(parse_draw_lan_address(text).value().text(), std::string(text) + ":47652");
    // Blanks around the address are dropped, the no-break space among them; inside it they are
    // refused.
    EXPECT_EQ(parse_draw_lan_address("\u00a0 192.168.1.10\n").value().text(), "192.168.1.10:47652");

    WorkspaceError const refusal { ErrorCode::draw_input_invalid, "Укажите локальный IPv4-адрес, например 192.168.1.10." };
    for (std::string_view text : { "", "192.168.1.10:47652", "203.0.113.7", "172.15.0.1", "172.32.0.1", "169.253.1.1", "192.169.0.1", "11.0.0.1",
             "127.0.0.1", "localhost", "192.168.1", "192.168.1.010", "192.168.1.256", "192.168.1.10.1", "0xc0.168.1.10", "192.168. 1.10" })
        EXPECT_EQ(parse_draw_lan_address(text).error(), refusal) << text;
    // Ten characters with a NUL after the address. Reading only up to the NUL would accept it.
    EXPECT_EQ(parse_draw_lan_address(std::string_view("10.0.0.1\0x", 10)).error(), refusal);
}

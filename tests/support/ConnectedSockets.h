#pragma once

#include <unistd.h>

#include "platform/Socket.h"

// An address of this computer that no other test has.
inline Ipv4Endpoint unused_endpoint()
{
    static std::uint16_t port = 20000;
    auto const process = static_cast<unsigned>(getpid());
    return { { 127, static_cast<std::uint8_t>(1 + process / 65536), static_cast<std::uint8_t>(process / 256), static_cast<std::uint8_t>(process) }, port++ };
}

// Two ends of one connection, each with its own request to stop.
struct ConnectedSockets {
    std::stop_source stop_host;
    std::stop_source stop_peer;
    Listener listener { Listener::open(unused_endpoint(), stop_host.get_token()).value() };
    Socket peer { Socket::connect(listener.endpoint(), std::chrono::seconds(5), stop_peer.get_token()).value() };
    Socket host { listener.accept(std::chrono::seconds(5)).value().value() };
};

// IPv4 addresses and what they say by themselves. Addresses and ports are plain numbers, an address with its
// first octet on top.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u8 FAMILY_IPV4 = 0;

struct sockaddr_in {
    u8 length;  // 16
    u8 family;
    u16 port;
    u32 address;
    u8 zero[8];
};
constexpr sockaddr_in socket_address(u32 address, u16 port = 0) {
    return {sizeof(sockaddr_in), FAMILY_IPV4, port, address, {}};
}

constexpr u32 BROADCAST_ADDRESS = 0xFFFFFFFF, LOOPBACK_ADDRESS = 0x7F000001;

constexpr bool is_multicast(u32 address) { return address >> 28 == 0xE; }
constexpr bool is_loopback(u32 address) { return address >> 24 == LOOPBACK_ADDRESS >> 24; }
constexpr bool same_network(u32 a, u32 b, u32 mask) { return ((a ^ b) & mask) == 0; }
// Whether an address means all hosts of the network of `host`: by its broadcast address or by its own one.
constexpr bool means_network(u32 address, u32 host, u32 mask) {
    return address == (host | ~mask) || address == (host & mask);
}
constexpr u32 class_mask(u32 address) {
    const u32 first = address >> 24;
    return first < 128 ? 0xFF000000 : first < 192 ? 0xFFFF0000 : 0xFFFFFF00;
}

}  // namespace mv

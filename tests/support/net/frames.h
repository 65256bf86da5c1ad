// Ethernet frames as strings of bytes: made, taken apart and spoilt, with no help from the stack. Unless a
// test says otherwise they go from the host to the card.
#pragma once
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "lib/util/types.h"

namespace mv {

using Bytes = std::string;
using Frame = std::string;
using Frames = std::vector<Frame>;

constexpr u32 ipv4(u32 a, u32 b, u32 c, u32 d) { return a << 24 | b << 16 | c << 8 | d; }
constexpr u32 CARD_ADDRESS = ipv4(10, 0, 2, 15), HOST_ADDRESS = ipv4(10, 0, 2, 2), SUBNET_MASK = 0xFFFFFF00;
inline const Bytes CARD_MAC("\2\0\0\0\0\1", 6), EVERY_MAC(6, '\xFF');
Bytes mac_of(u32 address);  // of the hosts that a test plays

Bytes be16(u32 value);
Bytes be32(u32 value);
u32 number_at(const Bytes& bytes, size_t offset, size_t size);  // big-endian; zeros beyond the end
Bytes pattern(size_t size);                                     // that doesn't repeat soon

Frame ethernet_frame(const Bytes& to, const Bytes& from, u16 type, const Bytes& payload);
Frame arp_frame(u16 operation, u32 sender, u32 target);  // a request goes to all, a reply to the card
bool is_arp(const Frame& frame);

struct IpPacket {
    u32 from = HOST_ADDRESS, to = CARD_ADDRESS;
    u8 protocol = 17;
    u8 service = 0, ttl = 64;
    u16 id = 0, fragment = 0;
    Bytes options = {}, payload = {};

    static std::optional<IpPacket> in(const Frame& frame);  // the test fails when its header is not sound
    Frame frame() const;
    Frame piece(size_t begin, size_t end) const;  // the fragment with these bytes of the payload
    Frames frames() const;                        // as many as an Ethernet needs
};

struct UdpPacket {
    u32 from = HOST_ADDRESS;
    u16 from_port = 5000;
    u32 to = CARD_ADDRESS;
    u16 to_port = 0;
    Bytes data = {};

    static std::optional<UdpPacket> in(const Frame& frame);
    IpPacket ip() const;
    Frame frame() const { return ip().frame(); }
    UdpPacket reply(const Bytes& answer) const { return {to, to_port, from, from_port, answer}; }
    bool operator==(const UdpPacket&) const = default;
};

Bytes icmp_message(u8 type, const Bytes& data);
IpPacket echo_request(const Bytes& data, u32 from = HOST_ADDRESS, u32 to = CARD_ADDRESS);

// Makes the checksums of IP, ICMP and TCP right, as far as the frame's own lengths let them be found.
Frame with_checksums(Frame frame);
// A few bytes or numbers changed, most of them near `focus` and the headers, or its end; then the same.
Frame mutated(Frame frame, std::mt19937& random, size_t focus = 14);

}  // namespace mv

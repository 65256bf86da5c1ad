#include "tests/support/net/frames.h"

#include <gtest/gtest.h>

namespace mv {

constexpr size_t IP = 14;  // where its header begins in a frame
constexpr u16 TYPE_IP = 0x0800, TYPE_ARP = 0x0806;
constexpr u8 ICMP = 1, TCP = 6, UDP = 17;

Bytes be16(u32 value) { return {char(value >> 8), char(value)}; }
Bytes be32(u32 value) { return be16(value >> 16) + be16(value); }
Bytes mac_of(u32 address) { return "\x52\x55" + be32(address); }

u32 number_at(const Bytes& bytes, size_t offset, size_t size) {
    u32 value = 0;
    for (size_t i = offset; i < offset + size; ++i)
        value = value << 8 | (i < bytes.size() ? u8(bytes[i]) : 0);
    return value;
}

Bytes pattern(size_t size) {
    Bytes bytes(size, 0);
    char* const to = bytes.data();
    for (size_t i = 0; i < size; ++i) to[i] = char(i * 0x9E3779B1 >> 24);
    return bytes;
}

static Bytes checksum(const Bytes& bytes) {
    const u8* const from = reinterpret_cast<const u8*>(bytes.data());
    u32 sum = 0;
    for (size_t i = 0, size = bytes.size(); i < size; ++i) sum += i % 2 ? from[i] : from[i] << 8;
    while (sum >> 16) sum = (sum & 0xFFFF) + (sum >> 16);
    return be16(~sum);
}

static size_t header_length(const Frame& frame) { return (number_at(frame, IP, 1) & 15) * 4; }

Frame with_checksums(Frame frame) {
    const auto mend = [&](size_t begin, size_t length, size_t field, const Bytes& before) {
        if (field + 2 > length || begin + length > frame.size()) return;
        frame.replace(begin + field, 2, be16(0));
        frame.replace(begin + field, 2, checksum(before + frame.substr(begin, length)));
    };
    if (number_at(frame, 12, 2) != TYPE_IP || frame.size() < IP + 20) return frame;
    const size_t header = header_length(frame), total = number_at(frame, IP + 2, 2);
    const bool whole = total >= header && !(number_at(frame, IP + 6, 2) & 0x3FFF);
    if (whole && frame[IP + 9] == ICMP) mend(IP + header, total - header, 2, "");
    if (whole && frame[IP + 9] == TCP)
        mend(IP + header, total - header, 16,
             frame.substr(IP + 12, 8) + be16(TCP) + be16(u32(total - header)));
    mend(IP, header, 10, "");
    return frame;
}

// ---- Ethernet and ARP

Frame ethernet_frame(const Bytes& to, const Bytes& from, u16 type, const Bytes& payload) {
    Frame frame = to + from + be16(type) + payload;
    frame.resize(std::max<size_t>(frame.size(), 60));
    return frame;
}

Frame arp_frame(u16 operation, u32 sender, u32 target) {
    const bool request = operation == 1;
    return ethernet_frame(request ? EVERY_MAC : CARD_MAC, mac_of(sender), TYPE_ARP,
                          be16(1) + be16(TYPE_IP) + "\6\4" + be16(operation) + mac_of(sender) + be32(sender) +
                              (request ? Bytes(6, 0) : CARD_MAC) + be32(target));
}

bool is_arp(const Frame& frame) { return number_at(frame, 12, 2) == TYPE_ARP; }

// ---- IP

std::optional<IpPacket> IpPacket::in(const Frame& frame) {
    if (number_at(frame, 12, 2) != TYPE_IP) return {};
    const auto field = [&](size_t offset, size_t size) { return number_at(frame, IP + offset, size); };
    const size_t header = header_length(frame), total = field(2, 2);
    const bool sound = field(0, 1) >> 4 == 4 && header >= 20 && total >= header &&
                       IP + total <= frame.size() && checksum(frame.substr(IP, header)) == be16(0);
    EXPECT_TRUE(sound) << testing::PrintToString(frame);
    if (!sound) return {};
    return IpPacket{.from = field(12, 4),
                    .to = field(16, 4),
                    .protocol = u8(field(9, 1)),
                    .service = u8(field(1, 1)),
                    .ttl = u8(field(8, 1)),
                    .id = u16(field(4, 2)),
                    .fragment = u16(field(6, 2)),
                    .options = frame.substr(IP + 20, header - 20),
                    .payload = frame.substr(IP + header, total - header)};
}

Frame IpPacket::frame() const {
    const u32 header = u32(20 + options.size());
    const Bytes packet = Bytes{char(0x40 + header / 4), char(service)} + be16(u32(header + payload.size())) +
                         be16(id) + be16(fragment) + Bytes{char(ttl), char(protocol), 0, 0} + be32(from) +
                         be32(to) + options + payload;
    return with_checksums(ethernet_frame(CARD_MAC, mac_of(from), TYPE_IP, packet));
}

Frame IpPacket::piece(size_t begin, size_t end) const {
    IpPacket part = *this;
    part.payload = payload.substr(begin, end - begin);
    part.fragment |= u16(begin / 8 | (end < payload.size() ? 0x2000 : 0));
    return part.frame();
}

Frames IpPacket::frames() const {
    const size_t room = (1480 - options.size()) & ~size_t(7);
    Frames all = {piece(0, room)};
    for (size_t begin = room; begin < payload.size(); begin += room)
        all.push_back(piece(begin, begin + room));
    return all;
}

// ---- UDP and ICMP

std::optional<UdpPacket> UdpPacket::in(const Frame& frame) {
    const auto ip = IpPacket::in(frame);
    if (!ip || ip->protocol != UDP) return {};
    const Bytes& udp = ip->payload;
    EXPECT_EQ(number_at(udp, 4, 2), udp.size());
    return UdpPacket{ip->from, u16(number_at(udp, 0, 2)), ip->to, u16(number_at(udp, 2, 2)), udp.substr(8)};
}

IpPacket UdpPacket::ip() const {
    return {.from = from,
            .to = to,
            .payload = be16(from_port) + be16(to_port) + be16(u32(8 + data.size())) + be16(0) + data};
}

Bytes icmp_message(u8 type, const Bytes& data) {
    Bytes message = Bytes{char(type), 0, 0, 0} + be16(0x1234) + be16(1) + data;
    return message.replace(2, 2, checksum(message));
}

IpPacket echo_request(const Bytes& data, u32 from, u32 to) {
    return {.from = from, .to = to, .protocol = ICMP, .payload = icmp_message(8, data)};
}

// ---- Spoilt frames

Frame mutated(Frame frame, std::mt19937& random, size_t focus) {
    static constexpr u32 edges[] = {0,      1,      4,      7,          8,          19,         20,
                                    0x1FFF, 0x2000, 0x3FFF, 0x7F000001, 0x80000000, 0xE0000001, 0xFFFFFFFF};
    const auto below = [&](size_t n) { return size_t(random() % n); };
    for (size_t changes = 1 + below(3); changes > 0; --changes) {
        const size_t places[] = {12 + below(44), focus + below(64), focus + below(64),
                                 6 + below(frame.size())};
        const size_t at = places[below(4)] % frame.size(), word = at - (at + 2) % 4;
        const u32 edge = edges[below(std::size(edges))];
        const auto put = [&](size_t place, const Bytes& bytes) {
            if (place < frame.size()) frame.replace(place, bytes.size(), bytes);
        };
        switch (below(7)) {
            case 0:
                frame[at] = char(frame[at] ^ 1 << below(8));
                break;
            case 1:
                frame[at] = char(random());
                break;
            case 2:
                put(at & ~size_t(1), be16(edge));
                break;
            case 3:
                put(word, be32(edge));
                break;
            case 4:
                put(at & ~size_t(1), be16(number_at(frame, at & ~size_t(1), 2) + u32(below(17)) - 8));
                break;
            default:  // another length, which the IP header mostly knows of
                frame.resize(below(4) ? std::max<size_t>(at, 6) : frame.size() + below(800), 'x');
                if (below(4) && !is_arp(frame)) put(IP + 2, be16(u32(frame.size() - IP)));
        }
    }
    return with_checksums(frame);
}

}  // namespace mv

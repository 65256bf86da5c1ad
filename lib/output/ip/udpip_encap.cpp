#include "lib/output/ip/udpip_encap.h"

#include <assert.h>

#include <bit>
#include <cstring>

#include "lib/util/bytes.h"
#include "net/mbuf.h"

namespace mv {

enum : u32 { HEADER_BYTES = 42, HEADER_BYTES_WITH_RTP = 54, IPV4 = 14, IPV4_BYTES = 20 };

static constexpr struct {
    u8 offset, size;
} fields[] = {
    {0, 6},   // MAC_DEST
    {6, 6},   // MAC_SRC
    {15, 1},  // TOS
    {16, 2},  // TOTAL_LEN
    {18, 2},  // IDENTIFICATION
    {20, 2},  // FRAGMENT
    {22, 1},  // TTL
    {26, 4},  // IP_SRC
    {30, 4},  // IP_DEST
    {34, 2},  // PORT_SRC
    {36, 2},  // PORT_DEST
    {38, 2},  // UDP_LEN
    {43, 1},  // PAYLOAD_TYPE
};

udpip_encap::udpip_encap(u32 bus_bits, u32 last_word)
    : _word_bytes(bus_bits / 8), _stride(std::bit_ceil(last_word + 1)) {
    const u32 TOTAL_HEADER_LENGTH_BYTES_W_RTP_HEADER = _word_bytes + HEADER_BYTES_WITH_RTP;
    assert(TOTAL_HEADER_LENGTH_BYTES_W_RTP_HEADER <= UDPIP_ENCAP_MAX_HEADER_BUFFER_BYTES);
    for (u32 channel = 0; channel < UDPIP_ENCAP_MAX_CHANNELS; ++channel) {
        at(channel).pending = (1 << PAYLOAD_TYPE) - 1;
        u8* const h = header(channel);
        store_be16(h + 12, 0x0800);      // IPv4,
        h[14] = 0x45;                    // without options
        h[23] = 17;                      // UDP
        store_be16(h + 42, 0x8021);      // RTP version 2, a transport stream
        store_be32(h + 50, 0x01020304);  // its source
    }
}

udpip_encap::Channel& udpip_encap::at(u32 channel_id) {
    assert(channel_id < UDPIP_ENCAP_MAX_CHANNELS);
    return _channels[channel_id];
}

void udpip_encap::set(u32 channel, Field field, const u8* bytes) {
    std::memcpy(header(channel) + fields[field].offset, bytes, fields[field].size);
    at(channel).pending &= ~(1u << field);
}

void udpip_encap::update_ipv4_hdr_checksum(u32 channel) {
    constexpr u32 ID = 4, CHECKSUM = 10;
    u8* const ip = header(channel) + IPV4;
    const u16 identification = load_be16(ip + ID);
    store_be16(ip + ID, 0);  // it is the core's to count in
    in_cksum_store(ip, IPV4_BYTES, CHECKSUM);
    store_be16(ip + ID, identification);
}

u32 udpip_encap::write_hdr(u32 channel) {
    Channel& c = at(channel);
    c.slot[0] = c.rtp ? 26 : 20;
    if (c.pending) return c.pending;
    update_ipv4_hdr_checksum(channel);
    const u32 bytes = _word_bytes + (c.rtp ? HEADER_BYTES_WITH_RTP : HEADER_BYTES);
    for (u32 first = 0, index = channel * _stride; first < bytes; first += _word_bytes) {
        u64 word = 0;
        for (u32 i = 0; i < _word_bytes && i < sizeof word && first + i < bytes; ++i)
            word |= u64(c.slot[first + i]) << 8 * i;
        write_word(index++, word);
    }
    return 0;
}

}  // namespace mv

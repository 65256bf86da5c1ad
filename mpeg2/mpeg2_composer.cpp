#include "mpeg2/mpeg2_composer.h"

#include <cstring>

#include "lib/util/bytes.h"

namespace mv::MPEG2Composer {

enum : u32 { HEADER = 4, UNIT_START = 0x4000, HAS_PAYLOAD = 0x10, HAS_ADAPTATION = 0x20 };

static void begin(u8* packet, u32 size, u32 pid, u32 flags) {
    std::memset(packet, 0xFF, size);
    packet[0] = 0x47;
    store_be16(packet + 1, u16(flags | (pid & MPEG2_NULL_PID)));
    packet[3] = HAS_PAYLOAD;
}

void composeNullPacket(u8* packet, u32 size) { begin(packet, size, MPEG2_NULL_PID, 0); }

u32 composePESPacket(u8* packet, u32 size, const pes_info_t& info) {
    constexpr u32 PES_HEADER = 9, STAMP = 5;
    const u32 stamps = info.pts_dts_flags == 3 ? 2 : info.pts_dts_flags == 2;
    const u32 length = PES_HEADER + stamps * STAMP + info.payload_length;
    if (HEADER + length > size) return 0;
    begin(packet, size, info.pid, UNIT_START);
    if (const u32 stuffing = size - HEADER - length) {
        packet[3] |= HAS_ADAPTATION;
        packet[HEADER] = u8(stuffing - 1);
        if (stuffing > 1) packet[HEADER + 1] = 0;
    }
    u8* p = packet + size - length;
    store_be32(p, 0x100 | info.stream_id);
    store_be16(p + 4, u16(length - 6));
    p[6] = 0x84;  // the payload begins with a unit of its own
    p[7] = u8(stamps ? info.pts_dts_flags << 6 : 0);
    p[8] = u8(stamps * STAMP);
    p += PES_HEADER;
    for (u32 i = 0; i < stamps; ++i, p += STAMP) {
        p[0] = u8((i ? 1 : info.pts_dts_flags) << 4 | 1);
        store_be32(p + 1, 0x00010001);  // marker bits
    }
    return u32(p - packet);
}

static u32 crc32(const u8* bytes, u32 length) {
    u32 crc = ~0u;
    while (length--) {
        crc ^= u32(*bytes++) << 24;
        for (u32 bit = 0; bit < 8; ++bit) crc = crc << 1 ^ (crc >> 31 ? 0x04C11DB7 : 0);
    }
    return crc;
}

void composeTablePacket(u8* packet, u16 pid, u8 table_id, u16 extension, u8 version, const u8* body,
                        u32 length) {
    constexpr u32 SECTION_HEADER = 8, CRC = 4;
    begin(packet, MPEG2_CONST_BYTES_PER_PACKET, pid, UNIT_START);
    packet[HEADER] = 0;  // the section follows at once
    u8* const section = packet + HEADER + 1;
    section[0] = table_id;
    store_be16(section + 1, u16(0xB000 | (SECTION_HEADER - 3 + length + CRC)));
    store_be16(section + 3, extension);
    section[5] = u8(0xC1 | (version & 31) << 1);  // current
    store_be16(section + 6, 0);                   // section 0, the last
    std::memcpy(section + SECTION_HEADER, body, length);
    store_be32(section + SECTION_HEADER + length, crc32(section, SECTION_HEADER + length));
}

}  // namespace mv::MPEG2Composer

#include "libvisin/nielsen/nielsen_packets.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "lib/util/metadata/metadata_text.h"

namespace mv {

void nielsen_unscramble(u8* data, u32 length, u32 seed) {
    u32 key = seed;
    for (u32 i = 0; i < length; ++i) {
        data[i] ^= u8(key);
        const u32 next = key << 1 ^ data[i];
        key = key >> 31 ? next : ~next;
    }
}

nielsen_kind_t nielsen_classify(const u8* data, u32 length) {
    constexpr u8 FIRST_SEQUENCE_NUMBER = 16;
    if (length == 40 && data[0] >= FIRST_SEQUENCE_NUMBER) return NIELSEN_AMOL;
    if (length == 28) return NIELSEN_NAES;
    if (length == 24 && data[1] == 1) return NIELSEN_WATERMARK;
    if (length == 40 && data[0] == 1) return NIELSEN_TRAP;
    if (length == 8 && data[0] == 2) return NIELSEN_SYNC;
    return NIELSEN_UNKNOWN;
}

NielsenCodeEntry nielsen_unpack_naes(const u8* data) {
    return {data[0], load_be16(data + 24), load_be32(data + 4), data[26], data[27]};
}

NielsenCodeEntry nielsen_unpack_watermark(const u8* data) {
    return {data[0], load_be16(data + 4), load_be32(data + 12), data[11], data[9]};
}

NielsenAmolRecord nielsen_unpack_amol(const u8* data) {
    return {
        .kind = data[1],
        .subKind = u8(data[2] >> 7),
        .subIndex = u8(data[2] >> 3 & 15),
        .block = u8(data[2] & 7),
        .byte3 = data[3],
        .word4 = load_be32(data + 4),
        .word8 = load_be32(data + 8),
        .half12 = load_be16(data + 12),
        .marker = data[14],
        .subRecord = {load_be32(data + 15), load_be32(data + 19), load_be32(data + 23), u32(data[27]) << 24},
        .code = load_be32(data + 28),
        .time = load_be32(data + 32),
        .half36 = load_be16(data + 36),
        .half38 = load_be16(data + 38)};
}

NielsenTrapRecord nielsen_unpack_trap(const u8* data) {
    NielsenTrapRecord record = {data[1], {}};
    memcpy(record.payload, data + 2, sizeof record.payload);
    return record;
}

NielsenSyncRecord nielsen_unpack_sync(const u8* data) {
    return {data[1], {data[2], data[3], data[4], data[5], data[6]}, data[7]};
}

void nielsen_unpack_time(const u8* data, tm* fields) {
    const u32 seconds = load_be32(data);
    seconds_to_datetime(&seconds, fields);
}

}  // namespace mv

// The packets in which outside equipment reports the audience-measurement codes that it has found: NAES and
// watermarks in the sound, AMOL in the picture. Unscramble one, classify it, then unpack it as its kind.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct tm;

enum nielsen_kind_t : u32 {
    NIELSEN_UNKNOWN,
    NIELSEN_NAES,
    NIELSEN_AMOL,
    NIELSEN_TRAP,
    NIELSEN_SYNC,
    NIELSEN_WATERMARK,
};

// In all of these a code of 0 is none.
struct NielsenCodeEntry {
    u8 channel;  // of the sound, from 0
    u16 code;
    u32 value;  // the code's time
    u8 indexA, indexB;
};

struct NielsenAmolRecord {
    u8 kind, subKind;  // the line that carries it, and its field
    u8 subIndex;       // from 1
    u8 block;          // 0: block A; 1 to 3: block B
    u8 byte3;
    u32 word4, word8;
    u16 half12;
    u8 marker;
    u32 subRecord[4];
    u32 code, time;
    u16 half36, half38;
};

struct NielsenTrapRecord {
    enum type_t : u32 { NAES_LOST, AMOL_LOST, WATERMARK_LOST, MISMATCH };
    u32 type;
    u8 payload[38];
};

struct NielsenSyncRecord {
    u8 first;
    u8 subRecords[5];  // how many each record of block B still has
    u8 last;
};

void nielsen_unscramble(u8* data, u32 length, u32 seed);
constexpr bool nielsen_is_packet_length(u32 n) { return n == 8 || n == 24 || n == 28 || n == 40; }
nielsen_kind_t nielsen_classify(const u8* data, u32 length);

NielsenCodeEntry nielsen_unpack_naes(const u8* data);
NielsenCodeEntry nielsen_unpack_watermark(const u8* data);
NielsenAmolRecord nielsen_unpack_amol(const u8* data);
NielsenTrapRecord nielsen_unpack_trap(const u8* data);
NielsenSyncRecord nielsen_unpack_sync(const u8* data);
void nielsen_unpack_time(const u8* data, tm* fields);  // its first word, as seconds since 1970

}  // namespace mv

// Single packets of an MPEG-2 transport stream.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 MPEG2_CONST_BYTES_PER_PACKET = 188;
constexpr u16 MPEG2_NULL_PID = 0x1FFF;

struct pes_info_t {
    u16 pid;
    u8 stream_id;
    u8 pts_dts_flags;  // 0: no time stamp, 2: PTS, 3: PTS and DTS. They are 0; the encoder fills them in
    u16 payload_length;
};

namespace MPEG2Composer {

// Returns where the payload begins, which ends with the packet; 0 when it does not fit.
u32 composePESPacket(u8* packet, u32 size, const pes_info_t& info);
void composeNullPacket(u8* packet, u32 size);
// A table in one section of one packet, with its CRC.
void composeTablePacket(u8* packet, u16 pid, u8 table_id, u16 extension, u8 version, const u8* body,
                        u32 length);

}  // namespace MPEG2Composer
}  // namespace mv

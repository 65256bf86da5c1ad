/*
 * Computes area addresses by shifting a slot number, 8 MiB a slot, with no table of places.
 */
#include "sw/frame_buffer_map.h"

#include "lib/output/output_calls.h"

namespace mv {

constexpr u32 VIDEO_AREAS = 124, DISPLAYS = 4;
static constexpr u32 slot_address(u32 slot) { return slot << 23; }

s32 AsidSpaceInterface::fbmap_asid_address(u32 asid) {
    if (asid >= VIDEO_AREAS + DISPLAYS) return -1;
    // Displays run backwards: asid 127 takes slot 124 and asid 124 slot 127, whose address
    // 0x3F800000 still fits an s32.
    return s32(slot_address(asid < VIDEO_AREAS ? asid : VIDEO_AREAS + (VIDEO_AREAS + DISPLAYS - 1 - asid)));
}

AsidSpaceInterface& asid_space() {
    static constinit AsidSpaceInterface space;
    return space;
}

u32 fbmap_base_slot_address() { return slot_address(VIDEO_AREAS - 1); }
u32 fbmap_display_address(u32 display) { return slot_address(VIDEO_AREAS + display); }

double output_frame_rate_hz() { return double(output_frame_rate_num()) / output_frame_rate_den(); }

}  // namespace mv

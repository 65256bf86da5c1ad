// The one buffer that drawing is recorded into, and its player. Both belong to the render thread and have no
// lock; recording during playback panics. A record that does not fit is dropped, and the next playback says
// so.
#pragma once
#include "libvisout/src/oxu/commands.h"

namespace mv {

struct CommandBuffer {
    static constexpr u32 SIZE = 0x280000, DISCARD_SIZE = 4096;

    void reset();  // an overflow stays to be reported
    void writeID(u32 ID);
    // Where the payload goes: the discard area, whatever the size, if the record does not fit.
    u8* write(u32 ID, u64 size);

    alignas(u32) u8 data[SIZE];
    u32 position;
    bool overflow;
    bool read_mode;
    u32 bytes_per_id[GC_NUM_OF_GRAPHICS_COMMANDS];
    alignas(u32) u8 discard[DISCARD_SIZE];
    u32 max_bytes_used;  // by any playback so far
};

extern CommandBuffer command_buffer;
extern GraphicsState playback_state;

void processGraphicsCommands();

}  // namespace mv

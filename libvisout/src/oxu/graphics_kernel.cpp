/*
 * Keeps records one after another in a fixed buffer and plays them in that order: write appends an
 * ID word and a padded payload, and processGraphicsCommands walks from the start, stepping by what
 * each handler answers.
 */
#include "libvisout/src/oxu/graphics_kernel.h"

#include <assert.h>

#include <cstring>

#include "zyk/kprintf.h"

namespace mv {

constinit CommandBuffer command_buffer = {};
constinit GraphicsState playback_state = {};

void CommandBuffer::reset() {
    assert(!read_mode);
    position = 0;
    std::memset(bytes_per_id, 0, sizeof bytes_per_id);
}

void CommandBuffer::writeID(u32 ID) {
    assert(!read_mode);
    assert(ID < GC_NUM_OF_GRAPHICS_COMMANDS);
    write(ID, 0);
}

u8* CommandBuffer::write(u32 ID, u64 size) {
    assert(!read_mode);
    assert(ID < GC_NUM_OF_GRAPHICS_COMMANDS);
    const u64 bytes = sizeof ID + round_up(size, sizeof ID);
    // position never passes SIZE, so the subtraction cannot wrap. A payload of 9 bytes needs 4 +
    // 12 = 16. If it doesn't fit, position stays put, and a smaller record may still go in later.
    if (bytes > SIZE - position) {
        overflow = true;
        return discard;
    }
    u8* const record = data + position;
    std::memcpy(record, &ID, sizeof ID);
    position += u32(bytes);
    bytes_per_id[ID] += u32(bytes);
    return record + sizeof ID;
}

void processGraphicsCommands() {
    CommandBuffer& buffer = command_buffer;
    buffer.read_mode = true;
    buffer.max_bytes_used = max(buffer.max_bytes_used, buffer.position);
    if (buffer.overflow) puts("Error: graphics command buffer overflow!");
    buffer.overflow = false;

    for (u32 at = 0; at < buffer.position;) {
        u32 ID;
        std::memcpy(&ID, buffer.data + at, sizeof ID);
        at += sizeof ID;
        // An unknown ID has no known length to step over, so playback ends here. Leaving by break
        // still clears read_mode below.
        if (ID >= GC_NUM_OF_GRAPHICS_COMMANDS) {
            kprintf("error found in func:%s  pos:%u ID:%u\n", __func__, at, ID);
            break;
        }
        at += round_up(graphics_command(ID).handler(&playback_state, buffer.data + at), sizeof ID);
    }
    buffer.read_mode = false;
}

}  // namespace mv

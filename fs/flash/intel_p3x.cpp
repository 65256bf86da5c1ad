// The driver for Intel P30 and P33 chips, which program a buffer at a time.
#include <iterator>

#include "board/door.h"
#include "fs/flash/flash_driver.h"
#include "fs/flash/nor.h"
#include "lib/util/number.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"

namespace mv {

// Four blocks of 0x10000, then blocks of 0x40000. As powers of two they can serve as masks in
// p3x_block_start.
constexpr u32 SMALL_BLOCKS_END = 0x40000, SMALL_BLOCK = 0x10000, BLOCK = 0x40000;
constexpr u32 PROGRAM_LIMIT_MS = 20;

// Stays at this value when the chips' query data can't be read.
static u32 buffer_size = 128;  // of the pair

static u32 p3x_block_size(u32 offset) { return offset < SMALL_BLOCKS_END ? SMALL_BLOCK : BLOCK; }
static u32 p3x_block_start(u32 offset) { return offset & ~(p3x_block_size(offset) - 1); }

static constexpr nor_id_entry parts[] = {
    {0x89, 0x8820, 0x01000000}, {0x89, 0x881A, 0x01000000}, {0x89, 0x881B, 0x02000000},
    {0x89, 0x891C, 0x04000000}, {0x89, 0x8961, 0x08000000}, {0x89, 0x8963, 0x08000000},
};

// Reads what the chips tell about themselves; false when it is not there or the two differ.
static bool read_query(u8* data, u32 words) {
    nor_send(0, NOR_QUERY);
    for (u32 i = 0; i < words; ++i) {
        const u32 word = nor_read(4 * i);
        // Each chip answers on its own half of the bus, so the halves must agree.
        if (word >> 16 != (word & 0xFFFF)) return false;
        // Answers arrive on the same byte lanes that carry the commands: the low byte of each
        // half, or the high one when the lanes are swapped.
        data[i] = u8(nor.lanes & 0xFF ? word : word >> 8);
    }
    // The standard CFI signature; without it the rest of the data means nothing.
    return data[0x10] == 'Q' && data[0x11] == 'R' && data[0x12] == 'Y';
}

static void find_buffer_size() {
    u8 data[45];
    if (read_query(data, sizeof data) && data[0x2A] < 16) {
        // The byte is the base-2 logarithm of one chip's buffer size, and the pair holds twice
        // that: 6 means 64 bytes per chip, and 2 << 6 = 128. The limit of 16 above keeps the shift
        // in range.
        buffer_size = 2u << data[0x2A];
    } else {
        puts("CFI data not available");
    }
}

// Does not return the chips to reading data; the caller does, so that attach can handle several
// blocks and switch back once.
static void nor_block_command(u32 block_start, nor_command kind) {
    const critical_section nobody_else_reads;
    nor_send(block_start, NOR_IDENTIFY);
    nor_read(block_start + 8);
    nor_send(block_start, NOR_LOCK);
    nor_send(block_start, kind);
    cache_flush(nor_map(block_start, 4), 4);
}

static int p3x_lock(u32 block_start) {
    nor_block_command(block_start, NOR_LOCK_BLOCK);
    nor_send(block_start, NOR_READ_ARRAY);
    return 0;
}

static int p3x_unlock(u32 block_start) {
    nor_block_command(block_start, NOR_UNLOCK_BLOCK);
    nor_send(block_start, NOR_READ_ARRAY);
    return 0;
}

static int intel_p3x_attach(u32 base) {
    if (!nor.size) {
        if (nor_identify(base, parts, std::size(parts)) < 0) return -1;
        // Only for a newly found pair, after nor_identify has set the lanes by which read_query
        // picks its bytes.
        find_buffer_size();
    }
    // Covers the four small blocks: the first two are locked down, the other two just locked.
    nor_block_command(0x00000, NOR_LOCK_DOWN);
    nor_block_command(0x10000, NOR_LOCK_DOWN);
    nor_block_command(0x20000, NOR_LOCK_BLOCK);
    nor_block_command(0x30000, NOR_LOCK_BLOCK);
    nor_send(0, NOR_READ_ARRAY);
    kprintf("%s: flash init done\n", __func__);
    return 0;
}

// Bytes that lie within one of the chips' write buffers.
static int p3x_buffer_program(u32 offset, const u8* data, u32 n) {
    const u32 buffer_start = offset - offset % buffer_size;
    // Widens the range to whole words. For offset 0x1086 and n = 5, first is 0x1084 and end is
    // 0x108C.
    const u32 first = offset & ~3u, end = round_up(offset + n, 4);
    // The chips expect the number of words less one, so the two words of that example give 1.
    const u32 last_word = (end - first) / 4 - 1;
    nor_send(buffer_start, NOR_PROGRAM_BUFFER);
    // Ready means here that a buffer is free to be filled; nothing has been programmed yet.
    if (nor_wait(buffer_start, PROGRAM_LIMIT_MS) < 0) return -1;
    // Both chips need the count, each on its command lanes: a count of 1 is sent as 0x00010001, or
    // as 0x01000100 when swapped.
    nor_write(buffer_start, nor.lanes & 0xFF ? last_word * 0x10001 : last_word * 0x1000100);
    for (u32 at = first; at < end; at += 4) nor_write(at, nor_data_word(at, offset, data, n));
    nor_send(buffer_start, NOR_CONFIRM);
    const int result = nor_wait(buffer_start, PROGRAM_LIMIT_MS);
    // nor_wait flushes only the word it polls, so the rest of the buffer's range needs this.
    cache_flush(nor_map(buffer_start, buffer_size), buffer_size);
    return result;
}

static int p3x_program(u32 offset, const void* data, u32 n) {
    if (n == 0) return 0;
    const u8* bytes = static_cast<const u8*>(data);
    int result = 0;
    // Once is enough for all the buffers, as the loop ends at the first error.
    nor_send(offset, NOR_CLEAR_STATUS);
    for (u32 done = 0, count; done < n && result == 0; done += count) {
        // Cuts at buffer boundaries. With 128-byte buffers, 0x40 bytes at 0x1070 become 0x10 bytes
        // and then 0x30.
        count = min(buffer_size - (offset + done) % buffer_size, n - done);
        result = p3x_buffer_program(offset + done, bytes + done, count);
    }
    nor_send(offset, NOR_READ_ARRAY);
    return result;
}

constexpr flash_driver_t intel_p3x_driver = {
    .attach = intel_p3x_attach,
    .size = flash_device_size,
    .block_start = p3x_block_start,
    .block_size = p3x_block_size,
    .region_start = nor_region_start,
    .region_size = flash_device_size,
    .unlock_block = p3x_unlock,
    .erase_block = nor_erase,
    .program = p3x_program,
    .lock_block = p3x_lock,
    .map = nor_map,
    .unmap = nor_unmap,
    .block_locked = nor_block_locked,
};

}  // namespace mv

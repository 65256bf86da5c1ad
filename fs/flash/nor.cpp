/*
 * Sends commands to the chip pair through memory-mapped reads and writes, and holds the state that
 * both drivers work from. nor_identify fills `nor`, and from then on nor_send puts commands only
 * on the lanes it found. A program or erase clears the status, sends its commands, polls with
 * nor_wait and then returns the chips to reading data; skipping that last step would make mapped
 * reads deliver status.
 */
#include "fs/flash/nor.h"

#include "board/door.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

constexpr u32 ALL_LANES = 0xFFFFFFFF, READY = 0x80808080;
constexpr u32 ERASE_LIMIT_MS = 5000;

// Commands go out on all lanes until identification shows which ones the chips listen to.
nor_pair nor = {0, 0, ALL_LANES, ALL_LANES};

u32 nor_read(u32 offset) { return io_read32(nor.base + offset); }
void nor_write(u32 offset, u32 word) { io_write32(nor.base + offset, word); }
// NOR_IDENTIFY becomes 0x90909090, cut to 0x00900090 or, when swapped, to 0x90009000.
void nor_send(u32 offset, nor_command command) { nor_write(offset, command * 0x01010101 & nor.lanes); }

static u32 swap_lanes(u32 word) { return (word & 0x00FF00FF) << 8 | (word >> 8 & 0x00FF00FF); }

int nor_identify(u32 base, const nor_id_entry* table, u32 count) {
    nor.base = base;
    nor_send(0, NOR_IDENTIFY);
    u32 maker = nor_read(0), device = nor_read(4);
    // A maker code fits in one byte, so if both low bytes are zero, it came in on the high ones.
    const bool swapped = !(maker & 0x00FF00FF);
    if (swapped) {
        maker = swap_lanes(maker);
        device = swap_lanes(device);
    }
    for (const nor_id_entry* e = table; e < table + count; ++e) {
        // The factor 0x10001 repeats the code in both halves, so both chips have to match.
        if (maker != e->maker * 0x10001u || device != e->device * 0x10001u) continue;
        nor = {base, e->size, swapped ? 0xFF00FF00 : 0x00FF00FF, swapped ? 0xFE00FE00 : 0x00FE00FE};
        // Comes after `nor` is set, because the hook sends commands that depend on the lanes.
        if (e->init) e->init();
        return 0;
    }
    return -1;
}

int nor_wait(u32 offset, u32 limit_ms) {
    const void* place = nor_map(offset, 4);
    const u32 ready = nor.lanes & READY;
    for (const u64 start = tb_now();; cpu_relax()) {
        const bool late = tb_elapsed_ms(start) > limit_ms;  // read first: others may run in between
        cache_flush(place, 4);
        const u32 status = nor_read(offset);
        // Both chips must be ready. Any further bit within the mask is an error: 0x00800080 gives
        // 0, 0x00A00080 gives -1.
        if ((status & ready) == ready) return (status & nor.status_mask) == ready ? 0 : -1;
        if (late) return -1;
    }
}

u32 nor_data_word(u32 at, u32 offset, const u8* data, u32 n) {
    u32 word = 0;
    // When the word starts before the data, i begins as a wrapped, huge number, fails i < n and
    // yields 0xFF until it reaches 0. That is why the loop compares with != and not <.
    for (u32 i = at - offset; i != at - offset + 4; ++i) word = word << 8 | (i < n ? data[i] : 0xFF);
    return word;
}

u32 flash_device_size(u32) { return nor.size; }
u32 nor_region_start(u32) { return 0; }

int nor_erase(u32 block_start) {
    if (!nor.size) {
        puts("flash accessed before inited");
        return -1;
    }
    nor_send(block_start, NOR_CLEAR_STATUS);
    nor_send(block_start, NOR_ERASE);
    nor_send(block_start, NOR_CONFIRM);
    const int result = nor_wait(block_start, ERASE_LIMIT_MS);
    nor_send(block_start, NOR_READ_ARRAY);
    return result;
}

const u8* nor_map(u32 offset, u32) { return to_pointer<const u8>(nor.base + offset); }
int nor_unmap(const void*, u32) { return 0; }

int nor_block_locked(u32 block_start) {
    nor_send(block_start, NOR_IDENTIFY);
    // In identify mode this word holds the lock state; one locked chip of the two is enough for a
    // 1.
    const u32 state = nor_read(block_start + 8) & nor.lanes;
    nor_send(block_start, NOR_READ_ARRAY);
    return state != 0;
}

}  // namespace mv

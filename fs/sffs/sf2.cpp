/*
 * Turns the store's byte offsets into places in the boot flash and passes reads, writes and erases
 * on to it. Each transfer is a seek and then the work at that place, so flash_mutex is held over
 * both. sf2_init has to come first, as it opens the flash and sets up the mutex.
 */
#include "fs/sffs/sf2.h"

#include <assert.h>

#include "fs/flash/flash.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {

static u32 total_size, block_size = 1, base_offset;
static int flash = -1;
static kmutex_t flash_mutex;

// With a flash of 0x1000000 bytes and a base of 0x200000, offset 0x80000 is at 0xE80000.
static u32 position_of(u32 offset) { return u32(bf_size(flash)) - base_offset + offset; }

void sf2_init(u32 total, u32 erase_block_size, u32, u32 base) {
    total_size = total;
    block_size = erase_block_size;
    base_offset = base;
    flash = bf_open("");
    kprintf("%s: FLASH SIZE %08x  SFFS BASE %08x\n", __func__, bf_size(flash), position_of(0));
    mutex_init(&flash_mutex);
}

void sf2_release() {}

void sf2_format() {
    assert(total_size % block_size == 0);
    // The region has to end before the flash does.
    assert(base_offset > total_size);
    const mutex_guard guard(&flash_mutex);
    for (u32 i = 0; i < total_size / block_size; ++i) {
        if (i && i % 8 == 0) puts("1 MB erased\n");
        const u32 position = position_of(i * block_size);
        bf_seek(flash, position);
        const int erased = bf_erase(flash, block_size);
        // A failure is printed, and the loop goes on with the next block.
        if (erased != int(block_size)) {
            kprintf("bf erased failed for block %d\n", i);
        } else {
            kprintf("block: %02d, seek_1: %08d (0x%08x), erase %d bytes\n", i, position, position, erased);
        }
    }
}

void sf2_geometry(u32* size, u32* store_block_size) {
    *size = total_size;
    *store_block_size = SF2_BLOCK_SIZE;
}

bool sf2_program(u32 offset, const void* source, u32 length) {
    const mutex_guard guard(&flash_mutex);
    bf_seek(flash, position_of(offset));
    if (bf_write(flash, source, length) == int(length)) return true;
    kprintf("%s: error -> offset %u  length %u\n", __func__, offset, length);
    return false;
}

void sf2_read(u32 offset, void* destination, u32 size) {
    const mutex_guard guard(&flash_mutex);
    bf_seek(flash, position_of(offset));
    if (bf_read(flash, destination, size) != int(size))
        kprintf("%s: error -> offset %u  size %u\n", __func__, offset, size);
}

void sf2_erase(u32 offset) {
    const mutex_guard guard(&flash_mutex);
    // Offset 0x90000 goes down to 0x80000, the start of its block.
    bf_seek(flash, position_of(offset - offset % SF2_BLOCK_SIZE));
    bf_erase(flash, SF2_BLOCK_SIZE);
}

void sf2_erase_start(u32 offset) { sf2_erase(offset); }
// Not 0, so eraseRunning() forgets the erase when it first asks, and no ErasePause comes to
// suspend one.
int sf2_erase_done() { return -1; }
void sf2_erase_suspend(u32) {}
void sf2_erase_resume(u32) {}

}  // namespace mv

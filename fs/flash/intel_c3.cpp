// The driver for Intel C3 chips and two compatible ones: words are programmed one by one.
#include <iterator>

#include "board/door.h"
#include "fs/flash/flash_driver.h"
#include "fs/flash/nor.h"
#include "zyk/kprintf.h"

namespace mv {

// Block sizes must be powers of two, since c3_block_start uses them as masks.
constexpr u32 BOOT_AREA = 0x10000, SMALL_BLOCKS_END = 0x20000, SMALL_BLOCK = 0x4000, BLOCK = 0x20000;
constexpr u32 KEPT_UNLOCKED = 0x100000;  // at the end of the device
constexpr u32 WORD_LIMIT_MS = 10;

static u32 c3_block_size(u32 offset) { return offset < SMALL_BLOCKS_END ? SMALL_BLOCK : BLOCK; }
// Works because blocks lie at multiples of their own size: 0x6123 & ~0x3FFF gives 0x4000, and
// 0x35000 & ~0x1FFFF gives 0x20000.
static u32 c3_block_start(u32 offset) { return offset & ~(c3_block_size(offset) - 1); }

// These chips come divided into partitions. The register's new value travels on the address lines.
static void flash_partition_config_clear() {
    // Relies on identify mode, in which nor_identify leaves the chips when it calls this. The mask
    // clears bits 8 to 10 and keeps one chip's half of the word.
    const u32 configuration = nor_read(4 * 6) & 0xF8FF;
    nor_send(4 * configuration, NOR_LOCK);
    nor_send(4 * configuration, NOR_SET_CONFIGURATION);
    // Goes back to the mode that was found on entry.
    nor_send(0, NOR_IDENTIFY);
}

static constexpr nor_id_entry parts[] = {
    {0x89, 0x88C1, 0x00200000},
    {0x89, 0x88C3, 0x00400000},
    {0x89, 0x88C5, 0x00800000},
    {0x89, 0x88CD, 0x01000000},
    {0xB0, 0x00B3, 0x01000000, flash_partition_config_clear},
    {0x20, 0x8849, 0x01000000},
};

// Leaves the chips showing their status. The caller must send NOR_READ_ARRAY before anyone reads
// data, which lets protect handle many blocks and switch back once.
static void c3_set_lock(u32 block_start, nor_command kind) {
    nor_send(block_start, NOR_READ_STATUS);
    nor_send(block_start, NOR_LOCK);
    nor_send(block_start, kind);
    nor_send(block_start, NOR_READ_STATUS);
}

static int c3_lock(u32 block_start) {
    c3_set_lock(block_start, NOR_LOCK_BLOCK);
    nor_send(block_start, NOR_READ_ARRAY);
    return 0;
}

static int c3_unlock(u32 block_start) {
    c3_set_lock(block_start, NOR_UNLOCK_BLOCK);
    nor_send(block_start, NOR_READ_ARRAY);
    return 0;
}

static void protect(u32 from, u32 to, nor_command kind, const char* text) {
    // Steps by the size of the block at hand, so `from` has to be the start of a block. The boot
    // area takes four steps of 0x4000.
    for (u32 block = from; block < to; block += c3_block_size(block)) c3_set_lock(block, kind);
    puts(text);
}

static int intel_c3_attach(u32 base) {
    if (!nor.size && nor_identify(base, parts, std::size(parts)) < 0) return -1;
    puts("c3 flash identified");
    protect(0, BOOT_AREA, NOR_LOCK_DOWN, "boot area locked down");
    protect(BOOT_AREA, SMALL_BLOCKS_END, NOR_LOCK_BLOCK, "low nv area locked");
    // On a pair of 0x200000 bytes this stops at 0x100000, after seven blocks of 0x20000.
    protect(SMALL_BLOCKS_END, nor.size - KEPT_UNLOCKED, NOR_LOCK_BLOCK, "high nv area locked");
    nor_send(0, NOR_READ_ARRAY);
    kprintf("%s: flash init done\n", __func__);
    return 0;
}

static int nor_word_program(u32 offset, u32 word) {
    // Error bits stay set until cleared, and nor_wait would take an old one for a failure of this
    // word.
    nor_send(offset, NOR_CLEAR_STATUS);
    nor_send(offset, NOR_PROGRAM_WORD);
    nor_write(offset, word);
    return nor_wait(offset, WORD_LIMIT_MS);
}

static int c3_program(u32 offset, const void* data, u32 n) {
    // Not just a shortcut: with an offset inside a word, the loop below would still run once for n
    // = 0.
    if (n == 0) return 0;
    int result = 0;
    // Starts at the word that holds the first byte. For offset 0x102 and n = 5 it programs the
    // words at 0x100 and 0x104, padded with two bytes of 0xFF in front and one behind. The first
    // error ends the loop.
    for (u32 at = offset & ~3u; at < offset + n && result == 0; at += 4)
        result = nor_word_program(at, nor_data_word(at, offset, static_cast<const u8*>(data), n));
    nor_send(offset, NOR_READ_ARRAY);
    // Drops cached copies from before the programming, so that later reads see the new bytes.
    cache_flush(nor_map(offset, n), n);
    return result;
}

constexpr flash_driver_t intel_c3_driver = {
    .attach = intel_c3_attach,
    .size = flash_device_size,
    .block_start = c3_block_start,
    .block_size = c3_block_size,
    .region_start = nor_region_start,
    .region_size = flash_device_size,
    .unlock_block = c3_unlock,
    .erase_block = nor_erase,
    .program = c3_program,
    .lock_block = c3_lock,
    .map = nor_map,
    .unmap = nor_unmap,
    .block_locked = nor_block_locked,
};

}  // namespace mv

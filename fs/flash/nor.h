// What the drivers for both kinds of Intel NOR chips share: a pair of 16-bit chips side by side on a 32-bit
// bus, which get each command at once. A command leaves them showing their status until NOR_READ_ARRAY.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum nor_command : u32 {
    NOR_LOCK_BLOCK = 0x01,
    NOR_SET_CONFIGURATION = 0x04,
    NOR_ERASE = 0x20,
    NOR_LOCK_DOWN = 0x2F,
    NOR_PROGRAM_WORD = 0x40,
    NOR_CLEAR_STATUS = 0x50,
    NOR_LOCK = 0x60,  // what to do follows
    NOR_READ_STATUS = 0x70,
    NOR_IDENTIFY = 0x90,
    NOR_QUERY = 0x98,
    NOR_CONFIRM = 0xD0,
    NOR_UNLOCK_BLOCK = 0xD0,
    NOR_PROGRAM_BUFFER = 0xE8,
    NOR_READ_ARRAY = 0xFF,
};

struct nor_id_entry {
    u16 maker, device;  // of each chip
    u32 size;           // of the pair
    void (*init)() = nullptr;
};

// The pair that was found.
struct nor_pair {
    u32 base;
    u32 size;         // 0: none yet
    u32 lanes;        // the byte lanes that carry commands
    u32 status_mask;  // the meaningful bits of a status
};
extern nor_pair nor;

int nor_identify(u32 base, const nor_id_entry* table, u32 count);  // 0, or -1 when the table has no such pair
u32 nor_read(u32 offset);
void nor_write(u32 offset, u32 word);
void nor_send(u32 offset, nor_command command);
// Until the chips are ready; -1 when they report an error or never are.
int nor_wait(u32 offset, u32 limit_ms);
// The 32-bit word at `at` of n bytes that begin at `offset`; bytes outside are 0xFF, which programs nothing.
u32 nor_data_word(u32 at, u32 offset, const u8* data, u32 n);

u32 flash_device_size(u32);
u32 nor_region_start(u32 offset);
int nor_erase(u32 block_start);
const u8* nor_map(u32 offset, u32 n);
int nor_unmap(const void* address, u32 n);
int nor_block_locked(u32 block_start);

}  // namespace mv

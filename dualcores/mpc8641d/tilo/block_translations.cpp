#include "dualcores/mpc8641d/tilo/block_translations.h"

namespace tilo {

// The upper register of each pair; the lower one follows it.
enum : u32 { IBAT0 = 528, DBAT0 = 536, IBAT4 = 560, IBAT5 = 562, DBAT4 = 568, DBAT5 = 570, DBAT6 = 572 };
enum : u32 { HID0_HIGH_BATS = 0x00800100, HID0_XAEN = 0x00020000 };

static void bat_write(u32 pair, u32 upper, u32 lower) {
    spr_write(pair + 1, lower);
    isync();
    spr_write(pair, upper);
    isync();
}

void bats_map_memory() {
    bat_write(IBAT4, 0x30001FFF, 0x30000012);
    bat_write(IBAT5, 0x40007FFF, 0x40000012);
    bat_write(DBAT5, 0x30001FFF, 0x30000012);
    bat_write(DBAT6, 0x40007FFF, 0x40000012);
}

void bats_clear() {
    for (const u32 first : {IBAT0, DBAT0, IBAT4, DBAT4})
        for (u32 pair = 0; pair < 4; ++pair) spr_write(first + 2 * pair, 0);
    isync();
}

u32 dbat4_map(u32 base, u32 size) {
    enum : u32 { BLOCK = 0xFFFE0000, LENGTH = 0x1FFC, VALID = 3, INHIBITED_GUARDED_WRITABLE = 0x2A };
    kprintf("DBAT4 was %08x:%08x\n", spr_read(DBAT4), spr_read(DBAT4 + 1));
    bat_write(DBAT4, (base & BLOCK) | ((size - 1) >> 15 & LENGTH) | VALID,
              (base & BLOCK) | INHIBITED_GUARDED_WRITABLE);
    kprintf("DBAT4 is %08x:%08x\n", spr_read(DBAT4), spr_read(DBAT4 + 1));
    return base;
}

void hid0_enable_high_bats() { spr_write(SPR_HID0, spr_read(SPR_HID0) | HID0_HIGH_BATS); }
void hid0_write_extended(u32 value) { spr_write(SPR_HID0, value | HID0_XAEN); }
void hid0_init() { hid0_write_extended(HID0_HIGH_BATS); }

}  // namespace tilo

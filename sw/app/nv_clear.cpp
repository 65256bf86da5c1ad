/*
 * Lets the DIP switches or a key at the console choose between erasing the settings store and
 * deleting just the entries listed in NV.high_level, with a reset of the card after either.
 */
#include "sw/app/nv_clear.h"

#include "bsp/board_support.h"
#include "bsp/serial/serial_ports.h"
#include "fs/settings/nv_ids.h"
#include "fs/settings/nvcfg.h"
#include "sw/menus/menu.h"
#include "sw/sdi/spartan_words.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

static void clear_low_level() {
    nvcfg_erase();
    puts("Low Level NV cleared.");
    puts("rebooting card now...");
    board_reset();
}

static void clear_high_level() {
    for (u32 n = 0; n < NV.high_level.count; ++n) nvcfg_delete(NV.high_level[n]);
    // Must come before the reset, or deletions that are still waiting to be written would be lost.
    nvcfg_flush();
    puts("High Level NV cleared.");
    puts("Rebooting card now...\n");
    board_reset();
}

static void follow_switches() {
    const u32 dip = hw_get_dip_nv_erase();
    kprintf("%d\n", dip);
    // Values other than 10 and 14 clear nothing, and the start goes on.
    if (dip == 10) {
        puts("\n\nWARNING: DIP SWITCHES CONFIGURED FOR NV ERASE");
        puts("-------------> Erasing NV storage\n");
        clear_low_level();
    }
    if (dip == 14) clear_high_level();
}

static void follow_keys() {
    enum : u8 { CTRL_H = 8, CTRL_L = 12 };
    // Twenty windows of 250 ms make the five seconds. Keys are taken after each sleep, until the
    // port is empty; other keys are echoed and don't end the wait.
    for (u32 window = 0; window < 20; ++window) {
        kprintf("\r%c", "|/-\\"[window % 4]);
        sleep_ms(250);
        while (serial_port_rx_count(MENU_PORT)) {
            const u8 key = serial_port_getc(MENU_PORT);
            kprintf("%c\n", key);
            if (key == CTRL_L) clear_low_level();
            if (key == CTRL_H) clear_high_level();
        }
    }
    putchar('\r');
}

void nv_clear_prompt(u32 mode) {
    puts("\nPlease press CTRL+H now for High-Level NV Clear or press CTRL+L for Low-Level NV Clear...");
    mode ? follow_switches() : follow_keys();
}

}  // namespace mv

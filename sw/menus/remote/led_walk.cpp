#include "bsp/spartan.h"
#include "sw/menus/remote/menu_request.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

static void light(u64 leds) {
    constexpr u32 CARD_EDGE_LEDS = 48, SFP_LEDS = 50;  // two words each
    for (const u32 word : {CARD_EDGE_LEDS, SFP_LEDS}) {
        spartan_write(word, u32(leds));
        spartan_write(word + 1, u32(leds >> 32));
    }
}

u32 led_walk_test(void*) {
    light(~u64(0));
    sleep_s(3);
    light(0);
    for (u32 led = 0; led < 64; ++led) {
        light(u64(1) << led);
        sleep_s(1);
    }
    light(0);
    puts("DONE");
    return 0;
}

}  // namespace mv

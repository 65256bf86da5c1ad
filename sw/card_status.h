// The thread that watches what changes slowly: links of the data ports, pluggable modules and temperatures,
// twice a second. Who talks to I2C devices itself switches its polling off meanwhile.
#pragma once
#include "lib/util/types.h"

namespace mv {

void card_status_init();

void card_status_polling_disable();  // returns once a pass that has begun has left the buses
void card_status_polling_enable();
void card_status_request_led_test();  // lights all LEDs, then one after the other: 69 s

enum : u32 { LINK_DOWN, LINK_ERRORS, STATUS_TABLES = 6 };  // the others stay 0
u8 card_status_slot_byte(u32 table, u32 port);

constexpr void hw_card_status_hook() {}  // at the end of each pass

}  // namespace mv

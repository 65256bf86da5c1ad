/*
 * Runs one thread that goes over the data ports, their modules and the temperatures, then sleeps
 * for half a second, so a period is that plus the length of the pass. Link results land in the
 * status table, from which card_status_slot_byte answers. Other threads steer it through two
 * flags, and the mutex from buses() keeps its I2C traffic apart from theirs.
 */
#include "sw/card_status.h"

#include <cstring>

#include "lib/input/input_ip_calls.h"
#include "lib/util/trace.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/links/tav_sfp_hardware.h"
#include "sw/sdi/data_ports.h"
#include "sw/sdi/fpga/temperatures.h"
#include "sw/sdi/spartan_words.h"
#include "zyk/clock.h"
#include "zyk/kmutex.h"
#include "zyk/kthread.h"

namespace mv {

// Written by the thread and read by others without a lock; each entry is a single byte that stands
// on its own.
static u8 status[STATUS_TABLES][MAX_XGE_PORTS];
static bool polling = true, led_test_requested;

static kmutex_t* buses() {  // held while the thread talks to I2C devices
    static ready_mutex mutex;
    return &mutex;
}

void card_status_polling_disable() {
    // The flag must fall before the mutex is taken: a pass that saw it set still holds the mutex
    // and is waited for, and a later one finds it cleared. Calls are not counted, so one enable
    // undoes any number of disables.
    polling = false;
    const mutex_guard once_they_are_free(buses());
}
void card_status_polling_enable() { polling = true; }
void card_status_request_led_test() { led_test_requested = true; }

u8 card_status_slot_byte(u32 table, u32 port) {
    return table < STATUS_TABLES && port < cardinfo_num_data_ports() ? status[table][port] : 0;
}

// ---- The LED test

constexpr u32 CARD_EDGE_LEDS = 36, SFP_LEDS = 64;

static void set_leds(u32 led, bool on) {  // with that number, on the card's edge and beside the modules
    // Numbers 36 to 63 exist only beside the modules.
    if (led < CARD_EDGE_LEDS) hw_set_cardedge_led(led, on);
    hw_set_sfp_led(led, on);
}
static void set_all_leds(bool on) {
    for (u32 led = 0; led < CARD_EDGE_LEDS; ++led) hw_set_cardedge_led(led, on);
    for (u32 led = 0; led < SFP_LEDS; ++led) hw_set_sfp_led(led, on);
}

// Runs within a pass, so the status table keeps its last values until the test ends.
static void test_leds() {
    set_all_leds(true);
    sleep_s(5);
    set_all_leds(false);
    for (u32 led = 0; led < SFP_LEDS; ++led) {
        set_leds(led, true);
        sleep_s(1);
        set_leds(led, false);
    }
    // Cleared only at the end, so a request made during the test does not start another.
    led_test_requested = false;
}

// ---- The thread

static void check_link(u32 port) {
    const bool up = hw_is_xge_link_up(port);
    hw_set_port_sfp_led(port, up);
    // Inverted, so after card_status_init the zeroed table reads as links up until the first pass.
    status[LINK_DOWN][port] = !up;
    status[LINK_ERRORS][port] = hw_get_rx_link_errors(port) != 0;
}

static void check_module(u32 port) {
    sfp_poll_module_type(port);
    sfp_poll_rx_power(port);
    sfp_poll_vendor(port);
}

static void check_card(u32 ports, u32 banks) {
    for (u32 port = 0; port < ports; ++port) check_link(port);
    // The flag is tested with the mutex held, as card_status_polling_disable relies on. Modules
    // and temperatures take the mutex separately, which lets a waiting thread in between them.
    if (const mutex_guard guard(buses()); polling)
        for (u32 port = 0; port < ports; ++port) check_module(port);
    for (u32 bank = 0; bank < banks; ++bank) hw_update_fpga_temperature(bank);
    if (const mutex_guard guard(buses()); polling) {
        hw_read_temp_u63();
        hw_read_temp_u88();
        hw_read_temp_u40();
    }
    input_ip_mgr_update_data_port();
    if (led_test_requested) test_leds();
    hw_card_status_hook();
}

static u32 watch_card(void*) {
    constexpr u32 TRACE = 11;
    // Read once when the thread starts: counts that fpga_debug_build_check lowers afterwards are
    // not noticed here.
    const u32 ports = cardinfo_num_data_ports(), banks = cardinfo_num_banks();
    for (;;) {
        trace_name(TRACE, "Card Status");
        trace_begin(TRACE, 1);
        check_card(ports, banks);
        trace_end(TRACE, 1);
        sleep_ms(500);
    }
}

void card_status_init() {
    static kthread_t thread;
    std::memset(status, 0, sizeof status);
    kthread_create(&thread, "card_status", 27, watch_card, nullptr);
}

}  // namespace mv

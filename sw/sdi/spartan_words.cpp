#include "sw/sdi/spartan_words.h"

#include <assert.h>

#include "bsp/spartan.h"
#include "lib/util/number.h"
#include "sw/fpga_reg_if.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

enum spartan_word : u32 {
    SWITCHES = 1,
    TEST_POINTS = 3,
    GENLOCK_REFERENCE = 16,
    DP_CONTROL = 20,
    I2C_COMMAND = 40,
    I2C_BUS = 41,
    CARD_EDGE_LEDS = 48,
    CLOCK_MODE = 56,
    GENLOCK = 57,
};

// ---- Switches and LEDs

static bool switch_on(u32 bit) { return !(spartan_read(SWITCHES) >> bit & 1); }
u32 hw_get_dip_nv_erase() { return spartan_read(SWITCHES) & 0xF; }
bool hw_dip_switch_bit8() { return switch_on(8); }
bool hw_dip_switch_bit9() { return switch_on(9); }
bool hw_dip_switch_bit10() { return switch_on(10); }

void hw_set_cardedge_led(u32 led, bool on) {
    assert(led < 36);
    static u32 lit[2];
    set_field(lit[led / 32], led % 32, 1, on);
    spartan_write(CARD_EDGE_LEDS + led / 32, lit[led / 32]);
}

void hw_set_spartan_tp(u32 tp) {
    assert(tp < 4);
    spartan_write(TEST_POINTS + tp, 1);
}
void hw_clr_spartan_tp(u32 tp) {
    assert(tp < 4);
    spartan_write(TEST_POINTS + tp, 0);
}

// ---- Clock and control words

void hw_set_genlock_ref_select(bool select) { spartan_write(GENLOCK_REFERENCE, select ? 2 : 3); }
u32 hw_get_clock_mode_bit() { return spartan_read(CLOCK_MODE) & 1; }
u32 hw_get_genlock_word() { return spartan_read(GENLOCK) & 0x3FFF; }
void hw_set_genlock_word(u32 value) { spartan_write(GENLOCK, value); }

void hw_set_spartan_word96(u32 value) { spartan_write(96, value); }
void hw_set_spartan_word97(u32 value) { spartan_write(97, value << 1); }
void hw_set_spartan_word98(u32 a, u32 b) { spartan_write(98, ~(b << 1 | a) & 3); }

// ---- The I2C master

int hw_i2c_transfer(u32 bus, u32 command) {
    enum : u32 { DONE = 0x100, FAILED = 0x200 };
    constexpr u32 SPIN_US = 100, LIMIT_TICKS = 100;
    spartan_write(I2C_BUS, bus);
    if (bus) delay_us(1);  // a cage takes a moment to be connected
    spartan_write(I2C_COMMAND, command);
    const u64 start = uptime_us();
    for (u32 ticks = 0; ticks < LIMIT_TICKS;) {
        delay_us(1);  // at first it still shows the transfer before
        const u32 status = spartan_read(I2C_COMMAND);
        if (status & FAILED) return HW_I2C_ERROR;
        if (status & DONE) return int(status & 0xFF);
        if (uptime_us() - start < SPIN_US) continue;
        sleep_us(1);  // until the next tick
        ++ticks;
    }
    return HW_I2C_TIMEOUT;
}

static int i2c_transfer(const char* kind, u32 reg, u32 command) {
    const int result = hw_i2c_transfer(0, command);
    if (result == HW_I2C_TIMEOUT) kprintf("i2c sfp timeout %d\n", reg);
    if (result < 0) kprintf("i2c %s %s\n", kind, result == HW_I2C_TIMEOUT ? "timeout" : "error");
    return result;
}

int hw_i2c_read(u32 device_address, u32 reg) {
    return i2c_transfer("read", reg, reg << 8 | (device_address & 0xFF) | 1);
}
int hw_i2c_write(u32 device_address, u32 reg, u32 data) {
    const u32 command = (data & 0xFF) << 16 | (reg & 0xFF) << 8 | (device_address & 0xFF);
    return min(i2c_transfer("write", reg, command), 0);  // no byte comes back
}

// ---- DisplayPort

static u32 dp_control;
constexpr u32 DP_LANES = 0x03, DP_RESETS = 0x3C, DP_BIT6 = 0x40;  // a converter runs while its reset bit is 1

static void set_dp_control(u32 bits, u32 value) {
    dp_control = (dp_control & ~bits) | (value & bits);
    spartan_write(DP_CONTROL, dp_control);
}
static void reset_converters(u32 bits, u32 resets) {
    set_dp_control(bits, 0);
    sleep_us(500);
    set_dp_control(resets, resets);
    sleep_us(1500);
}
void hw_dp_reset_all() { reset_converters(DP_LANES | DP_RESETS, DP_RESETS); }
void hw_dp_reset_one(u32 n) { reset_converters(4u << (n & 3), 4u << (n & 3)); }
void hw_set_dp_lane_sel(u32 value) { set_dp_control(DP_LANES, value); }
void hw_set_dp_ctrl_bit6(u32 value) { set_dp_control(DP_BIT6, value << 6); }

static bool dp_present;
static u32 dp_value = 8;

void hw_read_dp_config() {
    const u32 config = u32(fpga_read({0, 281}));
    dp_present = config & 1;
    dp_value = config & 2 ? 10 : 8;
}
bool hw_dp_present() { return dp_present; }
u32 hw_dp_link_value() { return dp_value * (dp_present ? 3 : 2); }

}  // namespace mv

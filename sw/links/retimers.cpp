/*
 * Programs the retimers register by register over I2C. Each access through the tables first
 * switches the multiplexer to the device's branch. The channels of a retimer share register
 * numbers, so the SELECT register decides which channel the following accesses reach, and that
 * choice lasts until the next selection. Start-up writes common values, tunes single channels and
 * resets the clock recovery last. Status polls gather events in latches, and the take functions
 * clear the ones they report.
 */
#include "sw/links/retimers.h"

#include <initializer_list>

#include "lib/util/number.h"
#include "sw/sdi/spartan_words.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Behind the multiplexer

struct i2c_place {
    u32 branch, address;  // no address: nothing is there
};
static constexpr i2c_place retimers[] = {{4, 0x32}, {4, 0x30}};
static constexpr i2c_place dp_converters[] = {{0, 0x80}, {1, 0x80}, {2, 0x80}, {3, 0x80}};

template <u32 N>
static i2c_place place(const i2c_place (&places)[N], u32 n) {
    // An empty place has address 0, which select turns into HW_I2C_ERROR before anything is sent.
    return n < N ? places[n] : i2c_place{};
}
static int select(i2c_place p) {
    constexpr u32 MULTIPLEXER = 0xE0;
    return p.address ? hw_i2c_write(MULTIPLEXER, 1u << p.branch, 1u << p.branch) : HW_I2C_ERROR;
}
static int read(i2c_place p, u32 reg) {
    const int error = select(p);
    return error ? error : hw_i2c_read(p.address, reg);
}
static int write(i2c_place p, u32 reg, u32 value) {
    const int error = select(p);
    return error ? error : hw_i2c_write(p.address, reg, value);
}

int dp_converter_i2c_read(u32 converter, u32 reg) { return read(place(dp_converters, converter), reg); }
int dp_converter_i2c_write(u32 converter, u32 reg, u32 value) {
    return write(place(dp_converters, converter), reg, value);
}

// ---- On a bus of the I2C master, without the multiplexer

static u32 bus_of(u32 bank, u32 oe) { return bank << 8 | 0xF0 | 1u << (oe & 3); }

int retimer_i2c_read(u32 device, u32 bank, u32 oe, u32 address) {
    // Bit 0 marks a read: device 0x30 and register 0x0A give 0x0A31.
    const int result = hw_i2c_transfer(bus_of(bank, oe), (address & 0xFF) << 8 | (device & 0xFF) | 1);
    if (result < 0)
        kprintf("DS100 I2C read error [dev=0x%02x bank=0x%02x oe=0x%02x addr=0x%02x]\n", device, bank, oe,
                address);
    return result;
}
int retimer_i2c_write(u32 device, u32 bank, u32 oe, u32 address, u32 data) {
    const u32 command = (data & 0xFF) << 16 | (address & 0xFF) << 8 | (device & 0xFF);
    const int result = hw_i2c_transfer(bus_of(bank, oe), command);
    if (result < 0)
        kprintf("DS100 I2C write %s [dev=0x%02x bank=0x%02x oe=0x%02x addr=0x%02x data=0x%02x]\n",
                result == HW_I2C_TIMEOUT ? "timeout" : "error", device, bank, oe, address, data);
    // A positive result is cut to 0, so callers see 0 or a negative error.
    return min(result, 0);
}

// ---- Registers of the retimers

enum : u32 {
    RECOVERY = 0x0A,
    EQUALIZER_1 = 0x03,  // three stages take the same value
    EQUALIZER_2 = 0x3A,
    EQUALIZER_3 = 0x40,
    ADAPTATION = 0x31,
    OUTPUT = 0x2D,
    SELECT = 0xFF,
};
constexpr u32 ALL_CHANNELS = 0x0C, CHANNEL_0 = 4;

// The mv:: is needed: inside the class, read alone would name this member.
int DS100DF410Dev::read(u32 retimer, u32 reg) { return mv::read(place(retimers, retimer), reg); }
int DS100DF410Dev::write(u32 retimer, u32 reg, u32 value) {
    return mv::write(place(retimers, retimer), reg, value);
}

struct setting {
    u32 reg, value;
};
// Writes go out in list order, so SELECT must come before the registers it applies to. A failed
// write doesn't stop the rest.
static void set(u32 retimer, std::initializer_list<setting> settings) {
    for (const setting& s : settings) retimer_table().write(retimer, s.reg, s.value);
}
static void change(u32 retimer, u32 reg, u32 clear, u32 bits) {  // nothing when the register can't be read
    const int value = retimer_table().read(retimer, reg);
    if (value >= 0) retimer_table().write(retimer, reg, (u32(value) & ~clear) | bits);
}

// ---- Start

DS100DF410Dev& retimer_table() {
    static DS100DF410Dev object;
    return object;
}

struct channel_values {
    u8 equalizer;
    u8 taps[5];  // bit 7 is the sign
};
// The second entry is empty, so its tuned is false and retimers_init gives that device the common
// values only.
static constexpr struct {
    bool tuned;
    channel_values channels[4];
} board[] = {
    {true,
     {{12, {0x85, 0x86, 0x80, 0x02, 0x81}},
      {0, {0x85, 0x83, 0x02, 0x02, 0x05}},
      {0, {0x86, 0x01, 0x81, 0x04, 0x04}},
      {0, {0x86, 0x01, 0x04, 0x80, 0x04}}}},
    {},
};

static void tune(u32 retimer, const channel_values& c) {
    const auto& t = c.taps;
    // Taps 1 to 4 keep four bits of magnitude, and their signs are gathered in register 0x11. For
    // {0x85, 0x86, 0x80, 0x02, 0x81} signs is 1101 in binary, so 0x11 gets 0x2D, 0x20 gets 0x12
    // and 0x21 gets 0x06; the first tap goes whole to 0x12.
    const u32 signs = (t[1] >> 7) << 3 | (t[2] >> 7) << 2 | (t[3] >> 7) << 1 | t[4] >> 7;
    set(retimer, {{EQUALIZER_1, c.equalizer},
                  {EQUALIZER_2, c.equalizer},
                  {EQUALIZER_3, c.equalizer},
                  {0x20, (t[4] << 4 & 0xF0u) | (t[3] & 0x0Fu)},
                  {0x21, (t[2] << 4 & 0xF0u) | (t[1] & 0x0Fu)},
                  {0x11, 0x20 | signs},
                  {0x12, t[0]},
                  {0x1E, 0xE1},
                  {0x15, 0xD2}});
}

void retimers_init() {
    for (u32 retimer = 0; retimer < sizeof board / sizeof *board; ++retimer) {
        set(retimer, {{SELECT, ALL_CHANNELS}, {0x2F, 0xC4}, {0x15, 0x52}, {OUTPUT, 0x86}});
        if (!board[retimer].tuned) continue;
        set(retimer, {{ADAPTATION, 0}});
        for (u32 channel = 0; channel < 4; ++channel) {
            set(retimer, {{SELECT, CHANNEL_0 + channel}});
            tune(retimer, board[retimer].channels[channel]);
        }
    }
    retimer_table().resetAllCdr();
}

// 0x1C and 0x10 differ in bits 2 and 3, which setCtle and configureRate pulse too. ALL_CHANNELS
// stays selected afterwards, so work on one channel must select it again.
void DS100DF410Dev::resetCdr(u32 retimer) {
    set(retimer, {{SELECT, ALL_CHANNELS}, {RECOVERY, 0x1C}});
    sleep_ms(1);
    set(retimer, {{RECOVERY, 0x10}});
    sleep_ms(1);
}
void DS100DF410Dev::resetAllCdr() {
    for (u32 retimer = 0; retimer < RETIMERS; ++retimer) resetCdr(retimer);
}

// ---- One channel

void DS100DF410Dev::selectChannel(u32 retimer, u32 channel) {
    // Channels above 3 are taken as 3; the values written are 4 to 7.
    write(retimer, SELECT, CHANNEL_0 + min(channel, 3u));
}

void DS100DF410Dev::setCtle(u32 retimer, u32 channel, bool enable) {
    selectChannel(retimer, channel);
    if (enable)
        set(retimer, {{ADAPTATION, 0x40}, {EQUALIZER_2, 0xA5}, {EQUALIZER_3, 0}, {RECOVERY, 0}});
    else
        set(retimer, {{ADAPTATION, 0}, {EQUALIZER_2, 0}, {EQUALIZER_1, 0}, {EQUALIZER_3, 0}});
    set(retimer, {{RECOVERY, 0x0C}, {RECOVERY, 0}});
}

void DS100DF410Dev::setPrbsGenerator(u32 retimer, u32 channel, bool enable, bool prbs31) {
    selectChannel(retimer, channel);
    if (!enable) {
        change(retimer, 0x1E, 0, 0xE0);
        change(retimer, 0x09, 0x20, 0);
        return;
    }
    change(retimer, 0x1E, 0, 0x10);
    // Bit 3 is cleared here and set by a write of its own, so it rises each time. From 0x0B with
    // prbs31 the register goes to 0x02, then 0x0A.
    change(retimer, 0x30, 0x0B, prbs31 ? 2 : 0);
    change(retimer, 0x30, 0, 0x08);
    change(retimer, 0x0D, 0, 0x20);
    change(retimer, 0x1E, 0xE0, 0x80);
    change(retimer, 0x09, 0, 0x20);
}

void DS100DF410Dev::configureRate(u32 retimer, u32 channel, u32 rate, u32 flag) {
    const bool fast = rate == 12;
    // Any rate but 12 takes the same set of values. The flag counts with rate 12 alone: 0x57 if it
    // is set, else 0x67.
    const u32 low = !fast ? 0x90 : flag ? 0x57 : 0x67, high = fast ? 0xBB : 0xB3;
    selectChannel(retimer, channel);
    set(retimer, {{0x2F, fast ? 0x64u : 0xC4u},
                  {0x60, low},
                  {0x61, high},
                  {0x62, low},
                  {0x63, high},
                  {0x64, 0xFF},
                  {RECOVERY, 0x0C},
                  {RECOVERY, 0}});
}

void DS100DF410Dev::setVod(u32 retimer, u32, u32 millivolts) {
    // Hundreds round down: 1000 and 1050 both give 4, which turns 0x86 into 0x84. The range 600 to
    // 1300 maps to 0 to 7, just what the three bits hold; other values are ignored.
    if (millivolts >= 600 && millivolts <= 1300) change(retimer, OUTPUT, 7, millivolts / 100 - 6);
}
void DS100DF410Dev::writeReg2d(u32 retimer, u32, u32 value) { write(retimer, OUTPUT, value); }

void DS100DF410Dev::dumpRegisters(u32 retimer, u32 channel) {
    constexpr const char* LINE = "----------------------------------------";
    selectChannel(retimer, channel);
    kprintf("\n%s\n DS100DF410 Register Dump: IDX=%u CH=%u\n%s\n", LINE, retimer, channel, LINE);
    for (u32 reg = 0; reg <= 0x75; ++reg) {
        const int value = read(retimer, reg);
        if (value >= 0) kprintf("Register 0x%02X = 0x%02x\n", reg, value);
    }
}

void DS100DF410Dev::eomEyeMap(u32 retimer, u32 channel) {
    selectChannel(retimer, channel);
    const int voltage = read(retimer, 0x29), range = read(retimer, 0x11);
    // Only SELECT has been written so far, so returning here leaves nothing to undo.
    if (voltage < 0 || range < 0) return;
    // Two bits give the hundreds: 0x40 in register 0x29 has 2 there and prints +-300mV.
    kprintf("EOM Voltage Setting = +-%u00mV (0x29 = %02x)\n", (voltage >> 5 & 3) + 1, voltage);
    kprintf("EOM Voltage Range = +-%u00mV (0x11 = %02x)\n", (range >> 6 & 3) + 1, range);
    change(retimer, 0x11, 0x20, 0);
    change(retimer, 0x3E, 0x80, 0);
    write(retimer, 0x2A, 0xFF);
    change(retimer, 0x22, 0x80, 0);
    change(retimer, 0x24, 0, 0x81);
    for (u32 row = 0; row < 64; ++row) {
        for (u32 column = 0; column < 64; ++column) {
            // The loop writes no position: each pair of reads is taken as the next point, so all
            // 4096 pairs are read in order. A failed read is negative and prints as *.
            const int high = read(retimer, 0x26), low = read(retimer, 0x25);
            putchar(high || low ? '*' : '#');
        }
        puts("");
    }
    change(retimer, 0x24, 0x80, 0);
    change(retimer, 0x11, 0, 0x20);
    change(retimer, 0x3E, 0, 0x80);
}

// ---- Status

DS100DF410Dev::latch* DS100DF410Dev::latched(u32 retimer, u32 channel) {
    return retimer < RETIMERS && channel < CHANNELS ? &_latches[retimer][channel] : nullptr;
}

void DS100DF410Dev::pollChannelStatus(u32 retimer) {
    for (u32 channel = 0; channel < CHANNELS; ++channel) {
        selectChannel(retimer, channel);
        // A failed read becomes 0 and so adds nothing to the latches.
        const int losses = max(read(retimer, 1), 0), status = max(read(retimer, 2), 0);
        latch* l = latched(retimer, channel);
        if (!l) continue;
        // OR keeps an event that has passed by the next poll: losses of 0x11 sets both flags, and
        // a later 0 leaves them set.
        l->status |= u8(status);
        l->lock_lost |= losses >> 4 & 1;
        l->signal_lost |= losses & 1;
    }
}
void DS100DF410Dev::updateStatus() {
    for (u32 retimer = 0; retimer < RETIMERS; ++retimer) pollChannelStatus(retimer);
}

// Reads and clears, so a loss is reported once unless a later poll sees it again.
static bool take(bool& flag) {
    const bool was = flag;
    flag = false;
    return was;
}
bool DS100DF410Dev::takeLockLost(u32 retimer, u32 channel) {
    latch* l = latched(retimer, channel);
    return l && take(l->lock_lost);
}
bool DS100DF410Dev::takeSignalLost(u32 retimer, u32 channel) {
    latch* l = latched(retimer, channel);
    return l && take(l->signal_lost);
}

void DS100DF410Dev::getChannelStatus(u32 retimer, u32 channel, u8 (&flags)[7]) {
    // Bit 3 is left out. A status of 0x90 sets flags[0] and flags[3]; reading doesn't clear the
    // latch.
    static constexpr u8 bits[] = {7, 6, 5, 4, 2, 1, 0};
    const latch* l = latched(retimer, channel);
    for (u32 i = 0; i < 7; ++i) flags[i] = l ? l->status >> bits[i] & 1 : 0;
}

}  // namespace mv

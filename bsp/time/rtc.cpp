#include "bsp/time/rtc.h"

#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

// The top of the chip's window. The chip knows the century's lowest bit only, the byte below its registers
// has all of it.
enum : u32 { TEST_BYTE = 0x7FF6, CENTURY = 0x7FF7, CONTROL = 0x7FF8 };
enum rtc_register { SECONDS = 1, MINUTES, HOURS, DAY, DATE, MONTH, YEAR, N_REGISTERS };
static constexpr u8 digits[N_REGISTERS] = {0x00, 0x7F, 0x7F, 0x3F, 0x07, 0x3F, 0x1F, 0xFF};  // BCD, but DAY
enum : u8 { WRITE = 0x80, READ = 0x40 };                                                     // of CONTROL
enum : u8 { CENTURY_ENABLE = 0x20, CENTURY_BIT = 0x10, THURSDAY = 4 };                       // of DAY

static rtc_t rtc;

static u8 read(const rtc_t* c, u32 offset) { return io_read8(c->base + offset); }
static void write(const rtc_t* c, u32 offset, u32 value) { io_write8(c->base + offset, u8(value)); }

static void read_registers(const rtc_t* c, u8* registers) {
    critical_section guard;
    write(c, CONTROL, read(c, CONTROL) | READ);  // the registers stand still
    for (u32 i = 0; i < N_REGISTERS; ++i) registers[i] = read(c, CONTROL + i);
    write(c, CONTROL, read(c, CONTROL) & ~READ);
}

void rtc_get_time(const rtc_t* c, tm* date) {
    critical_section guard;
    u8 registers[N_REGISTERS];
    read_registers(c, registers);
    u32 century = read(c, CENTURY);
    if ((century & 1) != !!(registers[DAY] & CENTURY_BIT)) write(c, CENTURY, ++century);

    auto number = [&](rtc_register r) {
        const u32 bcd = registers[r] & digits[r];
        return s32(10 * (bcd >> 4) + (bcd & 15));
    };
    *date = {};
    date->tm_sec = number(SECONDS);
    date->tm_min = number(MINUTES);
    date->tm_hour = number(HOURS);
    date->tm_mday = number(DATE);
    date->tm_mon = number(MONTH) - 1;
    date->tm_year = number(YEAR) + 100 * s32(century) - 1900;
}

void rtc_set_time(const rtc_t* c, const tm* date) {
    const u32 year = u32(date->tm_year + 1900), century = year / 100;
    auto bcd = [](u32 number) { return u8(number / 10 % 10 << 4 | number % 10); };
    u8 registers[N_REGISTERS];
    registers[SECONDS] = bcd(date->tm_sec);
    registers[MINUTES] = bcd(date->tm_min);
    registers[HOURS] = bcd(date->tm_hour);
    registers[DAY] = CENTURY_ENABLE | (century & 1 ? CENTURY_BIT : 0) | THURSDAY;
    registers[DATE] = bcd(date->tm_mday);
    registers[MONTH] = bcd(date->tm_mon + 1);
    registers[YEAR] = bcd(year);

    critical_section guard;
    write(c, CENTURY, century);
    write(c, CONTROL, read(c, CONTROL) | WRITE);
    for (u32 i = SECONDS; i < N_REGISTERS; ++i) write(c, CONTROL + i, registers[i]);
    write(c, CONTROL, read(c, CONTROL) & ~WRITE);
}

// ---- Start

static void reset(const rtc_t* c) {
    static constexpr tm start = {.tm_hour = 10, .tm_mday = 2, .tm_mon = 9, .tm_year = 2009 - 1900};
    rtc_set_time(c, &start);
}

static bool keeps_bytes(const rtc_t* c) {
    const u8 before = read(c, TEST_BYTE);
    write(c, TEST_BYTE, ~before);
    return read(c, TEST_BYTE) != before;
}

static bool holds_a_date(const rtc_t* c) {
    io_write8(0xF2020000, 1);  // a register of the board; nothing here needs its answer
    const u8 century = read(c, CENTURY);
    tm t;
    rtc_get_time(c, &t);
    return century >= 19 && t.tm_year < 2200 - 1900 && t.tm_mon >= 0 && t.tm_mon <= 11 && t.tm_mday >= 1 &&
           t.tm_mday <= 31 && t.tm_hour <= 23 && t.tm_min <= 59 && t.tm_sec <= 59;
}

rtc_t* rtc_init(u32, u32 window) {
    if (rtc.attached) return nullptr;
    rtc.base = window;
    rtc.attached = 1;
    rtc.battery_bad = !keeps_bytes(&rtc);
    int resets = 0;
    if (rtc.battery_bad) {
        puts("rtc: WARNING: battery not okay");
        reset(&rtc);
        ++resets;
    }
    for (; resets < 2 && !holds_a_date(&rtc); ++resets) {
        puts("rtc: invalid date/time information, resetting");
        reset(&rtc);
    }
    return &rtc;
}

// ---- Does it run?

void rtc_check_start(rtc_t* c) {
    c->check_ms = uptime_ms();
    read_registers(c, c->check);
}

void rtc_check_running(const rtc_t* c) {
    const u64 passed = uptime_ms() - c->check_ms;
    if (passed <= 1000) sleep_ms(1000 - passed);
    u8 now[N_REGISTERS];
    read_registers(c, now);
    for (u32 i = 0; i < N_REGISTERS; ++i)
        if ((now[i] ^ c->check[i]) & digits[i]) return;
    panic("rtc: not running (crystal not installed?)");
}

}  // namespace mv

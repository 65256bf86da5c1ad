#include "dualcores/mpc8641d/tilo/fpga_load.h"

#include "dualcores/mpc8641d/tilo/monitor.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "lib/util/bytes.h"
#include "zyk/timebase.h"

namespace tilo {

enum Register : u32 { DATA = 4, PROGRAM = 5, STATUS = 6 };
enum : u8 { DONE = 1, INIT = 2 };

static u8 status() { return io_read8(cpld_programming_window() + STATUS); }
static void put(Register r, u8 value) { io_write8(cpld_programming_window() + r, value); }

static void fpga_prog_assert() { put(PROGRAM, 0x00); }
static void fpga_prog_release() { put(PROGRAM, 0xFF); }
static void fpga_write_byte(u8 byte) { put(DATA, byte); }
static bool fpga_init_high() { return status() & INIT; }
static bool fpga_done_low() { return !(status() & DONE); }

static bool init_becomes(bool high) {
    for (u32 poll = 0; poll < 1'000'000; ++poll)
        if (fpga_init_high() == high) return true;
    return false;
}
static bool fpga_wait_init_low() { return init_becomes(false); }
static bool fpga_wait_init_high() { return init_becomes(true); }

static u8 reversed(u8 byte) {
    u8 result = 0;
    for (u32 bit = 0; bit < 8; ++bit) result = u8(result << 1 | (byte >> bit & 1));
    return result;
}

static bool send_file(const char* name, u32 file) {
    constexpr u32 SYNC_AT = 48, SYNC = 0xAA995566, SYNC_REVERSED = 0x5599AA66, PAUSE = 100;
    bool reverse = false;
    u8 block[512] = {};
    for (u32 position = 0;;) {
        const int count = monitor_read_at(file, block, sizeof block, position);
        if (count < 0) puts("error reading data");
        if (count <= 0) return true;  // DONE decides
        if (position == 0) {
            reverse = load_be32(block + SYNC_AT) == SYNC_REVERSED;
            if (!reverse && load_be32(block + SYNC_AT) != SYNC) {
                kprintf("%s: unknown bit ordering - corrupt file?\n", name);
                return false;
            }
            puts(reverse ? "traditional bit ordering" : "new bit ordering");
        }
        if (!fpga_init_high()) {
            kprintf("load %s failed: init low or busy near offset %u, status 0x%x\n", name, position,
                    status());
            return false;
        }
        for (int i = 0; i < count; ++i) {
            fpga_write_byte(reverse ? reversed(block[i]) : block[i]);
            delay_iterations(PAUSE);
        }
        position += u32(count);
    }
}

static int configure(const char* name, u32 file) {
    constexpr u32 EXTRA_CLOCKS = 128;
    auto failed = [name](int result, const char* why) {
        kprintf("load %s failed: %s\n", name, why);
        return result;
    };
    fpga_prog_assert();
    if (!fpga_wait_init_low()) return failed(-1, "init is not low during initialization");
    fpga_prog_release();
    if (!fpga_wait_init_high()) return failed(-1, "init is not high after initialization");
    if (!fpga_done_low()) return failed(1, "done is not low before programming");
    if (!send_file(name, file)) return 1;
    for (u32 i = 0; i < EXTRA_CLOCKS; ++i) fpga_write_byte(0xFF);
    if (!fpga_done_low()) {
        kprintf("load %s successful\n", name);
        return 0;
    }
    kprintf("load %s failed: done is not high (%x)\n", name, status());
    return 1;
}

int cpld_fpga_load(const char* name, const char* path) {
    kprintf("load %s with \"%s\"\n", name, path);
    const MonitorFile file(path);
    if (!file) {
        kprintf("COULD NOT OPEN FILE %s\n", path);
        return -1;
    }
    const int result = configure(name, file);
    put(STATUS, 1);
    return result;
}

}  // namespace tilo

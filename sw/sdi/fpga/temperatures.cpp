#include "sw/sdi/fpga/temperatures.h"

#include <assert.h>

#include "board/door.h"
#include "bsp/i2c.h"
#include "sw/fpga_reg_if.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- In the FPGAs

static int fpga_temperatures[MAX_BANKS];

static u32 convert(u32 bank) {  // the result register, without VALID when the conversion did not end
    enum : u32 { CONTROL = 6, RESULT = 12, VALID = 0x100 };
    fpga_write({bank, CONTROL}, 3);
    fpga_write({bank, CONTROL}, 1);
    u32 result = 0;
    for (int tries = 1000; tries && !(result & VALID); --tries) {
        cpu_relax();
        result = u32(fpga_read({bank, RESULT}));
    }
    fpga_write({bank, CONTROL}, 0);
    return result & VALID ? result : 0;
}

void hw_update_fpga_temperature(u32 bank) {
    assert(bank < MAX_BANKS);
    constexpr int HOTTEST = 100;
    const u32 result = convert(bank);
    if (!result) {
        kprintf("FPGA temperature read timeout %d\n", bank);
        return;
    }
    const int celsius = int(result & 0xFF) - 128;
    if (celsius > HOTTEST) puts("FPGA temperature over 100C, rebooting card to prevent permanent damage!");
    assert(celsius <= HOTTEST);
    fpga_temperatures[bank] = celsius;
}

int hw_get_fpga_temperature(u32 bank) { return bank < MAX_BANKS ? fpga_temperatures[bank] : 0; }

// ---- On the board

struct board_sensor {
    u8 address;
    int celsius;
};
static board_sensor u63 = {0x32, 0}, u88 = {0x9A, 0}, u40 = {0x56, 0};

static void update(board_sensor& sensor) {
    i2c_bus_init(1);
    u8 celsius;
    if (i2c_read_register(i2c_get_bus(1), sensor.address, 1, &celsius) == 0) sensor.celsius = celsius;
}
void hw_read_temp_u63() { update(u63); }
void hw_read_temp_u88() { update(u88); }
void hw_read_temp_u40() { update(u40); }
int hw_get_temp_u63() { return u63.celsius; }
int hw_get_temp_u88() { return u88.celsius; }
int hw_get_temp_u40() { return u40.celsius; }

}  // namespace mv

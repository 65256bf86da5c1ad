#include "lib/fpll/tav_fpll_config.h"

#include <assert.h>

#include "lib/util/quotient.h"
#include "sw/fpga_reg_if.h"
#include "sw/standards/raster_std.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

TAVFPLLConfig* fpll_config_for(u32 bank, u32 pll) {
    static TAVFPLLConfig configs[MAX_BANKS][MAX_VID_OUTPUTS];
    assert(bank < MAX_BANKS && pll < MAX_VID_OUTPUTS);
    return &configs[bank][pll];
}

// ---- The bank's port to its PLLs

enum : u32 { PLL_DATA = 126, PLL_COMMAND = 127, PLL_RESULT = 282, PLL_BUSY = 283 };
constexpr u32 PLL_WRITE = 1u << 30, PLL_READ = 1u << 31;

bool TAVFPLLConfig::execute(u32 command) {  // false: it did not end
    return hw_port_command(_bank, PLL_COMMAND, PLL_BUSY, command | _pll << 6);
}

void TAVFPLLConfig::write_reg(u32 reg, u32 value) {
    const hw_guard guard;
    fpga_write({_bank, PLL_DATA}, value);
    execute(PLL_WRITE | reg);
}

u32 TAVFPLLConfig::read_reg(u32 reg) {
    const hw_guard guard;
    return execute(PLL_READ | reg) ? u32(fpga_read({_bank, PLL_RESULT})) : 0;
}

void TAVFPLLConfig::delay_ms(u32 ms) { sleep_ms(ms); }

// ---- The clock

// Counter 0 makes it and counter 1 its half. They are known by the dividers that a loaded FPGA gives them.
void TAVFPLLConfig::init(u32 bank, u32 pll) {
    const bool first_time = !isInitialized();
    _bank = bank;
    _pll = pll;
    resetParameters();
    if (!first_time) return;
    mapCounter(0, encodeCounter(4));
    mapCounter(1, encodeCounter(8));
}

bool TAVFPLLConfig::programFPLLParameters(u32 raster, u32 rate_numerator, u32 rate_denominator) {
    constexpr u32 REFERENCE_HZ = 148'500'000;
    const u64 hz = quotient<u64>(raster_pixel_clock(raster, rate_numerator, rate_denominator),
                                 raster_std_entry(raster).pixels_per_clock);
    _faster = false;
    if (hz <= UINT32_MAX && calculateBaseFPLLParameters(u32(hz), REFERENCE_HZ) != NO_SOLUTION) {
        assignBaseFPLLFrequencyDivisor(1, 2);
        if (programBaseFPLL()) return true;
    }
    kprintf("ERROR!! - Unable to program FPLL for Bank = %d Output =%d\n", _bank, _pll);
    return false;
}

void TAVFPLLConfig::trackFifoLevel(u16 level) {
    constexpr u16 HALF_FULL = 0x200;
    const bool crossed = _faster ? level < HALF_FULL : level > HALF_FULL;
    if (crossed) setFractionalStep(_faster = !_faster);
}

}  // namespace mv

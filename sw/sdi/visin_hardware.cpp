#include "sw/sdi/visin_hardware.h"

#include <assert.h>

#include "sw/fpga_reg_if.h"

namespace mv {

static visin_hw_state inputs[MAX_VID_INPUTS];
static u64 scaler_interrupts[MAX_BANKS];

void visin_hw_init() {
    for (visin_hw_state& input : inputs) input = {};
    for (u64& word : scaler_interrupts) word = 0;
}

visin_hw_state& visin_state(u32 input) {
    assert(input < MAX_VID_INPUTS);
    return inputs[input];
}
u64& visin_scaler_interrupts(u32 bank) {
    assert(bank < MAX_BANKS);
    return scaler_interrupts[bank];
}

u32 visin_mgt_raster_standard(u32 input) { return visin_state(input).mgt_raster_standard; }

}  // namespace mv

#include "sw/sdi/input_hardware.h"

#include "libvisin/stand_ins.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "zyk/clock.h"

namespace mv {

u32 hw_get_input_reg2_bit0(u32 input) { return fpga_read(hw_in_reg(input, 2)) & 1; }
u32 hw_get_input_reg5(u32 input) {
    return visin_signal_present(input) ? u32(fpga_read(hw_in_reg(input, 5))) : 0;
}

void hw_pulse_input_reg1(u32 input) {
    constexpr u32 PULSE[] = {1, 1, 0};
    for (const u32 value : PULSE) fpga_write(hw_in_reg(input, 1), value);
}

void hw_reset_input_xcvr(u32 input) {
    constexpr u32 RESETS = 54;
    if (input >= cardinfo_num_video_inputs()) return;
    const u32 per_bank = cardinfo_inputs_per_bank(), bank = input / per_bank;
    fpga_write({bank, RESETS}, u64(1) << (32 + input % per_bank));
    fpga_write({bank, RESETS}, 0);
    sleep_us(20);
}

}  // namespace mv

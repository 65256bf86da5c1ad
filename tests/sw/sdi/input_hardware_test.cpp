#include "sw/sdi/input_hardware.h"

#include "board/fpga/fpga.h"
#include "tests/support/hardware_test.h"

namespace mv {

using InputHardware = HardwareTest;

TEST_F(InputHardware, IsReset) {
    run_ready([] {
        EXPECT_EQ(writes([] { hw_pulse_input_reg1(20); }), "1:0x10801=1 1:0x10801=1 1:0x10801=0");
        EXPECT_EQ(writes([] { hw_reset_input_xcvr(20); }), "1:54=0x400000000 1:54=0");
        EXPECT_EQ(writes([] { hw_reset_input_xcvr(36); }), "");
    });
}

TEST_F(InputHardware, HasNoStatusWithoutASignal) {
    run_ready([] {
        board::fpga_registers(1).show(0x10805, 7);
        EXPECT_EQ(hw_get_input_reg5(20), 0u);
    });
}

}  // namespace mv

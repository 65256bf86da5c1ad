/*
 * Checks the temperature readings of the FPGAs and of the board's sensors. Both work in two steps:
 * one call measures and stores, another returns what was stored, so a value is 0 until the first
 * measurement.
 */
#include "sw/sdi/fpga/temperatures.h"

#include "board/fpga/fpga.h"
#include "tests/support/hardware_test.h"

namespace mv {

class Temperatures : public HardwareTest {
  protected:
    static int measured(u32 bank, u32 result) {
        board::fpga_registers(bank).show(12, result);
        hw_update_fpga_temperature(bank);
        return hw_get_fpga_temperature(bank);
    }
};

TEST_F(Temperatures, InTheFpgas) {
    run_ready([] {
        // Bit 8 marks a finished conversion and the low byte is the temperature plus 128: 0x1A8
        // gives 168 - 128 = 40.
        EXPECT_EQ(writes([] { EXPECT_EQ(measured(1, 0x1A8), 40); }), "1:6=3 1:6=1 1:6=0");
        EXPECT_EQ(measured(1, 0x16C), -20);
        EXPECT_EQ(measured(1, 0x1E4), 100);
        EXPECT_EQ(lines(), "");
        EXPECT_EQ(measured(1, 0x0FF), 100) << "a conversion that does not end changes nothing";
        EXPECT_EQ(lines(), "FPGA temperature read timeout 1\n");
        EXPECT_EQ(hw_get_fpga_temperature(0), 0);
    });
}

TEST_F(Temperatures, AHotFpgaStopsTheCard) {
    expect_panic("abort", [] {
        make_ready();
        // 0x1E5 is 101 degrees; 100 was still accepted above.
        measured(0, 0x1E5);
    });
    EXPECT_TRUE(printed("FPGA temperature over 100C, rebooting card to prevent permanent damage!"));
}

TEST_F(Temperatures, OnTheBoard) {
    run_ready([] {
        EXPECT_EQ(hw_get_temp_u63(), 0);
        hw_read_temp_u63();
        hw_read_temp_u88();
        hw_read_temp_u40();
        EXPECT_EQ(hw_get_temp_u63(), 38);
        EXPECT_EQ(hw_get_temp_u88(), 41);
        EXPECT_EQ(hw_get_temp_u40(), 36);
    });
}

}  // namespace mv

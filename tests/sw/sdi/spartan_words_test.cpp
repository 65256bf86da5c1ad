/*
 * Checks the words through which the software reaches the Spartan of a simulated card: LEDs,
 * genlock, DisplayPort, test points, switches and I2C. Most functions change a few bits of a word
 * whose other bits must survive, so the list of writes is run in order and later cases build on
 * earlier ones. The remaining tests set registers on the board and check the values returned and
 * the messages printed.
 */
#include "sw/sdi/spartan_words.h"

#include "board/fpga/fpga.h"
#include "board/fpga/spartan.h"
#include "sw/qb204_hardware.h"
#include "tests/support/hardware_test.h"

namespace mv {

using SpartanWords = HardwareTest;

TEST_F(SpartanWords, AreWrittenAsTheCardExpects) {
    run_ready([] {
        expect_writes({
            {[] { hw_set_cardedge_led(31, true); }, "S:48=0x80000000"},
            {[] { hw_set_cardedge_led(33, true); }, "S:49=2"},
            {[] { hw_set_cardedge_led(0, true); }, "S:48=0x80000001"},
            {[] { hw_set_cardedge_led(31, false); }, "S:48=1"},
            {[] {
                 hw_set_genlock_ref_select(true);
                 hw_set_genlock_ref_select(false);
             },
             "S:16=2 S:16=3"},
            {[] { hw_set_genlock_word(0x1234); }, "S:57=0x1234"},
            {[] {
                 hw_set_spartan_word96(1);
                 hw_set_spartan_word97(1);
             },
             "S:96=1 S:97=2"},
            {[] {
                 // The second argument acts inverted: 1 clears bit 1 and 0 sets it.
                 hw_set_spartan_word98(1, 1);
                 hw_set_spartan_word98(1, 0);
             },
             "S:98=0 S:98=2"},
            {[] { hw_set_dp_lane_sel(7); }, "S:20=3"},
            {[] { hw_set_dp_ctrl_bit6(1); }, "S:20=0x43"},
            {hw_dp_reset_all, "S:20=0x40 S:20=0x7c"},
            {hw_dp_reset_all, "S:20=0x40 S:20=0x7c"},
            {[] { hw_dp_reset_one(1); }, "S:20=0x74 S:20=0x7c"},
            {[] {
                 hw_set_spartan_tp(3);
                 hw_clr_spartan_tp(3);
             },
             "S:6=1 S:6=0"},
            {[] {
                 qb204_toggle_spartan_tp(2);
                 qb204_toggle_spartan_tp(2);
             },
             "S:5=1 S:5=0"},
            {[] { qb204_tp_send_byte(0, 0x41); },
             "S:4=0 S:3=1 S:3=0 S:4=1 S:3=1 S:3=0 S:4=0 S:3=1 S:3=0 S:4=0 S:3=1 S:3=0 "
             "S:4=0 S:3=1 S:3=0 S:4=0 S:3=1 S:3=0 S:4=0 S:3=1 S:3=0 S:4=1 S:3=1 S:3=0"},
            {[] { qb204_tp_send_byte(1, 0x41); }, ""},
        });
    });
}

TEST_F(SpartanWords, TellTheSwitches) {
    card.dip = 9;
    run_ready([] {
        EXPECT_EQ(hw_get_dip_nv_erase(), 9u);
        EXPECT_FALSE(hw_dip_switch_bit8() || hw_dip_switch_bit9() || hw_dip_switch_bit10());
        // These switches read inverted: in 0x500 bits 8 and 10 are set and bit 9 is clear, and bit
        // 9 is the one that counts as on.
        board::spartan().show(1, 0x500);
        EXPECT_TRUE(hw_dip_switch_bit9());
        EXPECT_FALSE(hw_dip_switch_bit8());
    });
}

TEST_F(SpartanWords, CarryI2cTransfers) {
    run_ready([] {
        EXPECT_EQ(hw_i2c_write(0x32, 0x2D, 0x86), 0);
        EXPECT_EQ(hw_i2c_read(0x32, 0x2D), 0x86);
        // Another device address must not return the byte just written for 0x32.
        EXPECT_EQ(hw_i2c_read(0x30, 0x2D), 0);
        EXPECT_EQ(lines(), "");
        EXPECT_EQ(hw_i2c_read(0x44, 0x10), HW_I2C_ERROR);
        EXPECT_EQ(hw_i2c_write(0x44, 0x10, 1), HW_I2C_ERROR);
        board::spartan().add({{40, 0}});  // a master that never ends
        EXPECT_EQ(hw_i2c_read(0x32, 0x2D), HW_I2C_TIMEOUT);
        board::spartan().show(40, 0x3AA);
        EXPECT_EQ(hw_i2c_read(0x32, 0x2D), HW_I2C_ERROR);
        // The timeout names the register in decimal, 0x2D being 45.
        EXPECT_EQ(lines(),
                  "i2c read error\ni2c write error\ni2c sfp timeout 45\ni2c read timeout\ni2c read error\n");
    });
}

TEST_F(SpartanWords, DisplayPortIsConfiguredByTheFpga) {
    run_ready([] {
        EXPECT_EQ(hw_dp_link_value(), 16u);
        board::fpga_registers(0).show(281, 3);
        // The link value is 16 before this call; afterwards it follows the 3 in register 281 and
        // is 30.
        hw_read_dp_config();
        EXPECT_TRUE(hw_dp_present());
        EXPECT_EQ(hw_dp_link_value(), 30u);
    });
}

}  // namespace mv

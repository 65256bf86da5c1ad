/*
 * Sets registers of the simulated card, starts the status polling with card_status_init and sleeps
 * while it looks round. What it found is then read from the slot bytes, temperatures, module types
 * and LEDs. Calls that must affect the very first pass, such as switching the polling off or
 * asking for the LED test, come before card_status_init.
 */
#include "sw/card_status.h"

#include "board/fpga/fpga.h"
#include "board/fpga/spartan.h"
#include "sw/links/tav_sfp_hardware.h"
#include "sw/sdi/fpga/temperatures.h"
#include "tests/support/hardware_test.h"
#include "zyk/clock.h"

namespace mv {

class CardStatus : public HardwareTest {
  protected:
    static std::string seen() {  // "table:port" for each byte that is set
        std::string all;
        for (u32 table = 0; table < 8; ++table)
            for (u32 port = 0; port < 64; ++port)
                if (card_status_slot_byte(table, port))
                    all += std::to_string(table) + ":" + std::to_string(port) + " ";
        return all;
    }
    // Register 49 holds the upper half, so it comes first: "0000000fffffffff" has the lowest 36
    // bits set.
    static std::string edge_leds() {
        return hex(uint32_t(board::spartan().written(49))) + hex(uint32_t(board::spartan().written(48)));
    }
};

TEST_F(CardStatus, FollowsTheLinks) {
    run_ready([] {
        board::fpga_registers(1).show(0x20800, 2);
        board::fpga_registers(0).show(0x21001, 1);
        card_status_init();
        sleep_s(1);
        EXPECT_EQ(seen(), "0:13 1:2 ");
        // Takes back the first link alone: 0:13 has to go while 1:2 stays.
        board::fpga_registers(1).show(0x20800, 0);
        sleep_s(4);  // the modules' bytes take most of it
        EXPECT_EQ(seen(), "1:2 ");
        EXPECT_EQ(sfp_module_media(11), SFP_FIBER);
    });
}

class CardStatusBus : public CardStatus, public testing::WithParamInterface<u32> {};
INSTANTIATE_TEST_SUITE_P(Microseconds, CardStatusBus, testing::Values(0, 50, 400));

TEST_P(CardStatusBus, LetsItLookTwiceASecondWhereModulesAnswerQuickly) {
    const u32 byte_us = GetParam();
    run_ready([&] {
        // Static, so that the hook below can count without capturing anything.
        static u32 passes;
        board::i2c_byte_ticks = byte_us * board::TICKS_PER_US;
        board::fpga_registers(0).add({{0x21001, 0, nullptr, [](board::RuleRegisters&, u32) { ++passes; }}});
        card_status_init();
        sleep_s(10);
        // Twice a second would be 20 passes in 10 s; 18 leaves a little room. With 400 us a byte
        // the modules hold it up, and 6 are enough.
        EXPECT_GE(passes, byte_us < 100 ? 18u : 6u);
        EXPECT_EQ(sfp_module_media(11), SFP_FIBER);
        RecordProperty("passes", int(passes));
    });
}

TEST_F(CardStatus, LeavesTheBusesAloneWhenTold) {
    card.product = 8;  // no data ports
    run_ready([] {
        card_status_polling_disable();
        card_status_init();
        sleep_s(1);
        EXPECT_EQ(hw_get_fpga_temperature(1), 40);
        // A sum of 0 shows that none of the three sensors has been read, while the FPGA's
        // temperature is there even without polling. Once polling is on, a second has to be enough
        // for a reading.
        EXPECT_EQ(hw_get_temp_u63() + hw_get_temp_u88() + hw_get_temp_u40(), 0);
        card_status_polling_enable();
        sleep_s(1);
        EXPECT_EQ(hw_get_temp_u40(), 36);
    });
}

TEST_F(CardStatus, HasLeftTheModulesWhenItsPollingIsOff) {
    run_ready([] {
        card_status_init();
        // Gives it time to begin with the modules, so that the switch comes in the middle of its
        // work.
        sleep_ms(5);
        card_status_polling_disable();
        EXPECT_EQ(writes([] { sleep_s(1); }).find("S:40="), std::string::npos);  // the I2C master's command
    });
}

TEST_F(CardStatus, TestsTheLeds) {
    run_ready([] {
        card_status_polling_disable();
        card_status_request_led_test();
        card_status_init();
        // At 4 s all 36 LEDs are lit. At 5.5 s bit 0 alone is, and 33 s later bit 33: the light
        // moves on by one each second.
        sleep_s(4);
        EXPECT_EQ(edge_leds(), "0000000fffffffff");
        sleep_ms(1500);
        EXPECT_EQ(edge_leds(), "0000000000000001");
        sleep_s(33);
        EXPECT_EQ(edge_leds(), "0000000200000000");
        // This link comes up during the test. It must not be seen at 68.5 s, but has to be at 70.5
        // s, when the LEDs are free again.
        board::fpga_registers(0).show(0x20000, 2);
        sleep_s(30);
        EXPECT_EQ(seen(), "") << "the test is over after 69 s";
        sleep_s(2);
        EXPECT_EQ(edge_leds(), "0000000000000000");
        EXPECT_EQ(seen(), "0:0 ");
    });
}

}  // namespace mv

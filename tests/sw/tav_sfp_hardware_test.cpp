/*
 * Tests how pluggable modules are polled over I2C, classified and measured, and how LEDs and
 * retimers are driven for them. A test changes the bytes of a simulated module, polls a port and
 * reads back what the poll stored, so a change stays unseen until the next poll. Three cage modes
 * are covered, with one, four or twelve ports to a module. Power is in dBm, with -99 for no light
 * or no module and -255 for a failed read.
 */
#include "sw/links/tav_sfp_hardware.h"

#include "board/chips/pluggable_modules.h"
#include "board/fpga/spartan.h"
#include "sw/links/retimers.h"
#include "tests/support/hardware_test.h"
#include "zyk/clock.h"

namespace mv {

using board::pluggable_module;

class PluggableModules : public HardwareTest {
  protected:
    static void poll(u32 port) {
        sfp_poll_module_type(port);
        sfp_poll_rx_power(port);
        sfp_poll_vendor(port);
    }
    static std::string shown(u32 port) {
        clear_console();
        sfp_print_module(port);
        return lines();
    }
    // The bytes form a big-endian number in tenths of a microwatt: 0x2710 is 10000, so 1 mW or 0
    // dBm, and 1 is -40 dBm. They are set in module 0, so the port must belong to that cage.
    static s32 power(u32 port, u8 high, u8 low) {
        pluggable_module(0).a2.bytes[104] = high;
        pluggable_module(0).a2.bytes[105] = low;
        sfp_poll_rx_power(port);
        return sfp_rx_power(port);
    }
};

TEST_F(PluggableModules, AreReadInTheCageOfTheirPort) {
    run_ready([] {
        // Port 23 has its module at 16 + 11. It is copied from number 11 and then altered, so a
        // read of the wrong one would show in type and vendor.
        auto& last = pluggable_module(16 + 11) = pluggable_module(11);
        last.a0.bytes[2] = 0x21;
        last.a0.bytes[20] = 'X';
        for (const u32 port : {0, 23}) poll(port);
        EXPECT_EQ(lines(), "sfp0 type change to 1 07\nsfp23 type change to 2 21\n");
        EXPECT_EQ(
            shown(0),
            "SFP Fiber\t(PWR: -3 ID: 03 Con: 0x0007 Vendor: MULTIVIEWER     Part Num: SFP-10G-SR      )\n");
        EXPECT_EQ(
            shown(23),
            "SFP Copper\t(PWR: -3 ID: 03 Con: 0x0021 Vendor: XULTIVIEWER     Part Num: SFP-10G-SR      )\n");
        EXPECT_EQ(sfp_module_media(23), SFP_COPPER);
        sfp_tables_init();
        EXPECT_EQ(shown(23), "Unknown\t(PWR: -99 ID: 00 Con: 0x0000 Vendor: " + std::string(16, ' ') +
                                 "Part Num: " + std::string(16, ' ') + ")\n");
    });
}

TEST_F(PluggableModules, ThatChangeAreCountedAndSetTheirRetimer) {
    run_ready([] {
        // The same connector seen twice counts once. An empty cage counts as an event at each poll
        // but as a change only the first time, so events go to 6 while changes stay at 5. Type 1
        // sets the retimer's register to 0, the other types here to 0x40.
        const struct {
            int connector;  // -1: none is there
            u32 type, events, changes;
            int adaptation;
        } steps[] = {{0x07, 1, 1, 1, 0}, {0x07, 1, 1, 1, 0},  {0x21, 2, 2, 2, 0x40}, {0x22, 0, 3, 3, 0x40},
                     {0x0B, 1, 4, 4, 0}, {-1, 0, 5, 5, 0x40}, {-1, 0, 6, 5, 0x40},   {0x0C, 5, 7, 6, 0x40}};
        for (const auto& s : steps) {
            pluggable_module(1).present = s.connector >= 0;
            pluggable_module(1).a0.bytes[2] = u8(s.connector);
            sfp_poll_module_type(1);
            EXPECT_EQ(sfp_module_media(1), s.type) << s.connector;
            EXPECT_EQ(sfp_connector_event_count(1), s.events) << s.connector;
            EXPECT_EQ(sfp_type_change_count(1), s.changes) << s.connector;
            EXPECT_EQ(retimer_table().read(1, 0x31), s.adaptation) << s.connector;
        }
        poll(1);
        EXPECT_EQ(retimer_table().read(1, 0xFF), 4 + 3 - 1) << "the channel of the cage";
    });
}

TEST_F(PluggableModules, MeasureTheLight) {
    run_ready([] {
        EXPECT_EQ(power(0, 0x27, 0x10), 0);
        EXPECT_EQ(power(0, 0x00, 0x01), -40);
        EXPECT_EQ(power(0, 0x01, 0x00), -99);
        pluggable_module(0).present = false;
        EXPECT_EQ(power(0, 0x27, 0x10), -99);
        // In the message below, 163 is 0xA3, the address 0xA2 with the read bit set, and 104 is
        // the first power byte.
        board::spartan().add({{40, 0}});  // an I2C master that never ends
        clear_console();
        EXPECT_EQ(power(0, 0x27, 0x10), -255);
        EXPECT_EQ(lines(), "i2c sfp timeout 0 163 104\n");
    });
}

TEST_F(PluggableModules, OfFourPortsAreReadOnce) {
    run_ready([] {
        sfp_set_interface_mode(QSFP_CAGES);
        auto& bytes = pluggable_module(0).a0.bytes;
        // With everything else at 0, lane 0 has no light, which sets port 0 apart from port 2.
        std::fill(std::begin(bytes), std::end(bytes), 0);
        bytes[0x82] = 0x0C;
        bytes[0x98] = 'V';
        bytes[0xAB] = 'P';
        bytes[0x25] = 1;  // -40 dBm on lane 1, which is port 2
        for (const u32 port : {0, 2}) poll(port);
        // Port 0 reads the type for the whole cage, and port 2 only takes over what is stored.
        pluggable_module(0).present = false;
        sfp_poll_module_type(2);
        EXPECT_EQ(sfp_module_media(2), QSFP_FIBER) << "as long as port 0 has not looked";
        EXPECT_EQ(sfp_rx_power(0), -99);
        EXPECT_EQ(sfp_rx_power(2), -40);
        u32 identifier, connector;
        char vendor[16], part_number[16];
        sfp_module_info(2, identifier, connector, vendor, part_number);
        EXPECT_EQ(connector, 0x0Cu);
        EXPECT_EQ(vendor[0], 'V');
        EXPECT_EQ(part_number[0], 'P');
    });
}

TEST_F(PluggableModules, OfTwelveLanesHaveTheirPowerOnTheSecondPage) {
    run_ready([] {
        sfp_set_interface_mode(CXP_CAGES);
        auto& m = pluggable_module(1);
        m.a0.bytes[0x82] = 0x32;
        // Power bytes run downwards from 0xE4, two for each lane, so lane 11, which is port 23,
        // lies 22 lower. The page starts at address 128, which is subtracted for the index. Port
        // 25 is past the twelve lanes.
        m.a8.page_1[0xE4 - 2 * 11 - 128] = 0x27;
        m.a8.page_1[0xE5 - 2 * 11 - 128] = 0x10;
        for (const u32 port : {1, 23, 25}) poll(port);
        EXPECT_EQ(sfp_module_media(23), CXP_FIBER);
        EXPECT_EQ(sfp_rx_power(23), 0);
        EXPECT_EQ(sfp_rx_power(25), -99);
        EXPECT_EQ(m.a8.bytes[127], 0) << "the first page is back";
        // The power bytes still say 0 dBm, so the 8 expected for copper does not come from them.
        m.a0.bytes[0x82] = 0x30;
        for (const u32 port : {1, 23}) poll(port);
        EXPECT_EQ(sfp_rx_power(23), 8) << "copper";
    });
}

TEST_F(PluggableModules, ThatHangAreGivenUpSoon) {
    run_ready([] {
        board::spartan().add({{40, 0}});  // an I2C master that never ends
        // The odd ports 2n + 1 fill one cage, from 1 to 7 with four lanes and to 23 with twelve.
        // The time limit is for all of them together, so a dead module may not cost a long wait at
        // every port.
        const struct { u32 mode, ports; } cases[] = {{SFP_CAGES, 1}, {QSFP_CAGES, 4}, {CXP_CAGES, 12}};
        for (const auto& c : cases) {
            sfp_set_interface_mode(c.mode);
            const u64 start = uptime_ms();
            for (u32 n = 0; n < c.ports; ++n) poll(2 * n + 1);
            EXPECT_LT(uptime_ms() - start, 600) << c.mode;
            EXPECT_EQ(sfp_rx_power(2 * c.ports - 1), -255);
        }
    });
}

TEST_F(PluggableModules, HaveLeds) {
    run_ready([] {
        // The register keeps the LEDs already lit: 4, then 4 + 1, then 5 + 8. Switching LED 0 off
        // takes the 4 away and leaves 9. Two of the five ports and LED 63 cause no write.
        EXPECT_EQ(writes([] {
                      for (const u32 port : {0, 1, 7, 8, 12}) hw_set_port_sfp_led(port, true);
                      hw_set_sfp_led(0, false);
                      hw_set_sfp_led(63, true);
                  }),
                  "S:50=4 S:50=5 S:50=0xd S:50=9");
    });
}

TEST_F(PluggableModules, CountWhatTheirRetimersLost) {
    run_ready([] {
        const auto losses = [](u32 port) {
            u32 l[4];
            hw_get_retimer_status(port, l[0], l[1], l[2], l[3]);
            return std::vector<u32>(l, l + 4);
        };
        retimer_table().write(0, 1, 0x10);
        retimer_table().write(1, 1, 0x01);
        // Each round adds one to the first and last counts of port 2, giving 2 after both. Port 3
        // has no update call of its own and stays at 0.
        for (u32 round = 0; round < 2; ++round) {
            hw_update_all_retimer_status();
            hw_update_retimer_status(2);
        }
        EXPECT_EQ(losses(2), (std::vector<u32>{2, 0, 0, 2}));
        EXPECT_EQ(losses(3), (std::vector<u32>{0, 0, 0, 0}));
        hw_clear_retimer_status(2);
        EXPECT_EQ(losses(2), (std::vector<u32>{0, 0, 0, 0}));
    });
}

}  // namespace mv

/*
 * Checks the retimer driver by the register writes and console text it causes on a modelled board.
 * Setup, settings and raw bus calls are compared with exact write sequences, so a changed order
 * fails as well as a changed value. Word 40 of the Spartan takes the I2C command and gives the
 * answer, and tests put other rules on it to make the bus fail, time out or return data. What a
 * retimer lost is kept between calls, so it is tested as a sequence of register changes, polls and
 * takes.
 */
#include "sw/links/retimers.h"

#include <sstream>

#include "board/fpga/spartan.h"
#include "sw/sdi/spartan_words.h"
#include "tests/support/hardware_test.h"

namespace mv {

class Retimers : public HardwareTest {
  protected:
    static DS100DF410Dev& retimers() { return retimer_table(); }

    // What a call writes over I2C: "32: ff=c 2d=86" are registers of the device at address 32. How the
    // multiplexer is set is not in it.
    static std::string transfers(const Body& call) {
        std::istringstream all(writes(call));
        std::ostringstream text;
        text << std::hex;
        u32 last = 0;
        for (std::string write; all >> write;) {
            if (!write.starts_with("S:40=")) continue;
            // A command holds the device address in bits 0 to 7, the register in bits 8 to 15 and
            // the data above them, so 0x812d30 is printed as "30: 2d=81". Base 0 lets stoul read
            // values with and without the 0x prefix.
            const u32 command = u32(std::stoul(write.substr(5), nullptr, 0)), device = command & 0xFF;
            // An odd address marks a read, and E0 is the multiplexer; neither belongs in the list.
            if (device & 1 || device == 0xE0) continue;
            // The address is printed only when it changes, so successive writes to one device
            // share one prefix.
            if (device != last) text << (last ? " " : "") << device << ':';
            last = device;
            text << ' ' << (command >> 8 & 0xFF) << '=' << (command >> 16);
        }
        return text.str();
    }
};

TEST_F(Retimers, AreSetUpForTheBoard) {
    run_ready([] {
        // Index 0 is the device at 32 and index 1 the one at 30. Register ff selects what the
        // following writes reach: c comes before the common registers, and 4 plus the channel
        // number before those of one channel.
        EXPECT_EQ(transfers(retimers_init),
                  "32: ff=c 2f=c4 15=52 2d=86 31=0"
                  " ff=4 3=c 3a=c 40=c 20=12 21=6 11=2d 12=85 1e=e1 15=d2"
                  " ff=5 3=0 3a=0 40=0 20=52 21=23 11=28 12=85 1e=e1 15=d2"
                  " ff=6 3=0 3a=0 40=0 20=44 21=11 11=24 12=86 1e=e1 15=d2"
                  " ff=7 3=0 3a=0 40=0 20=40 21=41 11=22 12=86 1e=e1 15=d2"
                  " 30: ff=c 2f=c4 15=52 2d=86"
                  " 32: ff=c a=1c a=10 30: ff=c a=1c a=10");
        // 0x1010e0 sets register 10 of the multiplexer to 10, and only then is the retimer at 30
        // addressed.
        EXPECT_EQ(writes([] { retimers().write(1, 0x2D, 0x81); }),
                  "S:41=0 S:40=0x1010e0 S:41=0 S:40=0x812d30")
            << "through the multiplexer";
    });
}

TEST_F(Retimers, TakeTheirSettings) {
    run_ready([] {
        // The cases run in this order on the same devices, so moving one can change what a later
        // one finds. Channel 9 ends on ff=7, the page of channel 3. Swings are accepted from 600
        // to 1300 mV in steps of 100: 1300 gives (1300 - 600) / 100 = 7, written as 0x80 + 7 = 87,
        // while 599 and 1301 write nothing. A device index that doesn't exist writes nothing
        // either.
        const struct {
            const char* name;
            void (*call)();
            const char* transfers;
        } cases[] = {
            {"equalizer", [] { retimers().setCtle(1, 2, true); }, "30: ff=6 31=40 3a=a5 40=0 a=0 a=c a=0"},
            {"fixed", [] { retimers().setCtle(1, 9, false); }, "30: ff=7 31=0 3a=0 3=0 40=0 a=c a=0"},
            {"PRBS-31", [] { retimers().setPrbsGenerator(0, 0, true, true); },
             "32: ff=4 1e=10 30=2 30=a d=20 1e=90 9=20"},
            {"PRBS-9", [] { retimers().setPrbsGenerator(0, 0, true, false); },
             "32: ff=4 1e=90 30=0 30=8 d=20 1e=90 9=20"},
            {"PRBS off", [] { retimers().setPrbsGenerator(0, 0, false, false); }, "32: ff=4 1e=f0 9=0"},
            {"12G", [] { retimers().configureRate(0, 1, 12, 0); },
             "32: ff=5 2f=64 60=67 61=bb 62=67 63=bb 64=ff a=c a=0"},
            {"12G, flag", [] { retimers().configureRate(0, 1, 12, 1); },
             "32: ff=5 2f=64 60=57 61=bb 62=57 63=bb 64=ff a=c a=0"},
            {"10G", [] { retimers().configureRate(0, 1, 10, 1); },
             "32: ff=5 2f=c4 60=90 61=b3 62=90 63=b3 64=ff a=c a=0"},
            {"register", [] { retimers().writeReg2d(0, 3, 0x83); }, "32: 2d=83"},
            {"599 mV", [] { retimers().setVod(0, 3, 599); }, ""},
            {"600 mV", [] { retimers().setVod(0, 3, 600); }, "32: 2d=80"},
            {"1300 mV", [] { retimers().setVod(0, 3, 1300); }, "32: 2d=87"},
            {"1301 mV", [] { retimers().setVod(0, 3, 1301); }, ""},
            {"absent", [] { retimers().setCtle(15, 0, true); }, ""},
            {"converter", [] { dp_converter_i2c_write(3, 0x10, 0x22); }, "80: 10=22"},
        };
        for (const auto& c : cases) EXPECT_EQ(transfers(c.call), c.transfers) << c.name;
    });
}

TEST_F(Retimers, ThatCantBeReadAreLeftAsTheyAre) {
    run_ready([] {
        retimers().write(0, 1, 0x11);
        // Answer 0x200 has the error bit set and the done bit, 0x100, clear. setVod then writes
        // nothing, because it has no register value to start from.
        board::spartan().add({{40, 0x200}});
        EXPECT_EQ(transfers([] { retimers().setVod(0, 3, 700); }), "");
        EXPECT_EQ(retimers().read(0, 0x2D), HW_I2C_ERROR);
        retimers().updateStatus();
        // A failed read must not count as a loss, or a bus fault would look like a lost signal.
        EXPECT_FALSE(retimers().takeLockLost(0, 0) || retimers().takeSignalLost(0, 0));
        clear_console();
        retimers().eomEyeMap(15, 0);
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Retimers, OnABusOfTheirOwnAreReachedWithoutTheMultiplexer) {
    run_ready([] {
        // Word 41 selects the bus: 0x1f4 is bank 1 at bit 8, a fixed 0xf0 and bit 2 for oe 2; bank
        // 0 with oe 3 gives 0xf0 + 8 = 0xf8. The read sends address 0x33, which is 0x32 with the
        // read bit set.
        EXPECT_EQ(writes([] { retimer_i2c_write(0x32, 1, 2, 0x2D, 0x81); }), "S:41=0x1f4 S:40=0x812d32");
        EXPECT_EQ(writes([] { retimer_i2c_read(0x32, 0, 3, 0x2D); }), "S:41=0xf8 S:40=0x2d33");
        // An answer with neither the done nor the error bit ends as a timeout, which is told apart
        // from the error of the two calls above.
        board::spartan().add({{40, 0}});
        EXPECT_EQ(retimer_i2c_write(0x32, 1, 2, 0x2D, 0x81), HW_I2C_TIMEOUT);
        EXPECT_EQ(lines(),
                  "DS100 I2C write error [dev=0x32 bank=0x01 oe=0x02 addr=0x2d data=0x81]\n"
                  "DS100 I2C read error [dev=0x32 bank=0x00 oe=0x03 addr=0x2d]\n"
                  "DS100 I2C write timeout [dev=0x32 bank=0x01 oe=0x02 addr=0x2d data=0x81]\n");
        // 0x1A5 is the done bit 0x100 with the data byte A5 below it.
        board::spartan().add({{40, 0x1A5}});
        EXPECT_EQ(retimer_i2c_read(0x32, 0, 3, 0x2D), 0xA5);
        EXPECT_EQ(retimer_i2c_write(0x32, 0, 3, 0x2D, 0), 0);
    });
}

TEST_F(Retimers, RememberWhatTheyLost) {
    run_ready([] {
        const auto status = [] {
            // The array isn't initialised, so getChannelStatus has to fill all seven flags.
            u8 flags[7];
            retimers().getChannelStatus(1, 3, flags);
            return std::vector<int>(flags, flags + 7);
        };
        retimers().write(1, 1, 0x10);
        retimers().write(1, 2, 0x95);
        EXPECT_FALSE(retimers().takeLockLost(1, 3));
        // This records the good state; the poll after the registers change is what turns the
        // difference into a loss.
        retimers().updateStatus();
        retimers().write(1, 1, 0);
        retimers().write(1, 2, 0x40);
        retimers().pollChannelStatus(1);
        EXPECT_TRUE(retimers().takeLockLost(1, 3));
        // Taking a loss clears it, so each loss is reported to one caller only.
        EXPECT_FALSE(retimers().takeLockLost(1, 3)) << "it was taken";
        EXPECT_FALSE(retimers().takeSignalLost(1, 3));
        EXPECT_FALSE(retimers().takeLockLost(0, 3) || retimers().takeLockLost(2, 0));
        EXPECT_EQ(status(), (std::vector<int>{1, 1, 0, 1, 1, 0, 1}));
    });
}

TEST_F(Retimers, ShowTheirEyesAndRegisters) {
    run_ready([] {
        retimers().write(0, 0x29, 0x40);
        retimers().write(0, 0x11, 0xE0);
        retimers().eomEyeMap(0, 1);
        const std::string row = std::string(64, '#') + "\n";
        EXPECT_TRUE(
            lines().starts_with("EOM Voltage Setting = +-300mV (0x29 = 40)\n"
                                "EOM Voltage Range = +-400mV (0x11 = e0)\n" +
                                row + row));
        // Drawing the map must leave the voltage range register as it was found.
        EXPECT_EQ(retimers().read(0, 0x11), 0xE0);
        clear_console();
        retimers().dumpRegisters(0, 1);
        EXPECT_TRUE(
            lines().starts_with("\n----------------------------------------\n"
                                " DS100DF410 Register Dump: IDX=0 CH=1\n"
                                "----------------------------------------\n"
                                "Register 0x00 = 0x00\n"));
        EXPECT_TRUE(lines().ends_with("Register 0x75 = 0x00\n"));
    });
}

}  // namespace mv

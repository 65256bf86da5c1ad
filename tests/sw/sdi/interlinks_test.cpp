/*
 * Checks how the links between the two FPGA banks are aligned and switched on. A rule on the
 * simulated registers plays the far end: a request written by the code under test raises the
 * matching status bits, which the code can then read. The tests cover links that come up on
 * request, one that stays down, and a card with a single bank.
 */
#include "sw/sdi/interlinks.h"

#include "board/fpga/fpga.h"
#include "tests/support/hardware_test.h"
#include "zyk/clock.h"

namespace mv {

using board::RuleRegisters;

class Interlinks : public HardwareTest {
  protected:
    enum : u32 { VIDEO = 16, REGISTERS = 17, STREAMS = 38, REQUEST = 53, AUDIO = 225 };

    // The links of a bank are down until they are asked to align. Of the video links there are six.
    static void take_down(u32 bank) {
        RuleRegisters& registers = board::fpga_registers(bank);
        for (const u32 status : {VIDEO, REGISTERS, STREAMS, AUDIO}) registers.show(status, 0);
        // Each request ORs its bits into the status, so links asked for one by one add up. Bits 0
        // to 5 raise the video links, bit 6 the register link and bit 8 the audio link; STREAMS
        // has no request bit.
        registers.add({{REQUEST, 0, [](RuleRegisters& r, uint32_t, uint64_t bits) {
                            r.show(VIDEO, r.shown(VIDEO) | (bits & 0x3F));
                            r.show(REGISTERS, r.shown(REGISTERS) | (bits >> 6 & 1));
                            r.show(AUDIO, r.shown(AUDIO) | (bits >> 8 & 1));
                        }}});
    }
};

TEST_F(Interlinks, AreAlignedAndSwitchedOn) {
    card.product = 8;
    run_ready([] {
        EXPECT_EQ(hw_num_interlink_channels(), 8u);
        take_down(0);
        // This value must come back in the console as the SC link's BOT error, 0012.
        board::fpga_registers(1).show(182, 0x12);
        const std::string written = writes(hw_check_interlinks);
        // Whatever is written before the first request is cut off. Then each link gets a pulse of
        // its own, the register link (0x40) first and the audio link (0x100) last, and registers
        // 50, 52, 51 and 98 are switched on at the end in both banks.
        EXPECT_EQ(written.substr(written.find("0:53")),
                  "0:53=0x40 0:53=0 0:53=1 0:53=0 0:53=2 0:53=0 0:53=4 0:53=0 0:53=8 0:53=0 0:53=0x10 0:53=0 "
                  "0:53=0x20 0:53=0 0:53=0x100 0:53=0 "
                  "1:58=0xff 1:56=1 1:57=0xf 1:99=1 1:58=0 1:56=0 1:57=0 1:99=0 "
                  "0:58=0xff 0:56=1 0:57=0xf 0:99=1 0:58=0 0:56=0 0:57=0 0:99=0 1:53=0 0:53=0 "
                  "1:50=0xfff 0:50=0xfff 0:52=0xf 1:52=0xf 0:51=1 1:51=1 0:98=1 1:98=1");
        EXPECT_TRUE(lines().starts_with(" REG Link BOT Status : ffffffff\n REG Link TOP Status : 0000\n"));
        EXPECT_NE(lines().find(" AUD Link TOP Status : 0000\nre-aligning TOP REG Link\n"
                               "re-aligning TOP VID Link 0\nre-aligning TOP VID Link 1\n"),
                  std::string::npos);
        EXPECT_NE(lines().find(" SC  Link TOP Status : 003f\n"), std::string::npos);
        EXPECT_NE(lines().find("SC  Link BOT Error  : 0012\n"), std::string::npos);
    });
}

TEST_F(Interlinks, ThatStayDownAreGivenUp) {
    run_ready([] {
        // No rule answers requests here, so the status stays 0 and the wait has to end by itself.
        board::fpga_registers(1).show(REGISTERS, 0);
        const u64 start = uptime_ms();
        hw_check_interlinks();
        EXPECT_LT(uptime_ms() - start, 3000u);
        EXPECT_TRUE(printed("not aligned: BOT REG Link"));
        EXPECT_EQ(board::fpga_registers(1).written(50), 0xFFFu) << "the others are switched on";
    });
}

TEST_F(Interlinks, DoNotExistOnOneBank) {
    card.product = 10;
    run_ready([] {
        // The links are down, so the empty log comes from the single bank and not from links that
        // were already aligned.
        take_down(0);
        EXPECT_EQ(writes(hw_check_interlinks), "");
    });
}

}  // namespace mv

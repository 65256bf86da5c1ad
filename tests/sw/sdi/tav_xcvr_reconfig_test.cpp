/*
 * Checks how the transceivers of the simulated FPGAs are mapped to ports and then set.
 * Initialisation asks the FPGA which transceiver carries which port and prints the map with its
 * logical channels; later calls address a controller through those channels, so init has to come
 * first. The tests judge the result by the console text, by the recorded register writes and, for
 * eye scans, by the simulated time as well.
 */
#include "sw/sdi/tav_xcvr_reconfig.h"

#include "board/fpga/fpga.h"
#include "sw/cardinfo.h"
#include "tests/support/hardware_test.h"
#include "tools/patterns.h"
#include "zyk/clock.h"

namespace mv {

class Transceivers : public HardwareTest {
  protected:
    static TavXcvrReconfig& xcvr() { return TavXcvrReconfig_instance(); }
    void run_initialised(Body body) {
        run_ready([&] {
            xcvr().init(cardinfo_inputs_per_bank());
            body();
        });
    }
    // The words of the controllers that a call writes: "1:8=2 1:0x10008=5" are word 8 of the first and of the
    // second one in bank 1.
    static std::string words(const Body& call) {
        // Registers 29 and 30 are dropped wherever they occur, so the expected strings hold just
        // the controller traffic. If nothing else was written, find_last_not_of gives npos, npos +
        // 1 wraps to 0, and the result is the empty string.
        const std::string port = tools::replaced(writes(call), "[01]:(29|30)=\\S* ?", "");
        return port.substr(0, port.find_last_not_of(' ') + 1);
    }
};

TEST_F(Transceivers, CarryThePortsThatTheFpgaNames) {
    run_initialised([] {
        // The hexadecimal word is the packed form of the counts before it: from bit 8 upwards, one
        // byte each, 0x0c is x=12, 0x05 is i=5, 0x02 is st=2 and 0x12 is sr=18. The top byte holds
        // dp4t.
        for (const char* line :
             {"ch num x=12 i=5 st=2 sr=18 dp4t=0 0x0000001202050c00\n", "MGT[11] = XGE[11]\n",
              "MGT[12] = SDI RX[0] SDI TX[0]\n", "MGT[17] = SDI RX[5] \nMGT[18] = PCIE[4]\n",
              "MGT[35] = ICON[4]\nXGE[0] gxb=0 lch=0\nXGE[1] gxb=0 lch=2\n",
              "SDI RX[0] gxb=0 lch=24\nSDI RX[1] gxb=0 lch=27\n", "SDI RX[5] gxb=0 lch=33\n",
              "SDI RX[6] gxb=1 lch=5\n", "SDI TX[0] gxb=0 pma_lch=25 pll_lch=26\n",
              "ICON[4] gxb=1 lch=25\nPMA Rx EQ settings SDI 1 [0,0]\n"})
            EXPECT_NE(lines().find(line), std::string::npos) << line;
    });
}

// An FPGA that answers from a list of queries.
static void answer_from_list(board::RuleRegisters& bank, uint32_t, uint64_t query) {
    static constexpr struct {
        // A query is the port with the kind above bit 6, so SDI RX[1], kind 3, is asked for as 1 |
        // 3 << 6 = 193. The transceiver goes into the low byte of the answer. A query that matches
        // no row leaves the previous answer in register 223.
        uint64_t kind, port, transceiver;
    } ports[] = {{0, 0, 0}, {2, 0, 18}, {3, 0, 1}, {3, 1, 2}, {6, 0, 1}, {6, 1, 19}};
    for (const auto& p : ports)
        if (query == (p.port | p.kind << 6))
            bank.show(223, uint64_t(2) << 56 | 0x02'01'00'01'00 | p.transceiver);
}

TEST_F(Transceivers, OfAnyKindCountInTheOrderOfTheirPlaces) {
    run_ready([] {
        board::fpga_registers(0).add(
            {{95, 0, answer_from_list}, {223, uint64_t(2) << 56 | 0x02'01'00'01'00}});
        xcvr().init(1);
        // SDI RX[1] lands on lch=8 because XGE[0] takes 0 and 1, SDI RX[0] takes 2, and 3 to 7 go
        // to the DPx4 transmitter that shares MGT[1].
        for (const char* line :
             {"ch num x=1 i=0 st=1 sr=2 dp4t=2 0x0200000201000100\n"
              "MGT[0] = XGE[0]\nMGT[1] = SDI RX[0] DPx4 TX[0]\nMGT[2] = SDI RX[1] \nMGT[3] = -\n",
              "MGT[18] = SDI TX[0]\nMGT[19] = DPx4 TX[1]\n",
              "SDI RX[0] gxb=0 lch=2\nSDI RX[1] gxb=0 lch=8\nSDI TX[0] gxb=1 pma_lch=5 pll_lch=6\n"})
            EXPECT_NE(lines().find(line), std::string::npos) << line << "not in\n" << lines();
        // After init(1) a bank has one input, so input 1 is the first of bank 1, and the 2 written
        // to word 56 is the logical channel of SDI RX[0].
        EXPECT_EQ(words([] { xcvr().reconfigureStandard(1, 1); }).substr(0, 6), "1:56=2")
            << "one a bank is used";
    });
}

TEST_F(Transceivers, OfThirtyTwoInputsFitOneBank) {
    // The product has to be chosen before the card is made ready, since the number of inputs per
    // bank is taken from it.
    card.product = 2;
    run_initialised([] {
        EXPECT_TRUE(printed("SDI RX[31] gxb=1 lch=20"));
        EXPECT_EQ(words([] { xcvr().setIconRxEq(0, 10, 4); }), "") << "there are no interlinks";
    });
}

TEST_F(Transceivers, ThatDoNotExistStopTheCard) {
    expect_panic("abort", [] {
        make_ready();
        // The byte from bit 32 is the sr count, here 19.
        board::fpga_registers(0).add({{223, uint64_t(19) << 32}});
        xcvr().init(18);
    });
    EXPECT_TRUE(printed("assertion \"mgt < NUM_MGT_TOTAL\" failed"));
}

TEST_F(Transceivers, AreSetThroughTheControllerOfTheirBank) {
    run_initialised([] {
        clear_console();
        // The calls use card-wide numbers. Data port 13 is 12 + 1, port 1 of bank 1 with logical
        // channel 2; input 24 is 18 + 6, which sits on the second controller as channel 5. For
        // these two, command 1 in word 10 follows a data word, and command 2 then goes to the same
        // offsets without one. Output 3 uses channel 0x1d = 29, two above SDI RX[1], just as the
        // pll_lch 26 of SDI TX[0] is two above SDI RX[0].
        const struct {
            const char* name;
            void (*call)();
            const char* words;
        } cases[] = {
            {"data port", [] { xcvr().setXgeRxEq(13, 10, 4); },
             "1:8=2 1:11=0x11 1:12=0xa 1:10=1 1:8=2 1:11=0x10 1:12=4 1:10=1 "
             "1:8=2 1:11=0x11 1:10=2 1:8=2 1:11=0x10 1:10=2"},
            {"input", [] { xcvr().setSdiRxEq(24, 11, 3); },
             "1:0x10008=5 1:0x1000b=0x11 1:0x1000c=0xb 1:0x1000a=1 1:0x10008=5 1:0x1000b=0x10 1:0x1000c=3 "
             "1:0x1000a=1 1:0x10008=5 1:0x1000b=0x11 1:0x1000a=2 1:0x10008=5 1:0x1000b=0x10 1:0x1000a=2"},
            {"12 Gb/s", [] { xcvr().reconfigureStandard(1, 4); },
             "0:56=0x1b 0:58=4 0:59=0xc 0:60=0xb000 0:58=5 0:56=0x1b 0:58=4 0:59=0x16 0:60=0x696 0:58=5 "
             "0:56=0x1b 0:58=4 0:59=0x1b 0:60=0x8181 0:58=5 0:56=0x1b 0:58=4 0:59=0x1d 0:60=0x1377 0:58=5 "
             "0:56=0x1b 0:58=4 0:59=0x30 0:60=0x1800 0:58=5"},
            {"no such rate", [] { xcvr().reconfigureStandard(1, 5); }, ""},
            {"transmitter", [] { xcvr().resetChannel(3); }, "1:48=0x1d 1:51=0 1:52=1 1:50=1"},
        };
        for (const auto& c : cases) EXPECT_EQ(words(c.call), c.words) << c.name;
        EXPECT_EQ(lines(), "");

        // 0x3A is word 58, which took the commands 4 and 5 above. While it reads 0x300 the steps
        // of the sequence fail and the message repeats; 1 and 27 in it are the input and its
        // logical channel. For the transmitter the word is 0x32, which is 50.
        board::fpga_modules(0).show(0x3A, 0x300);
        xcvr().reconfigureStandard(1, 0);
        EXPECT_TRUE(lines().starts_with("Critical ERROR: Reconfiguration [0][1][27] FAILED!!!\nCritical"));
        clear_console();
        board::fpga_modules(0).show(0x32, 0x100);
        xcvr().resetChannel(0);
        EXPECT_EQ(lines(), "Critical ERROR: Reconfiguration FAILED!!!\n");
    });
}

TEST_F(Transceivers, ShowTheEyesOfTheirPorts) {
    run_initialised([] {
        clear_console();
        const u64 start = uptime_ms();
        xcvr().iconCheckEye(2, 40, 32, 64);
        // The eye printed below has two columns and two rows, hence four points, and at least 40
        // ms must pass for each.
        EXPECT_GE(uptime_ms(), start + 4 * 40);
        EXPECT_TRUE(lines().starts_with("..\n##63\n##01\nSuperimposed Eye\n#63\n#01\n")) << lines();
        clear_console();
        xcvr().sdiCheckEye(30, 1, 32, 64);
        EXPECT_TRUE(lines().starts_with("..\n..63\n..01\nSuperimposed Eye\n.63\n.01\n")) << lines();
        EXPECT_EQ(xcvr().getEyeRateBand(11), 2u) << "of the port that was last";
        clear_console();
        // Both scans print to one console: the text must start with the eye of port 13, and the
        // ##63 has to come from port 14.
        board::fpga_registers(1).show(0x20800, 6);  // port 13 has no link
        xcvr().CheckEye(13, 1, 32, 64);
        xcvr().CheckEye(14, 1, 32, 64);
        EXPECT_TRUE(lines().starts_with("..\n..63\n")) << lines();
        EXPECT_TRUE(printed("##63"));
    });
}

}  // namespace mv

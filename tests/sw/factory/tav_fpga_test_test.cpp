/*
 * Runs the factory tests on simulated cards, first healthy ones of many products, then cards with
 * faults, and compares the console text and the registers written. Faults are put in with show or
 * store on an FPGA's registers and modules, or in the bytes of an I2C chip, and have to appear in
 * the report under the right port, link or input.
 */
#include "board/chips/i2c_slaves.h"
#include "board/chips/pci/pci_tree.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/outputs/fpga_encoders.h"
#include "board/fpga/outputs/output_plls.h"
#include "board/fpga/spartan.h"
#include "bsp/pci/pcie_switch.h"
#include "tests/support/serial_test.h"
#include "tests/support/threads.h"
#include "tests/sw/factory/factory_card.h"

namespace mv {
namespace {

using board::fpga_modules;

// On product 5, which has 12 data ports a bank.
constexpr u32 generator(u32 port) { return (0x33 + port) << 16; }
// The module number is in the upper half and the register in the lower. Checkers follow the 12
// generators, so checker(2) is (0x33 + 14) << 16 = 0x410000 and checker(2) + 5 is its register 5.
constexpr u32 checker(u32 port) { return generator(12 + port); }

#define EXPECT_HAS(text, part) EXPECT_PRED_FORMAT2(testing::IsSubstring, part, text)

// ---- The set-up and the whole sequence

class HealthyCard : public FactoryCard, public testing::WithParamInterface<u32> {};
// Product 3 is not listed, because StrangeCard expects its set-up to stop.
INSTANTIATE_TEST_SUITE_P(, HealthyCard,
                         testing::Values(2, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 19, 20));

TEST_P(HealthyCard, PassesTheAutomatedSequence) {
    card.product = GetParam();
    run_set_up([&] {
        start_serial_ports();
        // Typed ahead, so that the prompts of the six output settings find an Enter waiting.
        type(std::string(8, '\r'));
        const std::string text = output([] {
            fpga_test_automated(ROUNDS, MEMORY_K);
            sleep_s(1);
        });
        // With its exclamation mark, "detected!" does not match the line "No XGE ports detected on
        // this build", which is printed where there are no data ports to test.
        for (const char* bad : {"ERROR", "FAIL", "failed", "detected!"})
            EXPECT_EQ(count(bad, text), 0u) << text;
        const board::FpgaDesign& design = board::fpga_design();
        const u32 banks = design.banks, interrupts = 3 * banks;
        EXPECT_EQ(count("ls ", text), 6 * banks * design.data_ports);
        EXPECT_EQ(count("| Pass\n", text), 2 * banks * std::min(design.inputs, 18u));
        EXPECT_EQ(count("Not tested: inputs 19 to 32 of each FPGA\n", text), design.inputs > 18 ? 2u : 0u);
        EXPECT_EQ(count("Testing IRQ", text), interrupts);
        // The port test needs data ports and the interlink test a second bank. On product 5 the
        // sum is 3 link tests, 2 memories, 6 interrupts and the line that ends the interrupt test,
        // 12 in all.
        const u32 links = (design.data_ports ? 2 : 1) + (banks > 1);
        EXPECT_EQ(count("DONE\n", text), links + banks + interrupts + 1) << text;
        EXPECT_EQ(count("Setting output SDI to ", text), 6u);
        EXPECT_TRUE(
            text.ends_with("Setting output SDI to 720p50. Press enter to continue\n\nAll Tests Complete.\n"))
            << text;
    });
}

TEST_F(FactoryCard, IsSetUpToSendPatternsAndPictures) {
    run_loaded([] {
        const std::string text = output(init_fpga_test);
        EXPECT_HAS(text,
                   "Testing 12 XGE ports per FPGA.\nTesting 5 IC ports per FPGA.\nTesting 18 SDI-RX ports "
                   "per FPGA.\n"
                   "Testing 2 SDI-TX ports per FPGA.\nInitializing SDI Transmitters...");
        EXPECT_TRUE(text.ends_with("\nDone\n"));
        // Each channel has its own 32 registers from 0x200 on; 11 is the last of the 12.
        EXPECT_EQ(fpga_registers(1).written(0x200 + 32 * 11), 0x010004D2'EF000001u);
        EXPECT_EQ(fpga_registers(1).written(0x204 + 32 * 11), 0xFFFu) << "all channels send";
        // Byte 26 is behind 14 bytes of Ethernet and 12 of IPv4 header, so these are both
        // addresses, both UDP ports and the UDP length, 0x53C = 1340. The size is passed because
        // the zero bytes would end the string.
        EXPECT_EQ(board::encapsulator_header(1, 11, 11).substr(26, 14),
                  std::string("\xC0\xA8\0\1\xEF\0\0\1\x04\xD2\x04\xD2\x05\x3C", 14));
        for (const u32 module : {generator(11), checker(11)}) {
            EXPECT_EQ(fpga_modules(1).written(module), 1u);
            EXPECT_EQ(fpga_modules(1).written(module + 1), 8u);
        }
        EXPECT_NEAR(board::output_pll_hz(1, 0), 74.25e6, 1);
    });
}

// One set-up that has to be refused: what a register reads on each FPGA, and the assertion that
// stops it. PrintTo gives a readable parameter, such as 5_46.
struct Mismatch {
    u32 product, reg;
    u64 first, second;
    const char* expression;
    friend void PrintTo(const Mismatch& m, std::ostream* out) { *out << m.product << '_' << m.reg; }
};
class StrangeCard : public FactoryCard, public testing::WithParamInterface<Mismatch> {};
// Equal counts can be refused as well: 16 is not below 16, and product 3 stops although both FPGAs
// agree. In register 48 the upper half counts transmitters and the lower receivers, so 0x20012 is
// 2 and 18.
INSTANTIATE_TEST_SUITE_P(, StrangeCard,
                         testing::Values(Mismatch{3, 46, 2, 2, "0"},
                                         Mismatch{5, 46, 12, 11, "_n_xge_xcvr == test"},
                                         Mismatch{8, 47, 16, 16, "_n_ic_xcvr < 16"},
                                         Mismatch{8, 48, 0x20012, 0x10012, "_n_sditx_xcvr == test"}));

TEST_P(StrangeCard, IsNotSetUp) {
    const Mismatch m = GetParam();
    card.product = m.product;
    expect_panic("abort", [&] {
        load();
        fpga_registers(0).show(m.reg, m.first);
        fpga_registers(1).show(m.reg, m.second);
        init_fpga_test();
    });
    EXPECT_HAS(lines(), std::string("assertion \"") + m.expression + "\" failed");
    EXPECT_HAS(lines(), "function \"init_fpga_test\"");
}

TEST_F(FactoryCard, HasItsOwnWiringOnProduct2) {
    card.product = 2;
    run_set_up([] {
        // A reference, so each pass of the loop sees the chip's present bytes. The expected 4 + 2
        // - ports is channel 5 for ports 1 and channel 4 for ports 2.
        const auto& transmitters = static_cast<board::RegisterFile*>(board::i2c_slave(2, 0x32))->bytes;
        for (const u32 ports : {1, 2}) {
            fpga_test_set_retimer_rate(1, 1, 0, ports);
            EXPECT_EQ(transmitters[0xFF], 4 + 2 - ports) << "the channel of the last port";
        }
    });
}

TEST_F(FactoryCard, TestsNothingThatIsNotSetUp) {
    run_loaded([] {
        const std::string bypass = "No XGE ports detected on this build. Bypassing test\n";
        EXPECT_EQ(output(fpga_test_xge), "Running XGE test.....\n" + bypass);
        EXPECT_EQ(output([] { fpga_test_xge_port_status(1, 1); }), bypass);
        EXPECT_EQ(writes([] { fpga_test_set_retimer_rate(1, 1, 1, 4); }), "");
        const u32 link = pex8624_i2c_read(2, 0, 0x78);
        EXPECT_EQ(output(fpga_test_interrupts), "Running FPGA interrupt tests.....\nFAILED!\n");
        EXPECT_EQ(pex8624_i2c_read(2, 0, 0x78), link) << "the I2C bus keeps its interrupt";
    });
}

// ---- Faults

TEST_F(FactoryCard, FindsASilentInterrupt) {
    card.product = 8;
    run_set_up([] {
        // Each FPGA has three interrupts, so bit 1 of FPGA 1 is IRQ 3 + 1 + 1 = 5.
        test_design_faults(1).silent_interrupts = 2;
        EXPECT_EQ(output(fpga_test_interrupts),
                  "Running FPGA interrupt tests.....\nTesting IRQ 1.....DONE\nTesting IRQ 2.....DONE\n"
                  "Testing IRQ 3.....DONE\nTesting IRQ 4.....DONE\nTesting IRQ 5.....FAILED!\n"
                  "Testing IRQ 6.....DONE\nDONE\n");
        EXPECT_EQ(fpga_registers(1).written(33), 7u);
    });
}

TEST_F(FactoryCard, FindsBadPciExpressLinks) {
    run_loaded([] {
        const auto report = [] { return output([] { fpga_test_pcie(3); }); };
        const std::string running = "Running PCIe test.....";
        EXPECT_TRUE(report().ends_with("DONE\n"));
        fpga_registers(1).add({{0, 1}});
        const std::string mismatch = "ERROR!\nPCIe data test failed for FPGA[2]!\n";
        EXPECT_EQ(report(), running + mismatch + mismatch);
        // In the upper half of 0x78, read as a PCI Express link status, 0x2011 is one lane, 0x2041
        // is four, and 0x0041 lacks the link active bit 13. The mismatch rule added above still
        // stands, so its absence from these two reports shows that a bad link ends the test before
        // data is compared.
        board::pcie_switch_port(1).set_config(0x78, 0x20110000);
        EXPECT_EQ(report(), running + "ERROR!\nFPGA[2] PCIe Link Fault (link is not at optimal speed)!\n");
        board::pcie_switch_port(1).set_config(0x78, 0x20410000);
        board::pcie_switch_port(0).set_config(0x78, 0x00410000);
        EXPECT_EQ(report(), running + "ERROR!\nFPGA[1] PCIe Link Down!\n");
    });
}

TEST_F(FactoryCard, ReportsInterlinkCountsWhenTheyGrow) {
    card.product = 8;
    run_set_up([] {
        // Grows at every second read: five passes see 0, 1, 1, 2, 2, so only passes 1 and 3 find a
        // higher count and report it.
        const auto grow = [](board::RuleRegisters& bank, u32 index) {
            static u32 reads;
            bank.show(index, ++reads / 2);
        };
        fpga_registers(1).add({{27, 0, nullptr, grow}});
        // The bits from 16 on hold 7 transmit errors and those from 34 on 200 counter test errors,
        // both of link 0.
        fpga_registers(0).show(20, u64(200) << 34 | 7 << 16);
        fpga_registers(0).show(36, 1);  // of a ninth link, which this card lacks
        std::string text = output([] { fpga_test_interlinks(5); });
        EXPECT_EQ(text.substr(text.find("Running")),
                  "Running FPGA interlink test....."
                  "ERROR! [pass=0]\nTx errors detected! [bank=0 mgt=0 cnt=7]\n"
                  "ERROR! [pass=0]\nCounter Test CC errors detected! [bank=0 mgt=0 cnt=200]\n"
                  "ERROR! [pass=1]\nDisperity errors detected! [bank=1 mgt=7 cnt=1]\n"
                  "ERROR! [pass=3]\nDisperity errors detected! [bank=1 mgt=7 cnt=2]\nDONE\n");
        // Register 22 belongs to link 2. A missing lock is reported in each of the five passes,
        // unlike a count that stands still.
        fpga_registers(1).show(22, u64(1) << 32);
        EXPECT_EQ(count("PLL not locked! [bank=1 mgt=2]\n", output([] { fpga_test_interlinks(5); })), 5u);
    });
}

TEST_F(FactoryCard, TellsTheFaultsOfTheDataPortsApart) {
    run_set_up([] {
        fpga_registers(1).show(0x200 + 32 * 3, 0x14);  // 8B has no link in the first pass,
        fpga_modules(0).store(generator(1), 0);        // 1B sends nothing in it,
        // The faults change while the test runs. After 30 s port 2A gets errors, and after 30 + 78
        // = 108 s the link of 8B and the generator of 1B work again, so that the second pass finds
        // no link or lock error.
        start_thread("faults", 10, [] {                // 2A has errors
            sleep_s(30);
            fpga_registers(0).show(0x201 + 32 * 2, 5 << 16 | 3);
            fpga_modules(0).show(checker(2) + 5, 9);
            sleep_s(78);
            fpga_registers(1).show(0x200 + 32 * 3, 1);
            fpga_modules(0).store(generator(1), 1);
        });
        static_cast<board::RegisterFile*>(board::i2c_slave(2, 0x30))->bytes[1] = 0x10;  // receivers lose lock
        const std::string text = output(fpga_test_xge);
        EXPECT_HAS(text, "ls 1 3 15 20\nERROR (1)!\nPort[8B] link error! Status = 0x4\n");
        EXPECT_HAS(text, "ls 0 1 1 1\nERROR (1)!\n0 64 0\nPort[1B] Can not lock! \n");
        EXPECT_HAS(
            text,
            "Port[1B] errors detected!\nPHY error count = 0\nCRC error count = 0\nUnlocked count = 20\n"
            "No Data count = 20\n");
        EXPECT_HAS(
            text,
            "\n\n-----------------------------------\nPort[2A] errors detected!\nPHY error count = 3\n"
            "CRC error count = 5\nUnlocked count = 0\nNo Data count = 0\nPattern error count = 9\n"
            "DS100 RX CDR loss count = 20\nDS100 TX CDR loss count = 0\nDS100 RX signal loss count = 0\n"
            "DS100 TX signal loss count = 0\n-----------------------------------\nPass 2ls 0 0 0 1\n");
        EXPECT_EQ(count("ERROR", text), 2u);
        EXPECT_EQ(count("errors detected", text), 2u);
    });
}

TEST_F(FactoryCard, ShowsTheStatusOfOnePort) {
    run_set_up([] {
        // Port 9 is 8 * 1 + 1, connector 1 of FPGA 1, and the second argument picks its B half, so
        // index 3 and name 8B. Number 6 is absent because an FPGA here has six connectors, 0 to 5,
        // and 16 would need a third FPGA.
        const auto status = [](u32 port) { return output([=] { fpga_test_xge_port_status(port, 1); }); };
        fpga_registers(1).show(0x201 + 32 * 3, 5 << 16 | 3);
        // Register 6 is the upper half of the pattern error count, so 1 there reads as 1 << 32.
        fpga_modules(1).show(checker(3) + 6, 1);
        EXPECT_EQ(status(9),
                  "Port[8B] PHY error count = 3\nPort[8B] CRC error count = 5\n"
                  "Port[8B] Pattern detect error count = 4294967296\n");
        EXPECT_EQ(count(" = 0\n", status(9)), 3u);
        fpga_modules(1).store(generator(3), 0);
        EXPECT_TRUE(status(9).ends_with("= 0\nPort[8B] Unlocked (0)!\n"));
        fpga_modules(1).show(checker(3), 2);
        EXPECT_TRUE(status(9).ends_with("= 0\nPort[8B] No data received.\n"));
        for (const u32 absent : {6, 16}) EXPECT_EQ(status(absent), "Invalid parameters\n");
    });
}

TEST_F(FactoryCard, ListsTheSdiInputsThatFail) {
    card.product = 11;  // 16 of each bank's 18 have a connector
    run_loaded([] {
        // Has to come before init_fpga_test, which reads it. With 16 connectors a bank, FPGA 1
        // starts at input 17, and the 17th receiver of FPGA 0, cleared below, must not show: 32
        // inputs less 2 bad ones leave 30.
        for (const u32 bank : {0, 1}) fpga_registers(bank).show(48, 0x20012);
        init_fpga_test();
        fpga_registers(1).show(49, u64(2) << 32);
        fpga_registers(1).show(50, u64(1) << 32 | 40000u << 16 | 2);
        fpga_registers(0).show(49 + 16, 0);
        const std::string text = output([] { fpga_test_sdi_inputs(SDI_IN_3G, 18); });
        EXPECT_HAS(text, "\n\t Input | CDR Clock | TRS | TRS Errors | CRC Errors | RESULT\n");
        EXPECT_HAS(text,
                   "\t    16 |         Y |   Y |          0 |          0 | Pass\n"
                   "\t    17 |         N |   N |          0 |          0 | FAIL!\n"
                   "\t    18 |         Y |   Y |          2 |      40000 | FAIL!\n");
        EXPECT_EQ(count("Pass", text), 30u);
        EXPECT_EQ(fpga_registers(1).written(32), 0333333333333333333u);
    });
}

// ---- Settings

TEST_F(FactoryCard, SetsWhatTheOutputsSend) {
    run_set_up([] {
        // The last row expects the registers of the third, as a refused call leaves them alone.
        const struct {
            u32 video, frames, pattern, clock_mode, format;
            u64 timing;
        } cases[] = {
            {0, 0, 0, 1, 0x00, 0xA'01004B84},
            {1, 1, 1, 0, 0x09, 0xA'0180CA89},
            {3, 9, 3, 1, 0x1F, 0xA'0180C9CE},
            {4, 1, 0, 1, 0x1F, 0xA'0180C9CE},  // refused
        };
        for (const auto& c : cases) {
            EXPECT_EQ(output([&] { fpga_test_set_sdi_output(c.video, c.frames, c.pattern); }),
                      c.video > 3 ? "Invalid parameters\n" : "");
            EXPECT_EQ(board::spartan().written(56), c.clock_mode);
            EXPECT_EQ(fpga_registers(1).written(27), c.format);
            EXPECT_EQ(fpga_registers(1).written(31), c.timing);
        }
        // A field's number is in the bits from 59 on: 0x1000000000000438 is field 2 with 0x438 =
        // 1080, and 0xd8 and 0xe0 at the top are fields 27 and 28.
        const std::string raster = writes([] { fpga_test_setup_raster(1, 2); });
        EXPECT_EQ(count("1:30=", raster), 26u);
        // The first and third field of the first round, the last two of the second.
        for (const char* word : {"0x465", "0x1000000000000438", "0xd800000000000225", "0xe00000000000003b"})
            EXPECT_HAS(raster, std::string("1:30=") + word);
    });
}

TEST_F(FactoryCard, SetsLoopbacksAndRatesOfThePorts) {
    run_set_up([] {
        fpga_test_line_loopback(8 + 5, 1, 1);
        EXPECT_EQ(fpga_modules(1).written(1 << 16 | 8), 15 + 2 * 3u);
        EXPECT_EQ(fpga_modules(1).written(1 << 16 | 12), 1u);

        const auto& receivers = static_cast<board::RegisterFile*>(board::i2c_slave(2, 0x30))->bytes;
        // The third argument picks the chip, 1 for receivers and 0 for transmitters. The second
        // picks the rate: 1 leaves 0x57 in register 0x60, 0 leaves 0x90.
        fpga_test_set_retimer_rate(1, 1, 1, 2);
        EXPECT_EQ(receivers[0xFF], 4 + 2) << "the channel of port 1B";
        EXPECT_EQ(receivers[0x60], 0x57);
        fpga_test_set_retimer_rate(1, 0, 1, 1000);
        EXPECT_EQ(receivers[0x60], 0x90);
    });
}

}  // namespace
}  // namespace mv

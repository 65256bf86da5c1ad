/*
 * Starts the FPGAs of a simulated card and checks the register writes, the console text and the
 * assertions that follow. In the logs of writes, S: marks a word of the Spartan and a leading
 * digit the FPGA bank. The failure tests power the card, spoil one thing and then expect the
 * start-up to abort, while the others run on a working card and go on to read registers through
 * the FPGAs that came up.
 */
#include "sw/sdi/fpga/fpga_start.h"

#include "board/chips/pci/pci_tree.h"
#include "board/fpga/fpga.h"
#include "sw/fpga_reg_if.h"
#include "tests/sw/sdi/fpga_images.h"

namespace mv {

class FpgaStart : public FpgaImages {
  protected:
    // The start-up must give up with this assertion, and say before it why.
    void expect_failure(const std::string& assertion, const std::string& message, Body damage) {
        // The damage must come between power_on and fpga_init, so that the start-up meets a
        // powered but spoilt card. The console is searched after the abort has been caught.
        expect_panic("abort", [&] {
            power_on();
            damage();
            fpga_init();
        });
        EXPECT_TRUE(printed("assertion \"" + assertion + "\" failed")) << lines();
        EXPECT_TRUE(printed(message)) << lines();
    }
};

struct Product {
    unsigned code, banks;
    const char* load;  // how it begins
};
// PrintToStringParamName makes the test names from this text, so the codes must differ between the
// products.
static void PrintTo(const Product& p, std::ostream* out) { *out << p.code; }
class FpgaStartOf : public FpgaStart, public testing::WithParamInterface<Product> {};
INSTANTIATE_TEST_SUITE_P(Product, FpgaStartOf,
                         testing::Values(Product{5, 2, "S:11=0 S:11=3 S:10=0x40506ff "},
                                         Product{10, 1, "S:11=2 S:11=3 S:8=0x40506ff "},
                                         Product{7, 1, "S:11=1 S:11=3 S:9=0x40506ff "}),
                         testing::PrintToStringParamName());

TEST_P(FpgaStartOf, BringsItsBanksUp) {
    const Product product = GetParam();
    card.product = product.code;
    run_powered([&] {
        EXPECT_EQ(fpga_spartan_init(), 0);
        const std::string written = writes([] { EXPECT_EQ(fpga_init(), 0); });
        // The products differ in how the log begins and share its end; what lies between is not
        // compared.
        EXPECT_TRUE(written.starts_with(product.load)) << written;
        EXPECT_TRUE(written.ends_with(" S:80=0xf S:81=0xf C:6=1 C:6=1 C:6=2 C:6=2")) << written;
        for (u32 bank = 0; bank < product.banks; ++bank) {
            // Bank 0 shows 7 and bank 1 shows 8, so a read that went to the wrong bank would fail.
            board::fpga_registers(bank).show(40, bank + 7);
            EXPECT_EQ(fpga_read({bank, 40}), bank + 7);
        }
        EXPECT_TRUE(
            lines().ends_with("FPGA build date: 2025-3-14 build time: 9:26:53\nSpartan Version: 17\n"));
    });
}

TEST_F(FpgaStart, GoesOnWithoutOneFpga) {
    run_powered([] {
        board::fpga(1).set_config(0x18, 0);  // its memory can't be mapped
        EXPECT_EQ(fpga_init(), 0);
        EXPECT_TRUE(printed("error attaching driver for 0x00030000 0x0004 0x1172 0"));
        EXPECT_TRUE(printed("FPGA[1] Missing!"));
        EXPECT_FALSE(printed("FPGA[0] Missing!"));
        board::fpga_registers(0).show(40, 7);
        EXPECT_EQ(fpga_read({0, 40}), 7u);
    });
}

TEST_F(FpgaStart, NeedsOneFpga) {
    expect_failure("fpga_detection_fail", "FPGA[0] Missing!", [] {
        // Both banks have to be spoilt, because one missing FPGA is tolerated.
        for (const u32 bank : {0, 1}) board::fpga(bank).set_config(0x10, 0);
    });
}

TEST_F(FpgaStart, NeedsEveryLink) {
    // The port with index 1 is reported as FPGA[2].
    expect_failure("0", "PCIe Link Error!\r\nLink Check Failed for FPGA[2]....",
                   [] { board::pcie_switch_port(1).set_config(0x78, 0x10410000); });
}

TEST_F(FpgaStart, HasNoLinkToAnFpgaWithoutItsImage) {
    expect_failure("0", "FPGA Load status = -1\r\n", [] { put_archive({}); });
}

TEST_F(FpgaStart, NeedsTheSpartan) {
    expect_panic("abort", [] {
        power_on();
        put_archive({{"tav_top", {1, 2}}});
        fpga_spartan_init();
    });
    EXPECT_TRUE(printed("function \"int fpga_spartan_init()\""));
}

TEST_F(FpgaStart, NamesTheMemoriesThatAreDown) {
    run_ready([] {
        // A set bit means a memory that is up. 0x5 has bits 0 and 2 set, so bits 1 and 3 are
        // reported, counted from one, as banks 2 and 4.
        board::fpga_registers(1).show(6, 0x5);
        EXPECT_EQ(fpga_ddr3_check(), 2u);
        EXPECT_EQ(
            lines(),
            "FPGA 2 DDR3 bank 2 failed to initialized...\nFPGA 2 DDR3 bank 4 failed to initialized...\n");
    });
}

}  // namespace mv

/*
 * Checks what the card takes itself to be, from its two sources. The environment gives board,
 * product and serial number, and has to be edited before board_identity_init reads it; a wrong one
 * halts the card. The FPGAs' registers are changed on a card that is ready, and the checks called
 * afterwards either lower the card's counts or judge the FPGA types. Their console text is
 * compared whole, so an additional message fails too.
 */
#include "sw/cardinfo.h"

#include <algorithm>
#include <filesystem>

#include "board/fpga/fpga.h"
#include "board/host/card_folder.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "tests/support/hardware_test.h"
#include "tests/support/host.h"

namespace mv {

// ---- The environment

struct Environment {
    const char* line;  // in place of the usual one; "NAME" alone leaves it out
    const char* panic;
};
static void PrintTo(const Environment& e, std::ostream* out) { *out << e.line; }
class WrongIdentity : public HardwareTest, public testing::WithParamInterface<Environment> {};

TEST_P(WrongIdentity, HaltsTheCard) {
    // Without a "=" find returns npos and substr the whole line, so for "SN" name and line are
    // equal, and nothing is put back below.
    const std::string line = GetParam().line, name = line.substr(0, line.find('='));
    expect_panic(GetParam().panic, [&] {
        auto lines = environment();
        // The "=" belongs to the comparison, so that names that merely begin alike stay.
        std::erase_if(lines, [&](const std::string& l) { return l.starts_with(name + "="); });
        if (line != name) lines.push_back(line);
        set_environment(lines);
        board_identity_init();
    });
}
// "toaster" is no board at all. "processor" gets past that check and fails for not going with
// MV-5, as does MV-1 on the usual board.
INSTANTIATE_TEST_SUITE_P(
    , WrongIdentity,
    testing::Values(
        Environment{"BRD", "WARNING:  BRD NOT SET - HALTING!"},
        Environment{"BRD=toaster", "WARNING:  UNRECOGNIZED BRD \"toaster\" - HALTING!"},
        Environment{"BRD=processor", "WARNING:  UNRECOGNIZED PROD AND/OR BRD MV-5 on processor - HALTING!"},
        Environment{"PROD=MV-1", "WARNING:  UNRECOGNIZED PROD AND/OR BRD MV-1 on multiviewer - HALTING!"},
        Environment{"SN", "WARNING:  SN NOT SET - HALTING!"}));

using CardInfo = HardwareTest;

TEST_F(CardInfo, ComesFromTheEnvironment) {
    run([] {
        auto lines = environment();
        // "12x" counts as 12, since reading stops at the first character that is no digit, and an
        // empty value counts as 0.
        lines.insert(lines.begin(), {"BOOTVER=12x", "BOOTREV="});  // the first ones count
        set_environment(lines);
        board_identity_init();
        EXPECT_EQ(cardinfo_boot_version(), 12u);
        EXPECT_EQ(cardinfo_boot_revision(), 0u);
        EXPECT_STREQ(cardinfo_serial_number(), "000001");
        EXPECT_STREQ(cardinfo_model_name(), "MV-5");
        EXPECT_EQ(cardinfo_board_id(), 5u);
    });
}

TEST_F(CardInfo, TheEnvironmentMayHaveWindowsLineEnds) {
    board::CardOptions edited = card;
    edited.folder = new_folder();
    // Appends a carriage return to every line. Both files have to give the same environment, so it
    // must not end up in the values.
    host("sed 's/$/\\r/' " + board::card_file(card, "environment") + " >" + edited.folder + "/environment");
    EXPECT_EQ(board::card_environment(edited), board::card_environment(card));
    // The fixture's card doesn't use this folder, so the test removes it itself.
    std::filesystem::remove_all(edited.folder);
}

// ---- The FPGAs

class Product : public HardwareTest, public testing::WithParamInterface<unsigned> {};

TEST_P(Product, HasTheFpgasThatItsTableStates) {
    card.product = GetParam();
    run_ready([] {
        fpga_debug_build_check();
        // Has to come before fpga_type_check, which prints the types that it reads. No output
        // means that the FPGAs have what the product's table states.
        EXPECT_EQ(lines(), "");
        EXPECT_TRUE(fpga_type_check());
    });
}
INSTANTIATE_TEST_SUITE_P(, Product,
                         testing::Values(2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 19, 20));

TEST_F(CardInfo, IsLoweredToWhatTheFpgasHave) {
    run_ready([] {
        // These are counts for one bank: 16 inputs in each of two banks make 32. The 6 in register
        // 10 ends up as 4 scalers a bank, 8 in all.
        board::fpga_registers(0).show(9, 16);
        board::fpga_registers(0).show(10, 6);
        board::fpga_registers(0).show(221, 0);
        fpga_debug_build_check();
        EXPECT_EQ(lines(),
                  "FPGA Debug Build Detected!\nNumber of Inputs has been changed to 32\n"
                  "FPGA Debug Build Detected!\nNumber of Scalers has been changed to 8\n"
                  "FPGA Debug Build Detected!\nNumber of Encoders has been changed to 0\n");
        EXPECT_EQ(cardinfo_num_video_inputs(), 32u);
        EXPECT_EQ(cardinfo_inputs_per_bank(), 16u);
        // The kept counts stay at the product's own 36 and 18 when the others are lowered.
        EXPECT_EQ(cardinfo_num_video_inputs_kept(), 36u);
        EXPECT_EQ(cardinfo_inputs_per_bank_kept(), 18u);
        EXPECT_EQ(cardinfo_scalers_per_bank(), 4u);
    });
}

TEST_F(CardInfo, KnowsTheTypesOfItsFpgas) {
    run_ready([] {
        // The cases build on each other: bank 1 keeps its 0xFACE0000 in the second, hence the same
        // lines about FPGA 1. The type is read from the lower half, last byte first, so 0xFACE0106
        // is <6, 1>. Without 0xFACE in the upper half the register counts as not found. A null
        // type is accepted for FPGA 1, but <6, 1> isn't for FPGA 0 on this product.
        const struct {
            u32 bank, type;
            bool accepted;
            const char* text;
        } cases[] = {
            {1, 0xFACE0000, true,
             "FPGA_TYPE: FPGA 0 type read back as <5, 1>.\nFPGA_TYPE: FPGA 1 type read back as <0, 0>.\n"
             "FPGA_TYPE: FPGA 1 is of null type!\n"},
            {0, 0xFACE0106, false,
             "FPGA_TYPE: FPGA 0 type read back as <6, 1>.\nFPGA_TYPE: FPGA 1 type read back as <0, 0>.\n"
             "FPGA_TYPE: FPGA 1 is of null type!\n"},
            {1, 0x12340105, false, "FPGA_TYPE: FPGA 1 type register not found!\n"},
        };
        for (const auto& c : cases) {
            board::fpga_registers(c.bank).show(279, c.type);
            clear_console();
            EXPECT_EQ(fpga_type_check(), c.accepted);
            EXPECT_EQ(lines(), c.text);
        }
    });
}

}  // namespace mv

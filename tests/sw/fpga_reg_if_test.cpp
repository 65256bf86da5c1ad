/*
 * Checks how units such as inputs, outputs and ports map to a bank and a register index, and how
 * registers and submodules are read and written. What the card lacks must read zero and ignore
 * writes, whereas an output number beyond the limit panics.
 */
#include "sw/fpga_reg_if.h"

#include "board/fpga/fpga.h"
#include "sw/fpga_windows.h"
#include "tests/support/hardware_test.h"

namespace mv {

// EXPECT_EQ compares with this and prints through PrintTo, as bank:index.
static bool operator==(hw_reg a, hw_reg b) { return a.bank == b.bank && a.index == b.index; }
static void PrintTo(hw_reg r, std::ostream* out) { *out << r.bank << ':' << std::hex << r.index; }

using FpgaRegisters = HardwareTest;

// Outputs alternate between the banks, so 2 and 3 share an index. Inputs come 18 to a bank, 0x400
// apart: input 20 is the third of bank 1, at 0x10000 + 2 * 0x400 + 5 = 0x10805.
TEST_F(FpgaRegisters, OfUnitsOnTwoBanks) {
    run_ready([] {
        EXPECT_EQ(hw_out_reg(2, 0x1b), (hw_reg{0, 0xC01B}));
        EXPECT_EQ(hw_out_reg(3, 0x1b), (hw_reg{1, 0xC01B}));
        EXPECT_EQ(hw_in_reg(17, 5), (hw_reg{0, 0x14405}));
        EXPECT_EQ(hw_in_reg(20, 5), (hw_reg{1, 0x10805}));
        EXPECT_EQ(hw_in_page_reg(20, 0xB), (hw_reg{1, 0x3880B}));
        EXPECT_EQ(hw_port_reg(13, 1), (hw_reg{1, 0x20801}));
        EXPECT_EQ(hw_enc_reg(1, 0x309), (hw_reg{1, 0x28309}));
    });
}

TEST_F(FpgaRegisters, OfUnitsOnOneBank) {
    card.product = 2;
    run_ready([] {
        EXPECT_EQ(hw_out_reg(1, 0x1b), (hw_reg{0, 0xC01B}));
        EXPECT_EQ(hw_in_reg(31, 5), (hw_reg{0, 0x17C05}));
        EXPECT_EQ(hw_enc_reg(1, 0x309), (hw_reg{0, 0x29309}));
        // An output that it doesn't have would be on the registers of another one.
        EXPECT_EQ(writes([] { fpga_write(hw_out_reg(2, 0x1b), 1); }), "");
    });
}

TEST_F(FpgaRegisters, OfWhatIsNotThereReadZero) {
    card.product = 8;  // neither data ports nor encoders
    run_ready([] {
        // Index 0x40000 is the first one past a window of 0x200000 bytes with 8 bytes a register.
        const hw_reg absent[] = {hw_in_reg(36, 1), hw_in_page_reg(99, 1), hw_port_reg(0, 0), hw_enc_reg(0, 1),
                                 {2, 1},           {0, 0x40000},          {1, 0xFFFFFFFF}};
        for (const hw_reg r : absent) {
            EXPECT_EQ(writes([r] { fpga_write(r, 1); }), "") << testing::PrintToString(r);
            EXPECT_EQ(fpga_read(r), 0u) << testing::PrintToString(r);
        }
        // With its window at 0, bank 1 counts as absent even for registers that it has.
        FPGA::map_space(1, 0);
        EXPECT_EQ(writes([] { fpga_write({1, 40}, 1); }), "");
        EXPECT_EQ(fpga_read({1, 279}), 0u);
        EXPECT_EQ(hw_indirect_read(1, 0x22, 0x42), 0u);
        EXPECT_FALSE(FPGA::check_space(1));
        EXPECT_EQ(lines(), "Address fpga_reg[1] = 0x0\n");
    });
}

TEST_F(FpgaRegisters, OfSubmodulesAreReachedThroughThePort) {
    run_ready([] {
        // The data word goes first, as the command in register 30 starts the transfer. Bit 62
        // means write and bit 63 read; module 0x22 and register 0x42 fill the low 32 bits.
        EXPECT_EQ(writes([] { hw_indirect_write(1, 0x22, 0x42, 0x89ABCDEF); }),
                  "1:29=0x89abcdef 1:30=0x4000000000220042 1:0x220042=0x89abcdef");
        EXPECT_EQ(hw_indirect_read(0, 0x22, 0x42), 0u);
        EXPECT_EQ(writes([] { EXPECT_EQ(hw_indirect_read(1, 0x22, 0x42), 0x89ABCDEFu); }),
                  "1:30=0x8000000000220042");
    });
}

TEST_F(FpgaRegisters, APortThatStaysBusyIsGivenUp) {
    run_ready([] {
        // Bit 0 of register 14 keeps the port busy; once it clears, the same access works again.
        board::fpga_registers(0).show(14, 1);
        EXPECT_EQ(hw_indirect_read(0, 1, 2), 0u);
        EXPECT_EQ(lines(), "FPGA[0]: indirect access 0x8000000000010002 does not end\n");
        board::fpga_registers(0).show(14, 0);
        board::fpga_modules(0).show(0x10002, 7);
        EXPECT_EQ(hw_indirect_read(0, 1, 2), 7u);
    });
}

TEST_F(FpgaRegisters, OtherBusMastersReachTheWindowsToo) {
    run_ready([] {
        EXPECT_EQ(FPGA::get_page_local(1, 3), FPGA::get_page_local(1, 0) + 12288);
        board::fpga_registers(1).show(0x10805, 0x123456789);
        const u32 window =
            vm_map_io(u32(FPGA::get_reg_local(1) >> 32), u32(FPGA::get_reg_local(1)), 0x200000);
        // Registers are 8 bytes wide, so index 0x10805 is at byte 0x84028.
        EXPECT_EQ(io_read64(window + 8 * 0x10805), 0x123456789u);
    });
}

TEST_F(FpgaRegisters, OfAnOutputThatNoCardHasPanic) {
    expect_panic("abort", [] { hw_out_reg(4, 0); });
    EXPECT_TRUE(printed("assertion \"out < MAX_VID_OUTPUTS\" failed: file \"sw/fpga_reg_if.cpp\""));
}

}  // namespace mv

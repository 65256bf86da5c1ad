/*
 * Runs the memory toggle test against a data register that reads the same word each time, and
 * checks the order of register writes and the counts of reads and errors in the printout.
 */
#include "sw/fpga_mem_test.h"

#include "board/fpga/fpga.h"
#include "tests/support/hardware_test.h"

namespace mv {

using FpgaMemoryTest = HardwareTest;

TEST_F(FpgaMemoryTest, ComparesWhatItReadsBack) {
    run_ready([] {
        // The low half is the data, 0x100; the ones above it must not disturb the comparison.
        board::fpga_registers(0).show(7, 0xFFFF'FFFF'0000'0100);  // always the same word
        const std::string written = writes([] { fpga_mem_dq_toggle_test(); });
        EXPECT_TRUE(written.starts_with("0:8=0 0:8=0 0:8=0 0:8=0 0:8=1 "));
        EXPECT_NE(written.find(" 0:8=0x1ff 0:9=0 0:8=0x100 "), std::string::npos);
        EXPECT_TRUE(written.ends_with(" 0:9=0x100 0:10=0xff 0:11=0 0:10=0xff 0:11=0x100"));

        const std::string text = lines();
        const auto count = [&text](const std::string& part) {
            int found = 0;
            for (size_t at = 0; (at = text.find(part, at)) != std::string::npos; at += part.size()) ++found;
            return found;
        };
        EXPECT_EQ(count("write "), 1024);
        EXPECT_EQ(count("read "), 4096);
        // Two blocks with one matching word each, read four times, make 2 * 4 = 8 matches.
        EXPECT_EQ(count("error "), 4096 - 8) << "one word of each block is right, four times";
        EXPECT_EQ(count("read 00000100 = 000002ff 00000100\nerror at 000002ff : 000002ff != 00000100\n"), 4);
        EXPECT_TRUE(text.ends_with("DDR DQ Toggle Test\nSDR DQ Toggle Test\n"));
    });
}

}  // namespace mv

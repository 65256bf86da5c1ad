/*
 * Puts faults into the memory behind an FPGA and checks which test reports them, address walk, own
 * address or moving inversion, and that a memory that stays busy is given up.
 */
#include "tests/sw/factory/factory_card.h"

namespace mv {
namespace {

TEST_F(FactoryCard, NamesEachFaultOfAMemory) {
    const struct {
        board::MemoryFaults faults;
        const char* report;
    } cases[] = {
        {{}, ""},
        {{.word = 0x123, .high = 1 << 20},
         "ERROR!\nOwn address test for interface 3 failed! Address = 0x0000000000000123\n"},
        {{.word = 0, .high = 1},
         "ERROR!\nOwn address test for interface 3 failed! Address = 0x0000000000000000\n"},
        {{.word = 0, .low = u64(1) << 63},
         "ERROR!\nMoving inversion test for interface 3 failed!Address = 0x0000000000000000, "
         "Return = 0x7fffffffffffffff, Expected =0xffffffffffffffff\n"},
        {{.word = 127, .high = 4},  // its own address has that bit
         "ERROR!\nMoving inversion test for interface 3 failed!Address = 0x000000000000007f, "
         "Return = 0x0000000000000004, Expected =0x0000000000000000\n"},
        {{.word = 1025, .high = 2}, ""},  // beyond the sixteenth that is tested
        {{.address_lines = 1 << 13}, "ERROR!\nAddress walk test for interface 3 failed! Address bit 14\n"},
        {{.address_lines = 1 << 3},
         "ERROR!\nAddress walk test for interface 3 failed! Address bit 4\n"
         "ERROR!\nOwn address test for interface 3 failed! Address = 0x0000000000000000\n"},
    };
    run_loaded([&] {
        for (const auto& c : cases) {
            // Index 2 of FPGA 1 is printed as interface 3 of FPGA[2].
            test_design_faults(1).memories[2] = c.faults;
            EXPECT_EQ(output([] { fpga_test_memory(MEMORY_K); }),
                      std::string("Running FPGA[1] memory test.....DONE\nRunning FPGA[2] memory test.....") +
                          c.report + "DONE\n");
        }
    });
}

TEST_F(FactoryCard, GivesUpOnAMemoryThatStaysBusy) {
    card.product = 10;
    run_loaded([] {
        // 0xD has bit 1 clear, which reports bank 2 as not initialized.
        fpga_registers(0).show(6, 0xD);
        // Each of these bits alone keeps interface 2 busy.
        for (const u32 busy_bit : {1, 9, 13}) {
            fpga_registers(0).show(3, 1 << busy_bit);
            EXPECT_EQ(
                output([] { fpga_test_memory(MEMORY_K); }),
                "FPGA 1 DDR3 bank 2 failed to initialized...\n"
                "Running FPGA[1] memory test.....ERROR!\nInterface 2 stays busy!\n"
                "ERROR!\nAddress walk test for interface 2 failed! Address bit 4\n"
                "ERROR!\nOwn address test for interface 2 failed! Address = 0x0000000000000000\nDONE\n");
        }
    });
}

}  // namespace
}  // namespace mv

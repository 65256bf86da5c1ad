/*
 * Puts known values into a processor register and a memory-mapped one and looks for them in the
 * console's dump, then checks that the trap for operator delete panics, even for a null pointer.
 */
#include "sw/board_support.h"

#include "board/door.h"
#include "tests/support/card_test.h"

namespace mv {

using BoardSupportTest = CardTest;

TEST_F(BoardSupportTest, DumpsTheErrorRegisters) {
    run([] {
        spr_write(991, 0x80000001);
        // Printed as [01e00], its offset from 0xE0000000.
        io_write32(0xE0001E00, 0x12345678);
        clear_console();
        dump_spr_registers();
        EXPECT_TRUE(lines().starts_with("SPR registers:\nMSR = 00009032\nDBAT0L          [ 537] = "));
        EXPECT_TRUE(printed("\nL2ERRDET        [ 991] = 80000001\r"));
        EXPECT_TRUE(printed("\nMCM_BASE+EDR         [01e00] = 0x12345678\r"));
        EXPECT_TRUE(printed("\nPCIE2_BASE+PEX_ERR_CAP_R3 [09e34] = 0x"));
    });
}

TEST_F(BoardSupportTest, DeletingAnObjectPanics) {
    expect_panic("panic[test]: operator delete called", [] { operator_delete_trap(nullptr); });
}

}  // namespace mv

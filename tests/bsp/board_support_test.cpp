/*
 * Checks how the board's support code deals with trouble: the register dump for a machine check,
 * stores to low memory, a foreign processor and a call of operator delete. The tests bring the
 * case about by writing registers or addresses directly, then compare the console's text or the
 * way the boot ended.
 */
#include "bsp/board_support.h"

#include "board/door.h"
#include "tests/support/pci_test.h"

namespace mv {

using BoardSupport = PciTest;

TEST_F(BoardSupport, DumpsWhatAMachineCheckMayBeAbout) {
    run_scanned([] {
        // The values are planted before the dump, so that their lines prove a real read of the
        // register and not just a printed name.
        spr_write(991, 0x80000001);
        io_write32(0xE0001E00, 0x12345678);
        io_write32(0xE00E205C, 2);  // the trace buffer: two entries, and what each of them reads
        io_write32(0xE00E2064, 0x82AA1800);
        io_write32(0xE00E2068, 0x1000);
        machine_check_dump();
        EXPECT_TRUE(lines().starts_with("SPR registers:\nMSR = 00009032\nDBAT0L          [ 537] = "));
        EXPECT_TRUE(printed("\nL2ERRDET        [ 991] = 80000001\r"));
        EXPECT_TRUE(printed("\nMCM_BASE+EDR         [01e00] = 0x12345678\r"));
        EXPECT_TRUE(printed("\nPCIE2_BASE+PEX_ERR_CAP_R3 [09e34] = 0x"));
        EXPECT_TRUE(
            printed("\n01: 82aa1800_00001000 MCM TT=ATOMIC_CLEAR        SID=BOOT     TID=DMA      BC=0c "
                    "ADDR=00001000\r"));
        EXPECT_TRUE(printed("\npci0:0:0:0:\r"));
    });
}

TEST_F(BoardSupport, KeepsStoresOffTheExceptionVectors) {
    expect_panic("dsi", [] {
        dbat_configure();
        // This load has to pass: the DAR checked below is the address of the store, so a panic
        // here would show 00000100 instead.
        io_read32(0x100);
        io_write32(0x1FFFC, 1);
    });
    EXPECT_TRUE(printed(" DAR=0001fffc\r")) << console();
}

TEST_F(BoardSupport, RunsOnItsOwnProcessorOnly) {
    EXPECT_EQ(end_of_boot([] {
                  spr_write(SPR_PVR, 0x80870010);
                  bsp_init();
              }),
              board::End::LEFT);
    EXPECT_TRUE(lines().ends_with("INVALID PROCESSOR PVR=0x80870010\n")) << lines();
}

TEST_F(BoardSupport, DeletingAnObjectPanics) {
    expect_panic("panic[test]: operator delete called", [] { operator_delete_trap(nullptr); });
}

}  // namespace mv

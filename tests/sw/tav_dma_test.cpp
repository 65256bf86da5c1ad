/*
 * Checks that DMA carries data between the processor's memory, the display memories and the
 * registers of the FPGAs. Canvas lines are queued as descriptors for an output, closed with
 * dma0_last_desc() and sent with dma0_start(), which returns before the data has arrived. The
 * tests then look at the simulated frame memory, the recorded register writes and the console.
 * Failing transfers, an absent bank and a descriptor number out of range are covered as well.
 */
#include "sw/tav_dma.h"

#include <cstring>

#include "board/fpga/fpga.h"
#include "bsp/dma.h"
#include "sw/fpga_windows.h"
#include "tests/support/hardware_test.h"
#include "tests/support/threads.h"

namespace mv {

class Dma : public HardwareTest {
  protected:
    void run_ready(Body body) {
        HardwareTest::run_ready([&] {
            dma_init({11, 6, 11, 11});
            clear_console();
            body();
        });
    }
    static u8* frame_memory(u32 bank, u32 offset) { return board::fpga_memory(bank).memory() + offset; }

    static constexpr u32 WIDTH = 512, LINES = 32;
    // Static, so that lambdas reach it without a capture and its 64 KiB stay off the stack.
    static u32 canvas[LINES][WIDTH];
    // Gives each pixel its own number. With seed 1 none is 0, so a pixel that was not written is
    // recognised as black.
    static void paint(u32 seed) {
        for (u32 y = 0; y < LINES; ++y)
            for (u32 x = 0; x < WIDTH; ++x) canvas[y][x] = seed + y * WIDTH + x;
    }
    // One of a display's lines, as numbers of the canvas.
    static std::vector<u32> shown(u32 bank, u32 display, u32 line, u32 from, u32 pixels) {
        std::vector<u32> found(pixels);
        std::memcpy(found.data(), frame_memory(bank, display + line * 0x4000 + from * 4), pixels * 4);
        return found;
    }
};
u32 Dma::canvas[LINES][WIDTH];

TEST_F(Dma, ARectangleOfACanvasArrivesOnItsDisplay) {
    run_ready([] {
        paint(1);
        constexpr u32 OUTPUT = 3, DISPLAY = 0x4C000000, X = 128, LINE = 10, COUNT = 3;
        // The column counts in steps of 16 pixels, so 320 is passed as 20, while the length is in
        // bytes, 4 for each pixel.
        for (u32 i = 0; i < COUNT; ++i)
            dma0_add_desc(i, OUTPUT, &canvas[LINE + i][X], 700 + i, 320 / 16, 128 * 4);
        dma0_last_desc(COUNT - 1, OUTPUT);
        EXPECT_EQ(writes([] { dma0_start(OUTPUT); }), "S:14=3");
        dma_wait(0);
        for (u32 i = 0; i < COUNT; ++i) {
            std::vector<u32> line(130);  // black on either side
            std::memcpy(&line[1], &canvas[LINE + i][X], 128 * 4);
            EXPECT_EQ(shown(1, DISPLAY, 700 + i, 319, 130), line);
        }
        for (const u32 line : {699, 703}) EXPECT_EQ(shown(1, DISPLAY, line, 320, 128), std::vector<u32>(128));

        EXPECT_EQ(writes([] { dma0_start(OUTPUT); }), "") << "nothing was added since";
    });
}

TEST_F(Dma, AFrameOfOneLineRepeatedHasWholeBlocks) {
    card.product = 2;  // its two displays share a bank
    run_ready([] {
        paint(1);
        // The 1918 bytes are rounded up to 1920, which is 480 pixels. Both lines take the first
        // row of the canvas, and pixel 480 must stay black.
        dma0_desc_gen(canvas, 1918, 2, 1);
        EXPECT_EQ(writes([] { dma0_start(1); }), "S:14=1");
        dma_wait(0);
        std::vector<u32> line(canvas[0], canvas[0] + 1920 / 4);
        line.push_back(0);
        for (const u32 n : {0, 1}) EXPECT_EQ(shown(0, 0x4C000000, n, 0, 481), line);
    });
}

TEST_F(Dma, TheSmallestCardHasItsListsStartedByTheSecondFpga) {
    card.product = 7;
    run_ready([] {
        dma0_desc_gen(canvas, 64, 1, 0);
        EXPECT_EQ(writes([] { dma0_start(0); }), "S:14=3");
    });
}

TEST_F(Dma, AListIsNeitherOvertakenNorChangedWhileItIsSent) {
    run_ready([] {
        paint(1);
        auto send = [](u32 output, u32 line) {
            dma0_add_desc(0, output, canvas[line], 0, 0, WIDTH * 4);
            dma0_add_desc(1, output, canvas[line + 1], 1, 0, WIDTH * 4);
            dma0_last_desc(1, output);
            dma0_start(output);
        };
        auto line = [](u32 n) { return std::vector<u32>(canvas[n], canvas[n] + WIDTH); };
        send(0, 0);
        EXPECT_NE(shown(0, 0x48000000, 1, 0, WIDTH), line(1)) << "it goes on while the caller does";
        // The second list has to wait for the first, which is therefore complete once this
        // returns.
        send(1, 2);
        EXPECT_EQ(shown(0, 0x48000000, 1, 0, WIDTH), line(1));
        // Moves the end of the list to its first descriptor while the second may still be under
        // way. That line must arrive all the same, so the running list has to finish before it is
        // changed.
        dma0_last_desc(0, 1);  // as for a display on which nothing changes
        EXPECT_EQ(shown(1, 0x48000000, 1, 0, WIDTH), line(3));
    });
}

TEST_F(Dma, BlocksOfRegistersAreReadAndWritten) {
    run_ready([] {
        alignas(32) u64 block[143];  // on the thread's stack
        for (u32 i = 0; i < 143; ++i) board::fpga_registers(1).show(0x1022E + i, 0x100000000 + i);
        ASSERT_TRUE(dma0_reg_read(block, {1, 0x1022E}, sizeof block));
        for (u32 i = 0; i < 143; ++i) EXPECT_EQ(block[i], 0x100000000 + i);

        block[0] = 0x123456789ABCDEF0;
        block[1] = 5;
        EXPECT_EQ(writes([&] {
                      EXPECT_TRUE(dma0_reg_write({0, 0x3FFF0}, block, 16));
                  }),
                  "0:0x3fff0=0x123456789abcdef0 0:0x3fff1=5");
        // In this mode the target address stands still, so the two values in 16 bytes both go to
        // register 40.
        EXPECT_EQ(writes([&] {
                      const dma_guard guard(1);
                      dma_direct(1, to_address(block), FPGA::get_reg_local(1) + 8 * 40, 16,
                                 DMA_TO_ONE_REGISTER);
                      dma_wait(1);
                  }),
                  "1:40=0x123456789abcdef0 1:40=5");
    });
}

TEST_F(Dma, ATransferThatFailsIsToldToItsCaller) {
    run_ready([] {
        alignas(32) u8 line[64];
        std::memcpy(frame_memory(0, 0x50001000), "a line of a thumbnail", 22);
        constexpr u32 END_OF_MEMORY = 0x80000000;
        // Begins 32 bytes before the end, so half of the 64 bytes have no memory behind them. The
        // next read uses the same channel and must succeed, so the error may not linger.
        EXPECT_FALSE(dma0_read(line, END_OF_MEMORY - 32, sizeof line, 0));
        EXPECT_EQ(lines(), "DMA Transfer error! Chan 3 SR: 0x00000080 MR: 0x08000644\n");
        EXPECT_TRUE(dma0_read(line, 0x50001000, sizeof line, 0));
        EXPECT_STREQ(reinterpret_cast<char*>(line), "a line of a thumbnail");

        clear_console();
        const dma_guard guard(3);
        dma_direct(3, to_address(line), to_address(line), 0);
        EXPECT_FALSE(dma_wait(3));
        EXPECT_EQ(lines(), "DMA Programming error! Chan 3 SR: 0x00000010 MR: 0x08000644\n");
    });
}

TEST_F(Dma, RegistersOfABankThatIsNotThereAreNotMemory) {
    card.product = 2;
    run_ready([] {
        alignas(32) static u64 memory[4];
        alignas(32) u64 block[4] = {1, 2, 3, 4};
        // Registers are 8 bytes wide, so if the absent bank's base were taken as 0, this number
        // would lead straight to the array above.
        const hw_reg mistaken = {1, to_address(memory) / 8};
        EXPECT_FALSE(dma0_reg_write(mistaken, block, sizeof block));
        EXPECT_EQ(memory[0], 0u);
        EXPECT_FALSE(dma0_reg_read(block, mistaken, sizeof block));
        EXPECT_EQ(block[0], 1u);
        EXPECT_FALSE(dma0_read(block, to_address(memory), sizeof block, 1));
    });
}

TEST_F(Dma, ADescriptorBehindTheListPanics) {
    expect_panic("abort", [] { dma0_last_desc(MAX_DMA_DESCS_PER_OUTPUT, 1); });
    EXPECT_TRUE(printed("desc 115200 out 1\r\n"));
    EXPECT_TRUE(printed("assertion \"desc_num < MAX_DMA_DESCS_PER_OUTPUT\" failed"));
}

TEST_F(Dma, BuffersAreAlignedStepByStep) {
    run([] {
        alignas(32) static u8 room[64];
        // The step is added until the address is a multiple of 32: from 8, three steps of 8 lead
        // to 32. From 1 none ever does, so it gives up after 32 bytes, at 33.
        EXPECT_EQ(dma_align(room, 8, 32), room);
        EXPECT_EQ(dma_align(room + 8, 8, 32), room + 32);
        EXPECT_EQ(dma_align(room + 1, 8, 32), room + 33) << "no step leads there";
        EXPECT_EQ(dma_align(room + 1, 0, 32), room + 1);
    });
}

}  // namespace mv

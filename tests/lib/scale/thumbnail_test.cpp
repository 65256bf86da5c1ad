/*
 * Has the thumbnail manager scale inputs into memory and compares the bytes with what the inputs
 * show. A request is started with request() and polled with isDone() while frames pass, or made in
 * one call with requestSync(). Either way the manager stays taken until release(), and a request
 * made before that gets -1. The other tests cover a failed transfer, limits on inputs and sizes,
 * and a card without a scaler to spare.
 */
#include <algorithm>

#include "board/chips/dma.h"
#include "board/fpga/fpga.h"
#include "lib/scale/tav_thumbnail_manager.h"
#include "tests/lib/scale/scalers_test.h"

namespace mv {
namespace {

using Thumbnails = ScalersTest;
TAVThumbnailManager& manager() { return TAVThumbnailManager::getInstance(); }

// By BT.709.
board::Picture decoded(const std::vector<u8>& bytes, u32 width, u32 height) {
    // Two neighbouring pixels share four bytes: Cr, Y, Cb, Y. Pixel 5 finds its pair at byte 8 and
    // its own Y at byte 11. Pairs are counted through the whole picture, so the width must be even
    // for a pair to stay within a line.
    board::Picture picture(width, height);
    for (u32 n = 0; n < width * height; ++n) {
        const u8* const pair = &bytes[n / 2 * 4];
        const double y = (bytes[2 * n + 1] - 16) / 219.0, cr = (pair[0] - 128) / 224.0,
                     cb = (pair[2] - 128) / 224.0;
        // Adding 0.5 rounds to the nearest level. The clamp is needed because some combinations of
        // Y, Cb and Cr lie outside the RGB range, and converting those to u8 would spoil the
        // colour.
        const auto level = [](double v) { return u8(std::clamp(255 * v + 0.5, 0.0, 255.0)); };
        picture.pixels[n] = {level(y + 1.5748 * cr), level(y - 0.1873 * cb - 0.4681 * cr),
                             level(y + 1.8556 * cb)};
    }
    return picture;
}

TEST_F(Thumbnails, HoldAnInputOfEachBankFittedIn) {
    start_with("all on 1080i50", [](ScaledWindows& wall) {
        manager().init();
        wall.open({.input = 3, .width = 120, .height = 540});  // these squeeze the inputs' pages
        wall.open({.input = 35, .width = 1280, .height = 90});
        wall.frames(SETTLE);
        clear_console();
        // Two bytes a pixel for the largest thumbnail taken into it, 153600 in all.
        std::vector<u8> bytes(2 * 320 * 240);
        ASSERT_EQ(manager().request(3, 320, 180, bytes.data()), 0);
        EXPECT_EQ(manager().request(4, 320, 180, bytes.data()), -1);
        wall.frames(1);
        EXPECT_FALSE(manager().isDone());
        wall.frames(1);
        EXPECT_TRUE(manager().isDone());
        EXPECT_TRUE(shows_input(decoded(bytes, 320, 180), 3));
        EXPECT_EQ(manager().requestSync(4, 320, 180, bytes.data()), -1) << "until it is released";
        manager().release();

        ASSERT_EQ(manager().requestSync(35, 320, 240, bytes.data()), 0);
        const board::Picture fitted = decoded(bytes, 320, 240);
        EXPECT_TRUE(shows_input(fitted, {0, 30, 320, 180}, 35));
        // A 16:9 input 320 wide is 180 lines high, which leaves 30 black lines above and 30 below
        // in a thumbnail of 240.
        EXPECT_EQ(count_pixels(fitted, {}), 320u * 60);

        for (const auto& [width, height] : {std::pair{1u, 1u}, {161, 3}, {2048, 2}, {1, 2048}}) {
            // The buffer has no spare byte, 966 for 161 by 3, and starts as zeros. A zero found
            // afterwards is therefore a byte that was not written, such as the end of an odd line.
            std::vector<u8> exact(2 * width * height);
            EXPECT_EQ(manager().requestSync(0, width, height, exact.data()), 0);
            EXPECT_EQ(std::ranges::count(exact, 0), 0) << width;
        }
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Thumbnails, ALineWhoseTransferFailsIsNotCopied) {
    start_with("1 on 1080p50", [](ScaledWindows& wall) {
        constexpr u32 MEMORY_READS = 3, LINE = 2 * 64;
        u8 bytes[36 * LINE];
        std::ranges::fill(bytes, 0xFF);  // no sample has that value
        ASSERT_EQ(manager().request(0, 64, 36, bytes), 0);
        wall.frames(1);
        board::dma_fail_next_transfer(MEMORY_READS);
        manager().read();
        EXPECT_TRUE(manager().isDone());
        EXPECT_EQ(std::count(bytes, bytes + LINE, 0xFF), LINE);
        // Together with the count above, this shows that the other 35 lines did arrive: one failed
        // transfer costs one line, and the thumbnail still counts as done.
        EXPECT_EQ(std::ranges::count(bytes, 0xFF), LINE);
    });
}

TEST_F(Thumbnails, RefusesWhatTheCardCannotMake) {
    card.product = 10;
    start_with("", [](ScaledWindows&) {
        // On this card inputs end at 15 and sizes run from 1 to 2048. Every entry breaks one of
        // these limits.
        const u32 cases[][3] = {{16, 8, 8}, {~0u, 8, 8}, {0, 0, 8}, {0, 8, 0}, {0, 2049, 8}, {0, 8, 2049}};
        for (const auto& [input, width, height] : cases)
            EXPECT_EQ(manager().request(input, width, height, nullptr), -1);
        u8 bytes[2 * 8 * 8];
        EXPECT_EQ(manager().requestSync(15, 8, 8, bytes), 0);
    });
}

TEST_F(Thumbnails, EightScalersABankLeaveNoRoomForTheirs) {
    card.product = 2;
    start_with("", [](ScaledWindows&) {
        EXPECT_EQ(manager().request(0, 8, 8, nullptr), -1);
        // The refusal must hold with register 280 reading 1 as well as before.
        board::fpga_registers(0).show(280, 1);  // whatever the FPGA says
        EXPECT_EQ(manager().request(0, 8, 8, nullptr), -1);
    });
}

}  // namespace
}  // namespace mv

/*
 * Checks the picture that a virtual output sends, composed of video windows and graphics. The
 * fixture switches on one output by writing its registers directly, without running a card, and
 * the tests then change single registers. latch describes a window in a slot, and video stands in
 * for the pages in memory with pixels that name their page and place, so the composed picture
 * shows where each pixel came from. pages turns that picture into text, a letter for a window's
 * page and a dot for no video.
 */
#include "board/fpga/outputs/output_picture.h"

#include <cstring>

#include "board/fpga/fpga.h"
#include "tests/support/card_test.h"

namespace board {

// Output 3 of a card with two banks: 32 by 4 pixels from line 10 on, its graphics in page 9.
class OutputPicture : public testing::Test {
  protected:
    OutputPicture() {
        set(0x1a, 1);
        set(0x1b, 9 << 24);
        set(0x1c, 1);
        set(0x1d, 10 << 16 | 14);
        set(0x43, 128);
    }
    static void set(uint32_t reg, uint64_t value) { fpga_registers(1).store(0xc000 + reg, value); }
    // The slot number must be written last: the other registers are shared by the slots, and this
    // write assigns them to one. The casts keep a negative place within its 16 bits, -2 as 0xFFFE,
    // so that it does not spill into the size above it.
    static void latch(unsigned slot, int x, int y, unsigned width, unsigned height, unsigned page) {
        set(0x15, width << 16 | uint16_t(x));
        set(0x17, height << 16 | uint16_t(10 + y));
        set(0x18, page << 24);
        set(0x14, slot);
    }
    // A page has 12 by 3 pixels. They tell their page and place.
    static Picture video(unsigned bank, const OutputWindow& window) {
        Picture picture(12, 3);
        for (uint8_t y = 0; y < 3; ++y)
            for (uint8_t x = 0; x < 12; ++x) picture.at(x, y) = {uint8_t(window.page * bank), x, y};
        return picture;
    }
    static std::string pages() {
        const Picture picture = output_picture(3, video);
        std::string text;
        for (const Rgb& pixel : picture.pixels) text += pixel.r ? char(pixel.r) : '.';
        return text;
    }
};

TEST_F(OutputPicture, IsThereOnlyWhenTheOutputIsOn) {
    EXPECT_EQ(output_picture(3), Picture(32, 4));
    for (const unsigned other : {0, 1, 2, 4, 7}) EXPECT_TRUE(output_picture(other).empty()) << other;
    set(0x20a, 5);
    set(0x20b, 18);  // of its two blocks of 16 pixels, 13 pairs are sent
    EXPECT_EQ(output_picture(3), Picture(26, 4));
    set(0x20b, 99);
    set(0x1b, 0xFFu << 24);  // beyond the memory
    EXPECT_EQ(output_picture(3), Picture(32, 4));
    set(0x1d, 14 << 16 | 10);
    EXPECT_TRUE(output_picture(3).empty());
}

TEST_F(OutputPicture, StacksTheWindows) {
    latch(0, -2, -1, 8, 3, 'a');
    latch(1, 4, 1, 8, 2, 'b');
    latch(2, 10, 0, 14, 4, 'c');
    latch(3, 0, 0, 32, 4, 'x');
    latch(63, 22, 2, 12, 3, 'd');
    set(0x13, 7 | 1ull << 63);
    set(0x42, 1);
    // Slot 0 starts at -2, -1, so 6 by 2 of its 8 by 3 pixels show. It covers slot 1 in columns 4
    // and 5, and slot 2 covers slot 1 in columns 10 and 11. Slot 2 asks for 14 by 4 but its page
    // has only 12 by 3. Slot 3 is missing because the mask in 0x13 leaves it out.
    EXPECT_EQ(pages(),
              "aaaaaa....cccccccccccc.........."
              "aaaaaabbbbcccccccccccc.........."
              "....bbbbbbccccccccccccdddddddddd"
              "......................dddddddddd");
    EXPECT_EQ(output_picture(3, video).at(0, 0), (Rgb{'a', 2, 1}));
}

TEST_F(OutputPicture, MixesGraphicsOverVideo) {
    // The low byte is the opacity, with 128 and above as full, and the colours are already
    // multiplied by it. So 0x10203040 over 200 gives 16 + 200 / 2 = 116, and a sum above 255 stays
    // at 255. The layer value scales colour and opacity alike: 0x204060FF at 64 gives the same
    // 116.
    const struct {
        uint32_t word, layer;
        Rgb shown;
    } cases[] = {
        {0x00000000, 128, {200, 10, 2}},  {0x01020380, 128, {1, 2, 3}},    {0x010203FF, 128, {1, 2, 3}},
        {0x10203040, 128, {116, 37, 49}}, {0xFF000000, 128, {255, 10, 2}}, {0x204060FF, 64, {116, 37, 49}},
        {0xFFFFFF80, 0, {200, 10, 2}},
    };
    latch(0, 0, 0, 32, 4, 200);
    set(0x13, 1);
    for (const auto& c : cases) {
        std::memcpy(fpga_memory(1).memory() + (9 << 24) + 2 * 0x4000 + 10 * 4, &c.word, 4);
        set(0x43, c.layer);
        EXPECT_EQ(output_picture(3, video).at(10, 2), c.shown) << &c - cases;
    }
}

}  // namespace board

// The grid of caption cells over a window, and the uploads that fill it.
#include <algorithm>
#include <fstream>
#include <iterator>

#include "board/fpga/rule_registers.h"
#include "board/fpga/scalers/scaler_blocks.h"
#include "captions/osd/osd_caption_buffer.h"
#include "lib/avm/avm.h"
#include "lib/scale/tav_scaler_container.h"
#include "lib/scale/uc_scaler_osd.h"
#include "tests/lib/scale/scalers_test.h"
#include "tests/support/host.h"
#include "tests/support/video/fault_log.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using Captions = ScalersTest;
constexpr u32 FIRST_OUTPUT_SCALER = 0x18000, FIRST_INPUT_SCALER = 0x38000;

u32 glyph_lines, cells;
// Counts only writes to the first output scaler: offset 1 takes a cell, offset 3 one line of a
// letter. Each comparison adds 0 or 1, and the tests clear the totals themselves.
void count_uploads(const board::RuleRegisters&, u32 index, u64) {
    cells += index == FIRST_OUTPUT_SCALER + 1;
    glyph_lines += index == FIRST_OUTPUT_SCALER + 3;
}

TEST_F(Captions, TheGridCoversThePictureInAFontOfAtMost32Dots) {
    start_with("1 on 1080p50", [](ScaledWindows&) {
        // Its cells are 58 by 67 pixels.
        const struct {
            // Half a cell stays free at each edge, so the width is shared by 32 + 1 cells and the
            // height by 15 + 1. 1920 / 33 = 58 and 1080 / 16 = 67 put the grid at 29, 33. A cell
            // has at most 32 dots each way, enlarged up to 8 times: 58 is 29 doubled, and 22
            // tripled is 66, which fits in 67.
            Rect picture;
            u32 left, top, hfont, vfont, wider, taller;
            // Where only a part is seen and the whole picture would need cells above 32 * 8 = 256
            // pixels, the grid is laid over the seen part instead: 4143 / 16 = 258 and 8600 / 33 =
            // 260 both lead to the grid of 960 by 540.
            Rect seen = picture;
        } cases[] = {
            {{0, 0, 1920, 1080}, 29, 33, 29, 22, 2, 3},
            {{0, 0, 960, 540}, 14, 16, 29, 16, 1, 2},
            {{260, 65, 480, 270}, 267, 73, 14, 16, 1, 1},
            {{0, 0, 1920, 4143}, 29, 126, 29, 32, 2, 8},
            {{0, 0, 20000, 8000}, 302, 244, 32, 32, 8, 8},
            {{-900, -700, 2000, 4143}, 14, 16, 29, 16, 1, 2, {0, 0, 960, 540}},
            {{-900, -700, 8600, 2000}, 14, 16, 29, 16, 1, 2, {0, 0, 960, 540}},
        };
        const TAVScaler& scaler = *ScalerContainer_t::getOutScaler(1);
        for (const auto& c : cases) {
            uc_scaler_osd_prog_window(1, 2, 0, c.picture, c.seen);
            sleep_ms(20);
            TAVScaler::OSDSettings s;
            scaler.getOSDSettings(2, &s);
            // The settings hold positions and sizes less one, so 31 and 14 stand for 32 columns
            // and 15 rows.
            EXPECT_TRUE((s == TAVScaler::OSDSettings{false, c.left - 1, c.top - 1, 31, 14, c.hfont - 1,
                                                     c.vfont - 1, c.vfont - 1, c.wider - 1, c.taller - 1}))
                << c.picture.w << " x " << c.picture.h;
        }
        EXPECT_EQ(lines(),
                  "osd font size too large! 0 257 58 1920 1080 1920 4143\n"
                  "osd font size too large! 0 496 604 1920 1080 20000 8000\n");
    });
}

TEST_F(Captions, AFontIsBroughtOnceForEachSize) {
    start_with("all on 1080p50", [](ScaledWindows&) {
        board::on_register_write = count_uploads;
        const auto refresh = [](u32 source, s32 height) {
            const Rect picture = {0, 0, 480, height};
            uc_scaler_osd_prog_window(0, 5, source, picture, picture);
        };
        // Each of the 128 letters takes one write per line, so 2048 writes mean a height of 16.
        // The exchange also clears the count for the next call.
        const auto font_height = [] {
            sleep_ms(20);
            return std::exchange(glyph_lines, 0) / 128;
        };
        refresh(0, 270);
        refresh(0, 400);  // while the first is still to come
        // The request for 400 was dropped while the first font was on its way, so it has to be
        // made again.
        EXPECT_EQ(font_height(), 16u);
        refresh(0, 400);
        EXPECT_EQ(font_height(), 24u);
        refresh(1, 400);
        EXPECT_EQ(font_height(), 0u);
        // A height of 10 leaves less than one line for each of 16 rows, so no font is brought.
        refresh(0, 10);
        EXPECT_EQ(font_height(), 0u);
        refresh(0, 270);
        EXPECT_EQ(font_height(), 16u);
        osd_cc_buffer_get(0)->grid.nationalOption = 4;
        refresh(0, 270);
        EXPECT_EQ(font_height(), 16u) << "other letters in the same size";
    });
}

TEST_F(Captions, CellsAreRefreshedEveryFifteenthFrameWithinTheBars) {
    start_with("1 on 625i50", [](ScaledWindows& wall) {
        video_input(0).changeSettings()->aspectMode = visin::ASPECT_FROM_STANDARD;
        Window& window = wall.open({.width = 640, .height = 360, .captions = true});
        wall.frames(SETTLE);
        board::on_register_write = count_uploads;
        wall.frames(45);
        // 45 frames hold three refreshes, and each writes all 15 rows of 32 cells.
        EXPECT_EQ(std::exchange(cells, 0), 3u * 15 * 32);

        // A red block in the last cell, until the next refresh. Cells are 14 by 22 from (86, 11) on.
        while (!cells) wall.frames(1);
        static u32 solid[128 * 22];
        std::ranges::fill(solid, ~0u);
        uc_scaler_osd_prog_font_table(0, 0, 14, 22, solid);
        // The low seven bits are the letter, and the colour starts at bit 7. Cell 15 * 32 - 1 =
        // 479 is the last one, at x = 86 + 31 * 14 = 520 and y = 11 + 14 * 22 = 319.
        ScalerContainer_t::getOutScaler(0)->writeOSDCharData(0, 15 * 32 - 1, 'A' | 1 << 7);
        wall.frames(2);
        const board::Picture picture = wall.picture(window);
        EXPECT_EQ(count_pixels(picture, board::osd_colour(1)), 14u * 22);
        EXPECT_EQ(count_pixels(picture, {86 + 31 * 14, 11 + 14 * 22, 14, 22}, board::osd_colour(1)),
                  14u * 22);

        cells = 0;
        // The new request leaves out captions, so the refreshes stop and the red block goes with
        // the grid.
        wall.move(window, {.width = 640, .height = 360});
        wall.frames(15);
        EXPECT_EQ(cells, 0u);
        EXPECT_EQ(count_pixels(wall.picture(window), board::osd_colour(1)), 0u);
        EXPECT_EQ(lines(), "");
    });
}

// Each letter is another than its neighbours, and the input is black.
TEST_F(Captions, APartOfAWindowShowsTheLettersThatBeginThere) {
    start_with("1 on 625i50 black", [](ScaledWindows& wall) {
        video_input(0).changeSettings()->aspectMode = visin::ASPECT_FROM_STANDARD;
        CaptionGrid letters;
        for (u32 row = 0; row < letters.rows(); ++row)
            for (u32 column = 0; column < letters.columns(); ++column)
                letters.cells[row][column] = {u8('A' + (5 * row + column) % 26), CC_WHITE};
        osd_cc_buffer_get(0)->show(letters);
        const Request whole = {.width = 640, .height = 360, .captions = true};
        Window& window = wall.open(whole);
        wall.frames(45);
        const board::Picture all = wall.picture(window);
        const Rect first = {86, 11, 14, 22};
        // Without this check, a grid with no letters at all would pass the comparisons below.
        EXPECT_GT(count_pixels(all, first, board::osd_colour(CC_WHITE)), 20u);

        // Rows begin at 11, 33, 55 and so on, columns at 86, 100, 114. The part from y = 33
        // therefore keeps the second row, and the one from 34 loses it. The parts from x = 524 and
        // y = 320 start just past the edges of the last column, 520, and the last row, 319, and so
        // show no letter.
        const Rect parts[] = {{0, 0, 320, 360},  {320, 0, 320, 360},  {0, 180, 640, 180},
                              {0, 0, 640, 181},  {100, 33, 400, 200}, {100, 34, 400, 199},
                              {0, 0, 84, 360},   {524, 0, 116, 360},  {0, 320, 640, 40},
                              {200, 320, 12, 20}};
        for (const Rect& part : parts) {
            Request cut = whole;
            cut.visible = part;
            wall.move(window, cut);
            wall.frames(SETTLE);
            board::Picture expected(part.w, part.h);
            for (s32 y = part.y; y < part.y + part.h; ++y) {
                for (s32 x = part.x; x < part.x + part.w; ++x) {
                    // Taking off the remainder gives the left or top edge of the pixel's cell: x =
                    // 105 is 5 into its cell, which begins at 100. Left of the grid or above it
                    // the remainder is zero or negative and the test passes, but those pixels hold
                    // no letter.
                    const bool begins_here =
                        x - (x - first.x) % first.w >= part.x && y - (y - first.y) % first.h >= part.y;
                    if (begins_here) expected.at(x - part.x, y - part.y) = all.at(x, y);
                }
            }
            EXPECT_TRUE(wall.picture(window) == expected) << part.x << " " << part.y;
        }
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Captions, ASignalsTextStandsInItsWindow) {
    start_with("1 on 1080i50 captions=on teletext=on", [](ScaledWindows& wall) {
        constexpr u32 WHITE = 7, YELLOW = 3;
        Window& window = wall.open({.width = 960, .height = 540, .captions = true});
        // Each of the seven cells of "Input 1" is black, and all but the space have a letter.
        const auto expect_text = [&](Rect cell, u32 colour) {
            wall.frames(60);
            const board::Picture picture = wall.picture(window);
            // cell is a copy, so it can step along the text; number 5 is the space.
            for (u32 n = 0; n < 7; ++n, cell.x += cell.w) {
                const u32 ink = count_pixels(picture, cell, board::osd_colour(colour));
                // Letter and black together must fill the cell, so nothing of the input may show
                // through.
                EXPECT_EQ(ink + count_pixels(picture, cell, {}), u32(cell.w * cell.h)) << n;
                EXPECT_EQ(ink > 20, n != 5) << n;
            }
        };
        video_input(0).changeSettings()->ccChanDecHD = 1;
        expect_text({14 + 12 * 29, 16 + 14 * 32, 29, 32}, WHITE);
        selectDecodeServiceNum(0, 1);
        // This service has a grid of 42 columns: 960 / 43 = 22 pixels a cell, and seven centred
        // letters begin at column (42 - 7) / 2 = 17.
        expect_text({11 + 17 * 22, 16 + 14 * 32, 22, 32}, WHITE);
        video_input(0).changeSettings()->wstDecEnable = 1;
        expect_text({11 + 16 * 23, 10 + 10 * 42, 23, 42}, YELLOW);
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Captions, UploadsByDmaLeaveTheSameWordsAsByRegister) {
    const auto uploaded = [&](bool by_dma) {
        const std::string file = card.folder + "/uploads";
        start_with("1 on 1080i50", [&](ScaledWindows& wall) {
            TAVScaler& scaler = *ScalerContainer_t::getOutScaler(0);
            EXPECT_EQ(scaler.getOSDUploadDma() && scaler.getDmaUserProgram(), by_dma);
            wall.open({.width = 320, .height = 200});
            wall.frames(SETTLE);
            static u32 font[128 * 21];
            static char codes[1100];
            for (u32 n = 0; n < std::size(font); ++n) {
                // An odd factor keeps all 2688 words different, so a word in the wrong place
                // shows. The codes run from 1 to 127 and leave out 0.
                font[n] = n * 2654435761u;
                codes[n % 1100] = char(n % 127 + 1);
            }
            uc_scaler_osd_prog_font_table(0, 4, 32, 21, font);
            scaler.writeOSDCharBlock(4, 1100, codes, codes);

            std::ofstream words(file);
            for (const u32 block : {FIRST_INPUT_SCALER, FIRST_OUTPUT_SCALER}) {
                const board::ScalerUploads uploads = board::scaler_uploads(0, block);
                for (const u32 word : uploads.coefficients) words << word << " ";
                for (const auto& memories : {uploads.cells, uploads.fonts})
                    for (const auto& memory : memories)
                        words.write((const char*)memory.data(), sizeof memory);
            }
            // The memory keeps 32 lines for each letter, so the last of the 21 lines of letter 127
            // lies at 127 * 32 + 20. Finding it there proves that the upload ran to its end.
            EXPECT_EQ(board::scaler_uploads(0, FIRST_OUTPUT_SCALER).fonts[4][127 * 32 + 20],
                      font[128 * 21 - 1]);
            EXPECT_TRUE(shows_input(wall.picture(wall.all().front()), 0));
        });
        return file_bytes(file);
    };
    const std::string by_register = uploaded(false);
    // The offer must come after the first run, which has to go by register.
    board::scalers_offer_dma_uploads();
    EXPECT_TRUE(uploaded(true) == by_register);
}

}  // namespace
}  // namespace mv

/*
 * Checks the cursor on a small display: what it covers and gives back, its crosshair, and the
 * files its picture may come from. The tests move or show the cursor, call pass, and read back
 * pixels and dirty rectangles. Where a picture is needed, devfile_init comes before Cursor::load,
 * and until that load a shown cursor leaves no mark.
 */
#include "fs/devfile/devfile.h"
#include "tests/libvisout/scene/bitmap_files.h"
#include "tests/libvisout/scene/small_display.h"
#include "tests/support/storage/compact_flash_test.h"

namespace mv {
namespace {

using Cursors = CompactFlashTest;

TEST_F(Cursors, KeepWhatTheyCoverWithoutANodeBeingDrawn) {
    run([] {
        devfile_init();
        SmallDisplay d;
        LoggedNode box("box", d.at(100, 50, 20, 20), &d.root);
        d.cursor.show({d.X + 100, d.Y + 50});
        d.pass();
        EXPECT_EQ(d.pixel(100, 50), Colour::WHITE.word) << "there is no picture yet";
        Cursor::load();
        d.pass();
        EXPECT_EQ(d.pixel(100, 50), Colour::YELLOW.word);
        EXPECT_EQ(d.pixel(101, 51), Colour::BLACK.word);
        EXPECT_EQ(d.pixel(115, 52), 0x7f7f7f80u) << "its shadow";

        // The colour below changes while the cursor stays, so the shadow has to be blended anew,
        // with red instead of white.
        box.setColour(Colour::RED);
        d.pass();
        EXPECT_EQ(d.pixel(115, 52), 0x7f000080u);
        d.cursor.onEvent({PointerEvent::MOTION, d.X + 190, d.Y + 50});
        // An empty log means that the old place was restored without drawing a node. The new place
        // is cut to 10 columns, as the canvas ends at 200.
        EXPECT_EQ(d.pass(), "");
        EXPECT_EQ(d.dirty(), (std::vector<Rect>{{100, 50, 32, 32}, {190, 50, 10, 32}}));
        EXPECT_EQ(d.pixel(100, 50), Colour::RED.word);
        EXPECT_EQ(d.pixel(190, 50), Colour::YELLOW.word);

        d.cursor.onEvent({PointerEvent::VISIBILITY, 2, 0});
        d.pass();
        EXPECT_EQ(d.pixel(190, 50), Colour::BLUE.word);
        d.pass();
        EXPECT_TRUE(d.dirty().empty());
    });
}

TEST_F(Cursors, ACrosshairInvertsTwoBandsButNotWhereTheyCross) {
    run([] {
        SmallDisplay d;
        // Moves the canvas to the wall's origin, so that wall and canvas coordinates are the same
        // here.
        d.canvas.x = d.canvas.y = 0;
        Graphics::setRenderTarget({0, 0}, d.canvas.surface());
        Graphics::clearSurface(Colour::BLUE);
        Cursor::drawCrosshair(&d.canvas, {30, 40});
        Graphics::flush();
        // The bands are rows 40 and 41 and columns 30 and 31. Pixel 30, 40 lies in both and keeps
        // its blue, as if inverted twice, while 32, 42 lies in neither.
        EXPECT_EQ(d.dirty(), (std::vector<Rect>{{0, 40, 200, 2}, {30, 0, 2, 100}}));
        for (const Point p : {Point{199, 41}, {31, 99}}) EXPECT_EQ(d.pixel(p.x, p.y), ~Colour::BLUE.word);
        for (const Point p : {Point{30, 40}, {32, 42}}) EXPECT_EQ(d.pixel(p.x, p.y), Colour::BLUE.word);
    });
}

// fill_bytes is where the fill file is cut off, and 99999 is more than the largest file has, so it
// keeps the file whole. shown is the edge of the square that the cursor makes dirty.
struct CursorFiles {
    Size fill, mask;
    size_t fill_bytes;
    s32 shown;  // 32: the arrow
};
void PrintTo(const CursorFiles& f, std::ostream* out) {
    *out << f.fill.w << "_" << f.mask.w << "_" << f.fill_bytes;
}
class CursorPictures : public Cursors, public testing::WithParamInterface<CursorFiles> {};

TEST_P(CursorPictures, ComeFromSoundFilesOnly) {
    const CursorFiles& f = GetParam();
    const auto file = [](Size size, Colour all, size_t bytes) {
        const std::string bmp =
            bitmap_file(size.w, size.h, [=](s32, s32) { return rgb(all); }).substr(0, bytes);
        return Bytes(bmp.begin(), bmp.end());
    };
    make_volume("", 4096);
    put({{"cursor_fill.bmp", file(f.fill, Colour::RED, f.fill_bytes)},
         {"cursor_mask.bmp", file(f.mask, Colour::GREY, 99999)}});
    run_mounted([&] {
        devfile_init();
        SmallDisplay d;
        // Draws the whole tree first, so that the next pass has only the cursor to mark dirty.
        d.pass();
        Cursor::load();
        d.cursor.show({d.X, d.Y});
        d.pass();
        EXPECT_EQ(d.dirty(), (std::vector<Rect>{{0, 0, f.shown, f.shown}}));
        // The red fill under a grey mask mixes in halves with the blue root, which gives 7f007f.
        EXPECT_EQ(d.pixel(0, 0), f.shown == 32 ? Colour::YELLOW.word : 0x7f007f80);
        EXPECT_EQ(printed("Bitmap size exceeds maximum size, w:65 h:64 max:4096"), f.fill.w == 65);
    });
}
// 64 x 64 is exactly the 4096 pixels allowed and 65 x 64 is 4160. A fill of 30 x 30 is small
// enough but still leads to the arrow, as do files cut within the pixels, at 1000 bytes, or within
// the headers, at 26.
INSTANTIATE_TEST_SUITE_P(
    , CursorPictures,
    testing::Values(CursorFiles{{64, 64}, {64, 64}, 99999, 64}, CursorFiles{{64, 64}, {128, 128}, 99999, 64},
                    CursorFiles{{65, 64}, {64, 64}, 99999, 32}, CursorFiles{{30, 30}, {30, 30}, 99999, 32},
                    CursorFiles{{64, 64}, {64, 64}, 1000, 32}, CursorFiles{{64, 64}, {64, 64}, 26, 32}));

}  // namespace
}  // namespace mv

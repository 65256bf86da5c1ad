/*
 * Follows pixels from a canvas to the simulated frame buffer and the output pictures. Canvases
 * take their memory from one shared pool and keep a list of changed rectangles; transfer() copies
 * what that list covers. The tests check the list itself, then which blocks reach the frame
 * buffer, and finally whole pictures. A canvas that is drawn on without addDirtyRect() or
 * markAllDirty() is not due for copying, so the tests do both.
 */
#include <cstring>
#include <random>

#include "board/fpga/fpga.h"
#include "bsp/dma.h"
#include "libvisout/wall/gfxout_mgr.h"
#include "tests/support/video/display_test.h"

namespace mv {

static std::string text(const Rect& r) {
    return std::to_string(r.x) + " " + std::to_string(r.y) + " " + std::to_string(r.w) + " " +
           std::to_string(r.h);
}

class Canvases : public DisplayTest {
  protected:
    static std::string dirty() {
        std::string all;
        for (u32 i = 0; i < canvas(0).getDirtyCount(); ++i) all += text(canvas(0).getDirtyRect(i)) + ";";
        return all;
    }
};

TEST_F(Canvases, ShareOnePool) {
    expect_panic("abort", [] {
        canvas(0).setup(0, 0, 0, 0, 1366, 768);
        canvas(1).setup(0, 0, 0, 0, 8, 8);
        // A line of 1366 pixels needs 5464 bytes and is padded to 5472, which is 1368 pixels. The
        // next canvas therefore starts 1368 * 768 pixels further on.
        EXPECT_EQ(canvas(0).pitch, 5472u);
        EXPECT_EQ(canvas(1).pixels, canvas(0).pixels + 1368 * 768);
        GfxCanvas::releaseAll();
        EXPECT_EQ(canvas(1).pixels, nullptr);
        for (u32 id = 0; id < 4; ++id) canvas(id).setup(0, 0, 0, 0, 3840, 2160);
        // Four canvases of 3840 by 2160 use up the pool's 33177600 pixels exactly, so even one
        // more pixel has to panic.
        canvas(0).setup(0, 0, 0, 0, 1, 1, 1);
    });
    EXPECT_TRUE(printed("PixBufAllocator::allocate: failed 33177600 + 1 >= 33177600"));
}

TEST_F(Canvases, KeepWhatIsDirtyInTheirOwnCoordinates) {
    run([] {
        canvas(0).setup(3840, 0, 0, 0, 1280, 720);
        // Rectangles come in wall coordinates and are stored relative to the canvas, clipped to
        // it. 3900 becomes 60; the second loses its 10 columns and lines outside; the third ends
        // where the canvas begins and is dropped; the last is cut to 1280 - 110 = 1170 columns.
        for (const Rect r :
             {Rect{3900, 10, 50, 50}, {3830, -10, 20, 20}, {0, 0, 3840, 720}, {3950, 10, 5000, 50}})
            canvas(0).addDirtyRect(r);
        EXPECT_EQ(dirty(), "60 10 50 50;0 0 10 10;110 10 1170 50;");
        // Columns 60 to 109 and 110 to 1279 touch on the same lines, so they merge into one
        // rectangle.
        canvas(0).sortDirty();
        EXPECT_EQ(dirty(), "60 10 1220 50;0 0 10 10;");

        while (canvas(0).getDirtyCount() < GfxCanvas::MAX_DIRTY) canvas(0).addDirtyRect({3840, 0, 1, 1});
        // One rectangle more than the list can hold turns it into a single one that covers the
        // whole canvas.
        canvas(0).addDirtyRect({3840, 0, 1, 1});
        EXPECT_EQ(dirty(), "0 0 1280 720;");
    });
}

// ---- From a canvas to the frame buffer

class Transfers : public DisplayTest {
  protected:
    static u32* frame_buffer(u32 line) {  // of output 0
        return reinterpret_cast<u32*>(board::fpga_memory(0).memory() + 0x48000000 + line * 0x4000);
    }
    // "line:first-last" of each run of blocks that a transfer writes, of the first lines.
    static std::string moved(std::initializer_list<Rect> rects) {
        constexpr u32 LINES = 16;
        std::memset(frame_buffer(0), 0, LINES * 0x4000);
        for (const Rect& r : rects) canvas(0).addDirtyRect(r);
        transfer();
        std::string runs;
        for (u32 line = 0; line < LINES; ++line) {
            // A block is 128 pixels and counts as written if its second pixel is no longer zero,
            // so the canvas needs a colour other than zero there. The limit of 32 keeps the search
            // for a run's end from reading into the next line.
            const auto written = [&](u32 block) { return block < 32 && frame_buffer(line)[block * 128 + 1]; };
            for (u32 block = 0; block < 32; ++block) {
                if (!written(block)) continue;
                runs += std::to_string(line) + ":" + std::to_string(block) + "-";
                while (written(block + 1)) ++block;
                runs += std::to_string(block) + " ";
            }
        }
        return runs;
    }
};

TEST_F(Transfers, MoveOnlyTheBlocksThatChanged) {
    card.product = 10;
    run_displays([] {
        wall().setResolution(56, 0);  // 4096 wide: every bit of a line's mask
        apply();
        for (u32 y = 0; y < 16; ++y) std::fill_n(canvas(0).line(y), 4096, Colour::WHITE);
        transfer();
        EXPECT_EQ(moved({}), "");
        EXPECT_EQ(moved({{100, 10, 20, 3}}), "10:0-0 11:0-0 12:0-0 ");
        // Pixels 0 to 299 touch blocks 0, 1 and 2, and a block is copied whole.
        EXPECT_EQ(moved({{0, 0, 300, 1}}), "0:0-2 ");
        EXPECT_EQ(moved({{127, 3, 2, 1}}), "2:0-1 3:0-1 4:0-1 ");
        EXPECT_EQ(moved({{0, 0, 1, 1}, {256, 0, 256, 1}, {4095, 0, 9, 1}}), "0:0-0 0:2-3 0:31-31 ");
        EXPECT_EQ(moved({{0, 0, 4096, 1}}), "0:0-31 ");
    });
}

TEST_F(Transfers, BringRandomChangesToTheOutputs) {
    card.product = 10;
    run_displays([] {
        wall().setResolution(10, 0);  // 1366 by 768
        wall().setCanvas(1, -300, 77, 0, 0);
        apply();
        for (u32 id = 0; id < 2; ++id) paint(id);
        transfer();
        std::mt19937 random(1);
        for (u32 pass = 0; pass < 100; ++pass) {
            GfxCanvas& c = canvas(pass % 2);
            for (u32 n = random() % 6; n--;) {
                // Braces evaluate their elements from left to right, so the fixed seed gives the
                // same rectangles with any compiler.
                Rect r = {s32(random() % 1500) - 100, s32(random() % 900) - 100, s32(random() % 300),
                          s32(random() % 40)};
                // The list gets the rectangle unclipped and in wall coordinates, while the drawing
                // below is clipped and relative to the canvas.
                c.addDirtyRect({r.x + c.x, r.y + c.y, r.w, r.h});
                rect_intersect(r, {0, 0, s32(c.width), s32(c.height)});
                for (s32 y = r.y; y < r.y + r.h; ++y)
                    std::fill_n(c.line(y) + r.x, r.w, Colour(u32(random()) << 8 | A_MAX));
            }
            c.sortDirty();
            transfer();
        }
        for (u32 id = 0; id < 2; ++id) {
            const board::Picture picture = board::output_picture(id);
            for (u32 y = 0; y < canvas(id).height; ++y)
                ASSERT_TRUE(std::equal(
                    canvas(id).line(y), canvas(id).line(y) + canvas(id).width, &picture.at(0, y),
                    [](Colour c, board::Rgb p) { return c.word >> 8 == u32(p.r << 16 | p.g << 8 | p.b); }))
                    << "output " << id << " line " << y;
        }
    });
}

TEST_F(Transfers, SkipWhatLiesBeyondTheirTables) {
    run_displays([] {
        GfxOutDma& output = *GfxOutMgr::instance().getOutput(0);
        GfxCanvas::releaseAll();
        canvas(0).setup(0, 0, 0, 0, 128, 5000);
        paint(0);
        // The canvas has 5000 lines but output 0 has room for 4096 in the frame buffer, so the
        // rest must be left out. The second viewport must not write anything at column 128.
        static Viewport tall = {0, 0, 0, 0, 128, 5000, 0, 0}, nowhere = {0, 0, 128, 0, 128, 16, 4, 1};
        output.setCells(2, 1);
        output.setResolution(256, 5000);
        output.attachViewportToCell(&tall, 0, 0);
        output.attachViewportToCell(&nowhere, 1, 0);
        canvas(0).markAllDirty();
        transfer();
        EXPECT_EQ(frame_buffer(4095)[5], canvas(0).line(4095)[5].word);
        EXPECT_EQ(frame_buffer(4096)[5], 0u);  // the next output's first line
        EXPECT_EQ(frame_buffer(0)[128], 0u);
    });
}

TEST_F(Transfers, OfAWholeFrameFollowItsPitch) {
    run_displays([] {
        paint(2);
        GfxOutMgr::instance().getOutput(1)->transferFrame(canvas(2).surface());
        dma_wait(0);
        EXPECT_EQ(difference(1, 2, {0, 0, 1280, 720}), "");
    });
}

TEST_F(Transfers, GridMarksBlocksFromTheHighestBit) {
    expect_panic("abort", [] {
        static DMAGrid grid;
        grid.init(2047, 8);
        for (const Rect r : {Rect{-5, -5, 70, 6}, {2000, 7, 500, 500}, {0, 8, 9, 9}}) grid.mark(r);
        clear_console();
        grid.dump();
        EXPECT_EQ(lines(), "   0: c0000000\n   7: 00000001\n");
        grid.init(2048, 8);
    });
    EXPECT_TRUE(printed("width < DMA_MAX_PIXELS_PER_LINE"));
}

}  // namespace mv

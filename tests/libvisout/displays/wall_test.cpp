/*
 * Configures the video wall and checks what the outputs then show. The setters only note a wish
 * and return -1 for values out of range; apply() puts the wishes into effect, and paint() followed
 * by transfer() brings a pattern to the outputs for difference() to compare with a canvas. The
 * tests cover resolutions, frame rates, grid modes with gaps, several cells per output, and
 * settings that survive in storage.
 */
#include "board/fpga/spartan.h"
#include "fs/settings/nvcfg.h"
#include "lib/output/display_output.h"
#include "lib/util/bytes.h"
#include "libvisout/wall/gfxout_mgr.h"
#include "tests/support/host.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/video/display_test.h"

namespace mv {

enum : u32 {
    P720 = 5,
    P480 = 7,
    I1080_60 = 8,
    WXGA_1366 = 10,
    P1080 = 16,
    I1080_50 = 35,
    VGA = 48,
    UHD = 52,
    DCI_4K = 56
};

class Wall : public DisplayTest {
  protected:
    static void set_all(u32 raster) {
        for (u32 out = 0; out < 4; ++out) wall().setResolution(raster, out);
    }
    static void show() {
        for (u32 id = 0; id < 4; ++id) paint(id);
        transfer();
    }
};

// The parameter is a product number and the count of outputs that such a card has.
class WallOfProduct : public Wall, public testing::WithParamInterface<std::pair<u32, u32>> {};
TEST_P(WallOfProduct, GivesEachOutputItsCanvas) {
    const u32 outputs = GetParam().second;
    card.product = GetParam().first;
    run_displays([=] {
        show();
        // Each output is compared with the canvas of its own number; the first number past the
        // last output must have no picture at all.
        for (u32 out = 0; out < outputs; ++out) EXPECT_EQ(difference(out, out, {0, 0, 1280, 720}), "") << out;
        EXPECT_TRUE(board::output_picture(outputs).empty());
        EXPECT_EQ(wall().getRefreshRateHz(), 59.94);
        EXPECT_EQ(GfxOutMgr::instance().getAsid(1), 126u);
    });
}
INSTANTIATE_TEST_SUITE_P(, WallOfProduct,
                         testing::Values(std::pair(5u, 4u), std::pair(10u, 2u), std::pair(6u, 2u)));

TEST_F(Wall, ChangesOnlyWhenItIsUpdated) {
    run_displays([] {
        wall().setCanvas(0, 0, 0, 0, 0);
        // Each call has one argument just past its range, such as output 4 of 0 to 3, except for
        // the scale, whose numerator is zero. None of them may leave the wall dirty.
        for (const int result :
             {wall().setResolution(P1080, 4), wall().setResolution(RASTERS, 0), wall().setRefreshRate(8),
              wall().setCanvas(4, 1, 1, 1, 1), wall().setGaps(1, 1, 4), wall().setCellDims(1, 1, 4),
              wall().setOffsets(1, 1, 4), wall().set3DMode(1, 4), wall().setCustomScale(0, 1)})
            EXPECT_EQ(result, -1);
        EXPECT_FALSE(wall().isDirty());
        EXPECT_EQ(wall().getResolution(4), 0u);

        wall().setOffsets(3, 4, 0);  // no reason to set anything up again
        EXPECT_EQ(apply(), 0);
        EXPECT_EQ(lines(), "");
        EXPECT_FALSE(wall().isDirty());

        wall().setCanvas(1, -8, 9, 640, 360);
        display_output_set_standard(1, I1080_60);
        EXPECT_TRUE(wall().isDirty() && wall().isResolutionInterlaced(1));
        // The new standard is only pending here, so the output still reports the old one until
        // apply().
        EXPECT_EQ(display_output_standard(1), P720);
        apply();
        EXPECT_EQ(wall().getHOffset(0), 0);
        // The configured 640 by 360 is kept as given, but the canvas itself takes its height from
        // the raster, 1080 lines.
        EXPECT_EQ(std::tuple(canvas(1).x, canvas(1).y, canvas(1).configWidth, canvas(1).configHeight,
                             canvas(1).height),
                  std::tuple(-8, 9, 640, 360, 1080u));
    });
}

TEST_F(Wall, ShowsInterlacedRastersAsProgressiveOnes) {
    run_displays([] {
        // Both interlaced rasters map to a progressive one, 8 to 16 and 35 to 17, while
        // progressive rasters map to themselves. The output still remembers that it is interlaced.
        const u32 rasters[] = {I1080_60, I1080_50, P1080, P480}, processed[] = {16, 17, 16, P480};
        for (u32 out = 0; out < 4; ++out) display_output_set_standard(out, rasters[out]);
        apply();
        for (u32 out = 0; out < 4; ++out) {
            EXPECT_EQ(display_output_standard(out), processed[out]);
            EXPECT_EQ(display_output_is_interlaced(out), out < 2);
        }
        paint(1);
        transfer();
        EXPECT_EQ(difference(1, 1, {0, 0, 1920, 1080}), "");
        EXPECT_EQ(GfxOutMgr::instance().getTotalHeight(1), 1125u);
    });
}

TEST_F(Wall, SwitchesTheClockOnlyForAnotherFamily) {
    run_displays([] {
        // The rates fall into three families: those over 1001 use clock 0, 24, 30, 48 and 60 Hz
        // style rates over 1000 use clock 1, and 25 and 50 Hz use clock 2. The order matters,
        // because a step expects -1 when the step before it was in the same family, as with
        // 60000/1000 followed by 48000/1000.
        const struct {
            u32 rate, num, den;
            int clock;  // -1: as it was
        } steps[] = {{6, 30000, 1001, -1}, {0, 60000, 1000, 1}, {3, 48000, 1000, -1}, {7, 25000, 1000, 2},
                     {2, 50000, 1000, -1}, {4, 48000, 1001, 0}, {5, 30000, 1000, 1},  {1, 60000, 1001, 0}};
        for (const auto& step : steps) {
            display_set_wall_mode(step.rate);
            const std::string written = writes(apply);
            const size_t at = written.find("S:56=");
            // The digit after "S:56=" is the clock chosen; no such write means that the clock was
            // left alone.
            EXPECT_EQ(at == written.npos ? -1 : written[at + 5] - '0', step.clock) << step.rate;
            EXPECT_EQ(std::pair(output_frame_rate_num(), output_frame_rate_den()),
                      std::pair(step.num, step.den));
            EXPECT_EQ(wall().getWallMode(), WALL_1TO1);
        }
    });
}

TEST_F(Wall, KeepsTheOldSettingsOfAnOutputThatItRefuses) {
    run_displays([] {
        set_all(UHD);
        EXPECT_EQ(apply(), 0);
        EXPECT_EQ(canvas(3).pixels, canvas(0).pixels + 3 * 3840 * 2160);

        set_all(VGA);
        apply();
        // Outputs 0, 2 and 3 ask for something that is refused, yet the valid change of output 1
        // goes through in the same apply(). That is why output 1 alone is compared over 720
        // columns.
        wall().setResolution(DCI_4K, 0);
        wall().setResolution(P480, 1);
        wall().setCellDims(3, 3, 2);
        wall().setCellDims(0, 1, 3);
        EXPECT_EQ(apply(), -1);
        show();
        for (u32 out = 0; out < 4; ++out)
            EXPECT_EQ(difference(out, out, {0, 0, out == 1 ? 720 : 640, 480}), "") << out;
        clear_console();
        apply();
        EXPECT_EQ(lines(), "") << "it must not try again";

        wall().setWallMode(WALL_2X1);
        // In 32 bits the width 2 * 640 + gap wraps round to 1024, which looks plausible. The wall
        // must still refuse it and go back to its former mode and canvas.
        wall().setGaps(0xFFFFFF00, 0, 0);
        apply();
        EXPECT_EQ(wall().getWallMode(), WALL_1TO1);
        EXPECT_EQ(canvas(0).width, 640u);
    });
}

TEST_F(Wall, CutsOneCanvasUpInTheGridModes) {
    run_displays([] {
        constexpr s32 W = 640, H = 480;
        const struct {
            u32 mode, gap, cols, rows;
        } grids[] = {{WALL_2X2, 0, 2, 2},
                     {WALL_4X1, 8, 4, 1},
                     {WALL_1X4, 3, 1, 4},
                     {WALL_1X2, 0, 1, 2},
                     {WALL_2X1, 0, 2, 1}};
        set_all(VGA);
        for (const auto& g : grids) {
            wall().setWallMode(g.mode);
            wall().setGaps(g.gap, g.gap, 0);
            apply();
            // Gaps lie only between outputs, so there is one fewer than there are columns: four
            // columns with a gap of 8 make 4 * 648 - 8 = 2584 pixels.
            EXPECT_EQ(canvas(0).width, g.cols * (W + g.gap) - g.gap);
            EXPECT_EQ(canvas(0).height, g.rows * (H + g.gap) - g.gap);
            EXPECT_EQ(canvas(1).pixels, nullptr);
            transfer();  // what lay in the pool: the pattern must come as a change
            canvas(0).markAllDirty();
            show();
            // Outputs fill the grid row by row, and the pixels under a gap are shown by none. In
            // the 4 by 1 grid output 3 starts at 3 * 648 = 1944.
            for (u32 out = 0; out < g.cols * g.rows; ++out)
                EXPECT_EQ(
                    difference(out, 0,
                               {s32(out % g.cols * (W + g.gap)), s32(out / g.cols * (H + g.gap)), W, H}),
                    "")
                    << "mode " << g.mode << " output " << out;
        }
    });
}

TEST_F(Wall, ComesBackFromModesWithoutACanvas) {
    run_displays([] {
        set_all(VGA);
        for (u32 round = 0; round < 3; ++round) {  // no viewport may get lost
            for (u32 out = 0; out < 4; ++out) wall().setCellDims(3, 2, out);
            // Of these modes only the 2 by 2 grid has a canvas. In the others transfer() is called
            // with none, which must do no harm.
            for (const u32 mode : {WALL_2X2, WALL_CUSTOM, wall_mode_t(5), wall_mode_t(8), WALL_NONE}) {
                wall().setWallMode(mode);
                EXPECT_EQ(apply(), 0);
                EXPECT_EQ(canvas(0).pixels != nullptr, mode == WALL_2X2);
                if (mode != WALL_2X2) transfer();
            }
            for (u32 out = 0; out < 4; ++out) wall().setCellDims(1, 1, out);
            wall().setWallMode(WALL_1TO1);
            apply();
        }
        show();
        for (u32 out = 0; out < 4; ++out) EXPECT_EQ(difference(out, out, {0, 0, 640, 480}), "") << out;
    });
}

TEST_F(Wall, HasAViewportForEachCell) {
    run_displays([] {
        wall().setWallMode(WALL_2X1);
        wall().setGaps(10, 20, 0);
        for (u32 out = 0; out < 2; ++out) wall().setCellDims(2, 2, out);
        apply();
        FixedPList<6> list;
        const GfxOutDma& second = *GfxOutMgr::instance().getOutput(1);
        ASSERT_EQ(second.getViewportsOnLine(&list, 720), 2u);
        const auto& vp = *static_cast<Viewport*>(plistElemData(plistTail(&list)));
        EXPECT_EQ(std::tuple(vp.globalX, vp.globalY, vp.localX, vp.localY, vp.width, vp.height),
                  std::tuple(3 * 1290, 740, 1280, 720, 1280u, 720u));
        EXPECT_EQ(second.getViewportsOnLine(&list, 1440), 0u);
        EXPECT_EQ(second.getViewports(&list), 4u);
    });
}

TEST_F(Wall, StoresItsSettings) {
    // One byte less than the buffer is read below, so the zeroed static array always ends in a
    // terminator for host().
    static char json[1024];
    run_displays([] {
        open_settings();
        EXPECT_EQ(wall().readJson(), 0);
        wall().setResolution(P1080, 2);
        wall().setRefreshRate(7);
        wall().setCanvas(1, -2, 0, 0, 0);
        wall().set3DMode(9, 3);
        apply();
        wall().saveProps();
        wall().saveProps3d();
        EXPECT_EQ(wall().writeJson(), 1);
        nvcfg_read(9010, json, sizeof json - 1);
        u8 record[200];
        // The record is 47 big-endian words. Word 0 counts the canvases, word 2 is the x of canvas
        // 1, word 20 the raster of output 2 and word 22 the refresh rate.
        ASSERT_EQ(nvcfg_read(3600, record, sizeof record), 188);
        for (const auto& [word, value] : {std::pair(0, 4), {2, -2}, {20, 16}, {22, 7}, {46, 1}})
            EXPECT_EQ(s32(load_be32(record + 4 * word)), value) << word;

        // A stored count of 40 canvases exceeds what exists. Loading must still bring back the
        // other values and not run past the real canvases.
        store_be32(record, 40);  // canvases
        nvcfg_store(3600, record, 188);
        wall().loadDefaults();
        clear_console();
        EXPECT_EQ(wall().readJson(), 1);
        EXPECT_EQ(lines(), "");
        wall().loadProps();
        wall().loadProps3d();
        apply();
        EXPECT_EQ(
            std::tuple(wall().getResolution(2), wall().getRefreshRate(), canvas(1).x, wall().get3DMode(3)),
            std::tuple(16u, 7u, -2, 9u));
        EXPECT_EQ(canvas(0).width, 1280u) << "there are as many as outputs";

        // Rate 7 is the highest, so a record with 8 must be turned down without marking the wall
        // dirty.
        store_be32(record + 4 * 22, 8);  // a rate that there is not
        nvcfg_store(3600, record, 188);
        wall().loadProps();
        EXPECT_FALSE(wall().isDirty());
    });
    // The JSON holds rates in hundredths of a hertz: rate 7 is 25000/1000, hence 2500 for each
    // display.
    EXPECT_EQ(host("jq -c '[.displays[] | .resolution_id, .refresh_rate]'", json),
              "[5,2500,5,2500,16,2500,5,2500]\n");
}

}  // namespace mv

/*
 * Places video windows on the wall and reads back which hardware slots show them. Setters change
 * the window list, the video manager's pass turns it into regions for each output, and frame()
 * takes these over and writes them to the slots, as the frame's own work would. slots() then reads
 * the simulated registers as text. Without a call of frame() a change does not show, so each test
 * calls it before it looks.
 */
#include "board/fpga/fpga.h"
#include "libvisout/windows/video_cmd_buf.h"
#include "libvisout/windows/video_manager.h"
#include "libvisout/windows/video_win_mgr.h"
#include "libvisout/windows/window_regions.h"
#include "sw/cardinfo.h"
#include "sw/sdi/visout_hardware.h"
#include "tests/support/video/display_test.h"
#include "zyk/clock.h"

namespace mv {

class Windows : public DisplayTest {
  protected:
    static VideoWinMgr& windows() { return getVideoWinMgr(); }
    static s32 open(u32 display, const Rect& r, s32 z = 0) {
        const s32 win = windows().allocWindow();
        windows().setTargetDisplay(win, display);
        windows().posWindow(win, r.x, r.y);
        windows().sizeWindow(win, r.w, r.h);
        windows().setWindowZOrder(win, z);
        // The stream gets the window's own number, which lets the tests recognise a window by its
        // page.
        windows().setStreamId(win, win, 0);
        windows().setWindowVisible(win, true);
        return win;
    }
    static WindowRegion region(u32 output, u32 n) {
        // The region is returned as a copy, made while the guard still holds the lock.
        const WindowsGuard guard;
        return windowRegions(output)[n];
    }
    // The video manager's pass, and then the frame's work: the page of window n is n.
    static void frame() {
        VideoManager::instance().wake();
        // The pass runs in the manager's own time, so it needs a moment before its regions can be
        // taken over.
        sleep_ms(2);
        const WindowsGuard guard;
        takeNextWindowRegions();
        for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out) {
            u32 slot = 0;
            u64 in_front = 0;
            for (const WindowRegion& region : windowRegions(out)) {
                visout::hw_set_win_page(out, slot, region.asid);
                visout::hw_win_update(out, slot);
                in_front |= u64(region.inFront) << slot++;
            }
            // Shifting a 64-bit value by 64 is undefined, so a full set of slots gets its mask of
            // ones separately.
            visout::hw_set_windows_enabled(out, slot < 64 ? (u64(1) << slot) - 1 : ~u64(0));
            visout::hw_set_windows_in_front(out, in_front);
        }
    }
    // "window@x,y WxH" of the slots that are on, as a card with two banks has them; "^" for one in front.
    static std::string slots(u32 out) {
        constexpr int FIRST_LINE = 26;
        std::string all;
        for (u32 slot = 0; slot < 64; ++slot) {
            const auto bit = [&](u32 reg) {
                // Outputs are numbered across two banks, so output 3 is number 1 of bank 1. Each
                // register holds one bit per slot.
                return board::fpga_output_register(out % 2, out / 2, reg) >> slot & 1;
            };
            if (!bit(0x13)) continue;
            const board::OutputWindow w = board::fpga_output_window(out % 2, out / 2, slot);
            char text[64];
            // Positions are signed 16-bit values, as a window may start left of or above the
            // picture. The register counts 26 lines more than the wall does.
            std::snprintf(text, sizeof text, "%u@%d,%d %ux%u%s; ", w.page, s16(w.x), s16(w.top) - FIRST_LINE,
                          w.width, w.height, bit(0x42) ? "^" : "");
            all += text;
        }
        return all;
    }
};

TEST_F(Windows, GetSlotsFromLeftToRight) {
    run_displays([] {
        // Windows are numbered as they are opened, 0 to 6, and go to slots by their x rather than
        // their z. The x is rounded down to a multiple of 4, so 103 becomes 100.
        open(0, {103, 7, 320, 180});
        open(0, {-100, -50, 400, 200}, 1);
        open(0, {-400, 0, 400, 10});  // these three show nothing
        open(0, {1280, 0, 400, 10});
        open(0, {0, 0, 0, 10});
        open(3, {8, 719, 64, 64});
        open(0, {100, 300, 32, 32});
        EXPECT_EQ(slots(0), "");
        frame();
        EXPECT_EQ(slots(0), "1@-100,-50 400x200^; 0@100,7 320x180; 6@100,300 32x32; ");
        EXPECT_EQ(slots(1) + slots(2) + slots(3), "5@8,719 64x64; ");
        // The slot keeps the full 400 by 200 at -100,-50, while the region has what is visible:
        // 100 columns and 50 lines are cropped, which leaves 300 by 150.
        const WindowRegion r = region(0, 0);
        EXPECT_EQ(std::tuple(r.cropX, r.cropY, r.outX, r.outY, r.width, r.height),
                  std::tuple(100u, 50u, 0, 0, 300u, 150u));

        windows().posWindow(1, 200, 0);
        windows().setWindowVisible(1, true);
        windows().setWindowZOrder(0, 2);
        frame();
        EXPECT_EQ(slots(0), "6@100,300 32x32; 0@100,7 320x180^; 1@200,0 400x200; ");

        windows().setWindowVisible(0, false);
        windows().freeWindow(6);
        // The number is given out again at once, and its new owner must not inherit the visibility
        // of the old one.
        EXPECT_EQ(windows().allocWindow(), 6);
        EXPECT_FALSE(windows().isWindowVisible(6));
        frame();
        EXPECT_EQ(slots(0), "1@200,0 400x200; ");
        // With nothing changed since the last pass, waking the manager must not cause a single
        // write.
        EXPECT_EQ(writes([] {
                      VideoManager::instance().wake();
                      sleep_ms(2);
                  }),
                  "");
    });
}

TEST_F(Windows, OverlapByAFewColumnsOnlyWhereThatCoversNoOther) {
    run_displays([] {
        // Window 1 ends at column 856 and so covers the first 4 columns of window 0, which its
        // mark puts into effect.
        open(0, {852, 0, 424, 240});
        open(0, {428, 0, 428, 240}, 1);
        frame();
        EXPECT_EQ(slots(0), "1@428,0 428x240^; 0@852,0 424x240; ");
        // The new window covers part of window 1, from column 428 to 555. Window 1 then loses its
        // mark, although its z is still above that of window 0.
        open(0, {300, 80, 256, 144}, 2);
        frame();
        EXPECT_EQ(slots(0), "2@300,80 256x144^; 1@428,0 428x240; 0@852,0 424x240; ");
    });
}

TEST_F(Windows, GetASlotInEachViewportThatShowsThem) {
    run_displays([] {
        wall().setWallMode(WALL_2X1);
        wall().setCellDims(2, 1, 0);
        wall().setCellDims(2, 1, 1);
        apply();
        // Each cell is 1280 wide, so columns 1200 to 2599 reach into three of them: two on output
        // 0 and one on output 1, where 2560 - 1200 = 1360 columns are cropped. The window on
        // display 1 does not appear, because this mode has only canvas 0.
        open(0, {1200, 0, 1400, 16});
        open(0, {1240, 20, 16, 16});
        open(1, {2600, 0, 16, 16});
        frame();
        EXPECT_EQ(slots(0), "0@1200,0 1400x16; 1@1240,20 16x16; 0@1200,0 1400x16; ");
        EXPECT_EQ(slots(1), "0@1200,0 1400x16; ");
        EXPECT_EQ(std::pair(region(0, 2).outX, region(1, 0).cropX), std::pair(1280, 1360u));
    });
}

TEST_F(Windows, BeyondTheLastSlotAreNotShown) {
    run_displays([] {
        // Window 0 goes to display 1 and the other 127 to display 0, placed from right to left.
        // The 64 slots go to the leftmost ones, 127 down to 64, and the last of these is at (127 -
        // 64) * 4 = 252.
        for (s32 n = 0; n < 128; ++n) EXPECT_EQ(open(n == 0, {(127 - n) * 4, 0, 4, 4}), n);
        // All 128 windows are taken, so the number returned is one past the last, and the setters
        // refuse it.
        EXPECT_EQ(open(0, {0, 0, 9, 9}), 128);
        frame();
        EXPECT_TRUE(slots(0).starts_with("127@0,0 4x4; ") && slots(0).ends_with(" 64@252,0 4x4; "))
            << slots(0);
        EXPECT_EQ(slots(1), "0@508,0 4x4; ");
    });
}

TEST_F(Windows, StayAsTheyAreWhileTheManagerPauses) {
    run_displays([] {
        open(0, {40, 0, 8, 8});
        frame();
        VideoManager::instance().pause();
        windows().posWindow(0, 80, 0);
        frame();
        EXPECT_EQ(slots(0), "0@40,0 8x8; ");
    });
}

TEST_F(Windows, OfOutputsThatTheCardLacksDontReachItsInputs) {
    card.product = 10;
    run_displays([] {
        windows().commit();
        const std::string written = writes(frame);
        // This shows that the frame did write registers, so that finding none of the other kind
        // means something.
        EXPECT_NE(written.find("0:0xc013="), written.npos);
        EXPECT_EQ(written.find("0:0x1"), written.npos);
    });
}

TEST_F(Windows, KeepTheirProperties) {
    run_displays([] {
        const s32 win = open(2, {13, 7, 640, 360}, -1);
        EXPECT_EQ(windows().setWindowScale(win, 3, 4), 0);
        windows().setCropRect(win, -5, 10, 5000, 20);
        // Reading the flag also clears it, so the refused calls below can be seen to leave it
        // clear.
        EXPECT_TRUE(windows().testAndClearChanged());
        for (const int result : {windows().setWindowScale(win, 0, 1), windows().setWindowScale(win, 1, 5),
                                 windows().posWindow(128, 0, 0), windows().setOutputGeometry(1, 1, 1, 1, 4)})
            EXPECT_EQ(result, -1);
        EXPECT_FALSE(windows().testAndClearChanged());
        windows().lock();
        const Rect crop = static_cast<VideoWindow*>(plistElemData(windows().getWindowList()))->crop.rect();
        windows().unlock();
        EXPECT_EQ(std::tuple(crop.x, crop.y, crop.w, crop.h), std::tuple(0, 10, 640, 20));
        windows().dump();
        WindowCmdBufs::instance().dump();
        EXPECT_EQ(
            lines(),
            "Window Properties\n"
            "Window: vis: 1 canvas 2 stream: 0 pos/size: 12,7,640,360 z: -1 scale: 1,4 crop: 0,0,640,360\n"
            "Window Commands\nPA Command List (0 cmds)\nED Command List (0 cmds)\n");
    });
}

TEST_F(Windows, HaveABudgetOfPixelsForEachLine) {
    run_displays([] {
        wall().setResolution(16, 1);
        wall().setRefreshRate(0);  // 1080 lines at 60 Hz: 11574 pixels
        apply();
        for (const s32 y : {0, 50, 99}) open(1, {0, y, 3840, 100});
        open(0, {0, 0, 3840, 1000});
        const s32 win = open(1, {});
        const struct {
            s32 y, width;
            bool too_much;
        } cases[] = {{99, 54, false}, {99, 55, true}, {100, 55, false}, {-1, 55, false}, {0, 55, true}};
        for (const auto& c : cases) {
            windows().posWindow(win, 0, c.y);
            windows().sizeWindow(win, c.width, 100);
            EXPECT_EQ(windows().exceedsBandwidth(1), c.too_much) << c.y << " " << c.width;
        }
        windows().setWindowVisible(win, false);
        EXPECT_FALSE(windows().exceedsBandwidth(1));
        EXPECT_FALSE(windows().exceedsBandwidth(4));
    });
}

TEST_F(Windows, WithANegativeNumberAreAPanic) {
    // A number that is too high, such as 128, only yields -1, but a negative one stops the
    // program.
    expect_panic("abort", [] {
        windows().init();
        windows().posWindow(-1, 0, 0);
    });
    EXPECT_TRUE(printed("win != NULL"));
}

}  // namespace mv

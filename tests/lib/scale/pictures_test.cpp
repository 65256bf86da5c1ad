// From the signal on an input to the picture in a window's slot, by the card's own interrupts.
#include <random>

#include "board/fpga/scalers/scaler_blocks.h"
#include "captions/osd/osd_caption_buffer.h"
#include "lib/scale/uc_scaler.h"
#include "libvisin/pages/vid_pg_mgr.h"
#include "sw/cardinfo.h"
#include "sw/sdi/tav_hardware.h"
#include "sw/sources/input_scaler.h"
#include "sw/sources/vidcfg.h"
#include "sw/sources/video_stream.h"
#include "tests/lib/scale/scalers_test.h"
#include "tests/support/host.h"
#include "tests/support/video/fault_log.h"
#include "tests/support/video/scene.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using board::Picture;
using Pictures = ScalersTest;

u32 area(const Picture& picture) { return picture.width * picture.height; }
// An empty picture does not count as black, so one that is missing cannot pass.
bool is_black(const Picture& picture) { return area(picture) && count_pixels(picture, {}) == area(picture); }

class Product : public ScalersTest, public testing::WithParamInterface<u32> {
  protected:
    // The product has to be set before start_with starts the card.
    Product() { card.product = GetParam(); }
};
INSTANTIATE_TEST_SUITE_P(Pictures, Product, testing::Values(5, 8, 10, 2));

TEST_P(Product, ShowsEachRequest) {
    // Later lines override the first. Signals number the inputs from 1 and the requests below from
    // 0, so "2 1080i50" is .input = 1.
    const char* const signals =
        "all on 1080p59.94\n2 1080i50\n3 625i50\n4 525i59.94\n5 720p50\n6 1080i59.94\n7 625i50\n"
        "8 1080p50b\n9 625i50\n13 captions=on";
    start_with(signals, [](ScaledWindows& wall) {
        constexpr u32 BLURRED = 5, FITTED = 6, LETTERBOXED = 8, CAPTIONED = 12;
        const u32 last = cardinfo_num_video_inputs() - 1;
        // part is the expected share of the input, and bars_around the picture between black bars,
        // in window pixels. Crops are in ten-thousandths: 7000 + 5000 runs past 10000, which
        // leaves 0.3 of the width, and a crop of zero width shows the whole input. An offset of
        // 300 in a window 900 wide hides the first third. Fitting 4:3 into 640 by 360 gives a
        // width of 360 * 4 / 3 = 480, with (640 - 480) / 2 = 80 at each side.
        const struct {
            const char* name;
            Request request;
            InputPart part = {};
            Rect bars_around = {};
        } cases[] = {
            {"first bank", {.input = 0}},
            {"last bank", {.display = 1, .input = last}},
            {"from the last bank", {.input = last, .width = 640, .height = 360}},
            {"from the first bank", {.display = 1, .input = 0, .width = 322, .height = 181}},
            {"crop", {.input = 9, .crop = {1000, 5000, 4000, 3000}}, {0.1, 0.5, 0.4, 0.3}},
            {"crop to the edge",
             {.input = last - 1, .crop = {3300, 5700, 6700, 4300}},
             {0.33, 0.57, 0.67, 0.43}},
            {"crop beyond the edge", {.input = 10, .crop = {7000, 0, 5000, 10000}}, {0.7, 0, 0.3, 1}},
            {"empty crop", {.input = 10, .crop = {0, 0, 0, 5000}}},
            {"partly outside",
             {.display = 1, .input = 11, .width = 900, .height = 600, .visible = {300, 0, 600, 200}},
             {1 / 3.0, 0, 2 / 3.0, 1 / 3.0}},
            {"interlaced", {.input = 1, .width = 960, .height = 600}},
            {"625 lines", {.input = 2, .width = 800, .height = 600}},
            {"525 lines", {.display = 1, .input = 3}},
            {"720 lines, tiny", {.input = 4, .width = 64, .height = 36}},
            {"level B", {.input = 7}},
            {"blur", {.input = BLURRED}, {.slack = 1 / 16.0}},
            {"fitted", {.input = FITTED, .width = 640, .height = 360}, {}, {80, 0, 480, 360}},
            {"letterboxed",
             {.input = LETTERBOXED, .width = 400, .height = 300},
             {0, 0.125, 1, 0.75},
             {0, 37, 400, 225}},
        };
        input_blur_set(BLURRED, true);
        video_input(FITTED).changeSettings()->aspectMode = visin::ASPECT_FROM_STANDARD;
        video_input(LETTERBOXED).changeSettings()->aspectMode = visin::ASPECT_FROM_DECODER;
        video_input(LETTERBOXED).setAspectSource(visin::ASPECT_SOURCE_AFD);
        video_input(LETTERBOXED).ancillary()->afd = 10 << 1;  // 16:9 within a 4:3 frame
        video_input(CAPTIONED).changeSettings()->ccChanDecHD = 1;
        const Window& captioned =
            wall.open({.display = 1, .input = CAPTIONED, .height = 400, .captions = true});
        std::vector<Window*> windows;
        for (const auto& c : cases) windows.push_back(&wall.open(c.request));
        wall.frames(SETTLE);

        std::vector<u64> frames;
        for (const auto& c : cases) {
            SCOPED_TRACE(c.name);
            const Window& window = *windows[&c - cases];
            const Picture picture = wall.picture(window);
            const Rect whole = {0, 0, window.visible.w, window.visible.h};
            const Rect inside = c.bars_around.w ? c.bars_around : whole;
            EXPECT_TRUE(shows_input(picture, inside, window.input, c.part));
            // Black must cover the bars and nothing else; for the fitted window that is 640 * 360
            // - 480 * 360 = 57600 pixels.
            EXPECT_EQ(count_pixels(picture, {}), u32(whole.w * whole.h - inside.w * inside.h));
            frames.push_back(wall.source(window).number);
        }
        const Picture blurred = wall.picture(*windows[14]);
        // Index 14 is the blur case, so inserting a case before it moves this index. The pixels
        // compared are (0, 0) and (14, 7), which must fall into one coarse block.
        EXPECT_EQ(blurred.at(0, 0), blurred.at(480 / 32 - 1, 270 / 32 - 1));

        board::input_signal_set("1 625i50\n3 1080i59.94");
        wall.frames(11 * 60);  // longer than a scaler may be silent
        for (u32 n = 0; n < windows.size(); ++n) {
            const Window* const window = windows[n];
            // 660 frames last about 11 seconds and the division rounds down, so both 10 and 11
            // mean that the input kept running.
            const u64 seconds = (wall.source(*window).number - frames[n]) /
                                board::input_signal(window->input).format->field_rate;
            // These two inputs got a new standard, so their old frame numbers cannot be compared.
            if (window->input == 0 || window->input == 2)
                EXPECT_TRUE(shows_input(wall.picture(*window), window->input)) << "in its new standard";
            else
                EXPECT_TRUE(seconds == 10 || seconds == 11) << cases[n].name << " is " << seconds;
        }

        const Picture with_text = wall.picture(captioned);  // in its last row
        EXPECT_TRUE(shows_input(with_text, {0, 0, 480, 300}, CAPTIONED, {0, 0, 1, 0.75}));
        EXPECT_GT(count_pixels(with_text, {0, 300, 480, 100}, board::osd_colour(CC_WHITE)), 100u);
        EXPECT_GT(count_pixels(with_text, {0, 300, 480, 100}, {}), 1000u);
        EXPECT_EQ(count_pixels(with_text, board::FAULT_COLOUR), 0u);
        EXPECT_EQ(lines(), "");
    });
}

TEST_P(Product, UsesEveryPipelineOfABank) {
    start_with("all on 720p59.94", [](ScaledWindows& wall) {
        // A scaler has six pipelines, and no more than six scalers of the bank are counted, which
        // makes 36 at most.
        const u32 pipelines = 6 * std::min(cardinfo_scalers_per_bank(), 6u);
        const u32 inputs = cardinfo_num_video_inputs();
        // The width differs for each n, so no two windows can share a stream and each needs a
        // pipeline of its own.
        for (u32 n = 0; n < pipelines; ++n)
            wall.open({.display = 1, .input = n * 7 % inputs, .width = s32(96 + 2 * n), .height = 54});
        wall.frames(SETTLE);
        for (u32 frame = 0; frame < 2; ++frame, wall.frames(1)) {
            for (const Window& window : wall.all()) {
                EXPECT_TRUE(shows_input(wall.picture(window), window.input)) << window.lsid;
                // A scaler has 12 entries, so six of them use 0 to 71.
                EXPECT_LT(uc_scaler_lsid_current_entry(window.lsid), 72u) << "graphics lie there";
            }
        }
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Pictures, EveryFrameIsShownOnce) {
    start_with("21 on 1080p59.94", [](ScaledWindows& wall) {
        const Window& window = wall.open({.input = 20, .width = 64, .height = 36});
        wall.frames(2 * 60);
        for (u32 frame = 0; frame < 14; ++frame) {
            const u64 number = wall.source(window).number;
            const Picture before = wall.picture(window);
            wall.frames(1);
            EXPECT_EQ(wall.source(window).number, number + 1);
            // The signals are moving, so the corner pixel changes with each new picture.
            EXPECT_NE(wall.picture(window).at(0, 0), before.at(0, 0));
        }
    });
}

TEST_F(Pictures, AChangeOfStandardLeavesNoRemnants) {
    start_with("1 on 1080i59.94", [](ScaledWindows& wall) {
        const Window& window = wall.open({.input = 0});
        wall.frames(SETTLE);
        for (const std::string standard : {"720p25", "1080i50", "625i50"}) {
            SCOPED_TRACE(standard);
            const visin::rasstd_t before = vidcfg_get_raster_standard(0);
            board::input_signal_set("1 " + standard);
            while (vidcfg_get_raster_standard(0) == before) wall.frames(1);
            wall.frames(1);
            // While the new standard settles, a frame may be black, but it may not hold fault
            // pixels, show the old standard or go back to an earlier picture. Only the first frame
            // may be without a page.
            for (u64 frame = 0, newest = 0; frame < 30; ++frame, wall.frames(1)) {
                EXPECT_EQ(count_pixels(wall.picture(window), board::FAULT_COLOUR), 0u) << frame;
                EXPECT_TRUE(frame == 0 || uc_scaler_lsid_current_entry(window.lsid) != UC_SCALER_NO_PAGE)
                    << "what lies beneath shows through in frame " << frame;
                if (is_black(wall.picture(window))) continue;
                const board::InputFrame source = wall.source(window);
                EXPECT_EQ(source.format->name, standard) << frame;
                EXPECT_GE(source.number, newest) << frame;
                newest = source.number;
            }
            EXPECT_TRUE(shows_input(wall.picture(window), 0));
        }
    });
}

TEST_F(Pictures, AStreamWithoutAScalerIsBlackAndReported) {
    start_with("all on 720p59.94", [](ScaledWindows& wall) {
        // These 24 streams use up the pipelines of the bank, so the next one gets none.
        for (u32 input = 0; input < 24; ++input) wall.open({.input = input});
        wall.frames(SETTLE);
        Window& last = wall.open({.input = 30});
        wall.frames(SETTLE);
        EXPECT_TRUE(is_black(wall.picture(last)));
        EXPECT_EQ(lines(),
                  "uc_scaler_assign: stream 24 failed to be assigned!\n\tLSID 24 x 480 y 270 w 129600\n");

        wall.move(last, {.input = 30, .width = 640, .height = 360});  // the heaviest now
        wall.frames(SETTLE);
        EXPECT_TRUE(shows_input(wall.picture(last), 30));
        // Heavier streams are served first: 640 * 360 = 230400 now beats 480 * 270 = 129600, and
        // the last of the equal ones loses its place.
        EXPECT_TRUE(is_black(wall.picture(*std::next(wall.all().begin(), 23))));
    });
}

TEST_F(Pictures, ACropIsWhatNetpbmMakesOfIt) {
    start_with("20 on 1080p50 frozen", [](ScaledWindows& wall) {
        // The input's page keeps its full size, and the window takes every third pixel of the crop.
        wall.open({.input = 19, .width = 1920, .height = 1080});
        const Window& window =
            wall.open({.input = 19, .width = 320, .height = 180, .crop = {1250, 2500, 5000, 5000}});
        wall.frames(SETTLE);
        // The crop begins at 1920 * 0.125 = 240 and 1080 * 0.25 = 270 and is 960 by 540, three
        // times the window each way. Cutting one pixel further in, at 241 and 271, makes the
        // scaling without mixing take the middle pixel of each block of 3 by 3, as the card does.
        const std::string theirs = host("pamcut 241 271 960 540 | pamscale -nomix -width 320 -height 180",
                                        pnm(board::test_card(wall.source(window))));
        EXPECT_TRUE(pnm(wall.picture(window)) == theirs);
    });
}

TEST_F(Pictures, AfterRandomRequestsEachWindowShowsItsOwnInput) {
    card.product = 8;
    start_with("all on 720p59.94", [](ScaledWindows& wall) {
        // The fixed seed gives the same requests in each run.
        std::mt19937 random(23);
        for (u32 round = 0; round < 12; ++round) {
            for (u32 step = 0; step < 60; ++step) {
                // Few inputs and sizes, so that streams are shared and slots are used again.
                const Request request = {.display = u32(random() % 4),
                                         .input = u32(random() % 6 * 7),
                                         .width = s32(64 + random() % 8 * 8),
                                         .height = 36};
                // With no window open, what is 0 and a window is opened, so any() does not divide
                // by zero. Otherwise three values in seven open, two move and two close; at 100
                // windows the openings become moves.
                const u32 open = wall.all().size(), what = open ? random() % 7 : 0;
                const auto any = [&]() -> Window& { return *std::next(wall.all().begin(), random() % open); };
                if (what < 3 && open < 100)
                    wall.open(request);
                else if (what < 5)
                    wall.move(any(), request);
                else
                    wall.close(any());
            }
            // Three frames are fewer than SETTLE, so a picture may still have its old size; only
            // its input and the absence of fault pixels are checked.
            wall.frames(3);
            for (const Window& window : wall.all()) {
                if (window.lsid == SourceManager::NO_LSID) continue;
                ASSERT_EQ(wall.source(window).input, window.input) << "round " << round;
                EXPECT_EQ(count_pixels(wall.picture(window), board::FAULT_COLOUR), 0u);
            }
        }
        while (!wall.all().empty()) wall.close(wall.all().front());
        // Closing the last window must also have released the last stream.
        EXPECT_EQ(ms_stream_mgr().activeList(), nullptr);
    });
}

TEST_F(Pictures, AStreamAboveOneBudgetGoesRoundTheScalers) {
    start_with("all on 1080p59.94", [](ScaledWindows& wall) {
        wall.open({.input = 1});  // leaves its pictures in the first pages
        wall.frames(SETTLE);
        // With the output interrupts off, the loop below takes their place and calls outputEvent
        // and uc_scaler_assign itself, once a frame.
        for (u32 output = 0; output < 4; ++output) hw_disable_output_interrupt(output);
        SourceManager::releaseLsid(0, 0);
        uc_scaler_assign(60);
        const u32 lsid = wall.open({.input = 20, .width = 1920, .height = 1080}).lsid;

        const visin::VidPgMgr& pages = video_input(20).getPageMgr();
        // Waits until the input moves on to a new page, so that the frames below are timed against
        // it.
        for (const u32 page = pages.getNextWritePage(); page == pages.getNextWritePage();) sleep_us(100);
        sleep_ms(8);  // the outputs' frames begin halfway between two pictures
        u64 first = 0;
        const u64 start = uptime_us();
        for (u32 frame = 0; frame < 20; ++frame) {
            video_input(20).getPageMgr().outputEvent(false);
            uc_scaler_assign(240);                                 // 783,333 pixels a frame
            // The end of each frame is counted from start, so the time the calls take does not add
            // up from frame to frame.
            sleep_us(start + (frame + 1) * 16'683 - uptime_us());  // longer frames would drop a picture
            EXPECT_EQ(uc_scaler_get_lsid_dp(lsid), 2u);
            // 1920 * 1080 = 2,073,600 pixels are more than two budgets of 783,333 and less than
            // three, so three scalers take turns. One joins each frame, which makes the mask 1, 3
            // and then 7.
            EXPECT_EQ(uc_scaler_get_lsid_scaler_mask(lsid), frame < 2 ? 1 + 2 * frame : 7);
            const u32 page = uc_scaler_lsid_current_entry(lsid);
            // Entries come in twelves per scaler, so page / 12 goes 0, 1, 2 and round again; the
            // first two frames have no page yet.
            EXPECT_EQ(page / 12, frame < 2 ? UC_SCALER_NO_PAGE / 12 : (frame - 2) % 3) << "its scaler";
            if (frame < 2) continue;
            const board::InputFrame source = board::page_frame(0, page);
            EXPECT_EQ(source.input, 20u);
            if (frame == 2) first = source.number;
            // Until it is steady, the input's frame synchroniser may drop or repeat one.
            EXPECT_NEAR(double(source.number - first), frame - 2, 1);
        }
        EXPECT_TRUE(shows_input(board::page_picture(0, uc_scaler_lsid_current_entry(lsid)), 20));
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(Pictures, ASilentScalerIsReportedOnceAndRecovers) {
    start_with("1 on 1080p59.94", [](ScaledWindows& wall) {
        // This is longer than the 600 frames after which a busy scaler is reported, yet an idle
        // one must print nothing.
        sleep_s(11);  // without work it has no reason to interrupt
        const Window& window = wall.open({.display = 1, .input = 0, .width = 64, .height = 36});
        wall.frames(SETTLE);
        board::scaler_withhold_interrupt(1, 0, true);
        u32 frames = 0;
        // The bound of 700 ends the loop if no report comes; the 600 frames expected are about 10
        // seconds.
        for (; console().empty() && frames < 700; ++frames) wall.frames(1);
        EXPECT_EQ(frames, 600u);
        EXPECT_TRUE(lines().starts_with("scaler 4 frozen! cur ")) << lines();
        EXPECT_TRUE(lines().ends_with(" Resetting...1\nb 1 0 s 4 4 local 0 inter 1\n")) << lines();
        clear_console();
        board::scaler_withhold_interrupt(1, 0, false);

        // The window's two pages are filled in turn, so the larger of their numbers is the newest
        // picture.
        const auto newest = [] {
            return std::max(board::page_frame(1, 0).number, board::page_frame(1, 1).number);
        };
        const u64 at_reset = newest();
        wall.frames(4);
        EXPECT_EQ(newest(), at_reset);
        wall.frames(1);
        // The reset costs four frames without a new picture. The fifth brings the current one,
        // at_reset + 5, and not the one that followed at_reset.
        EXPECT_EQ(newest(), at_reset + 5);
        // Long enough for a second report if the scaler were still silent; the console was cleared
        // after the first.
        sleep_s(11);
        EXPECT_TRUE(shows_input(wall.picture(window), 0));
        EXPECT_EQ(lines(), "");
    });
}

}  // namespace
}  // namespace mv

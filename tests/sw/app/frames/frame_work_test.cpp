/*
 * Checks the work that is done with each output frame: scaled video under the graphics,
 * thumbnails, the paging of streams, the clock, field counts, audio faults and captures. Most
 * tests set the input signals, start the card, wait for a number of frames and then read pictures,
 * counters or printed lines. Since the work goes on beside the test, the expected values are often
 * ranges, and the waits are chosen to cover a known number of frames.
 */
#include "board/fpga/fpga.h"
#include "board/fpga/inputs/input_signal.h"
#include "lib/output/capture_control.h"
#include "lib/output/display_output.h"
#include "lib/scale/tav_thumbnail_manager.h"
#include "libmv/protocols/time/sntp_time.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/windows/video_win_mgr.h"
#include "sw/app/output_vertical_isr.h"
#include "sw/sources/source_manager.h"
#include "sw/sources/video_stream.h"
#include "tests/support/started_card.h"
#include "tests/support/video/fault_log.h"
#include "tests/support/video/scene.h"
#include "tests/support/video/shown_input.h"
#include "zyk/clock.h"

namespace mv {
namespace {

class FrameWork : public StartedCard {
  protected:
    // Stands in front of the run() of StartedCard, so a body that does not come to its end fails
    // the test without each test having to check it.
    void run(Body body) { EXPECT_EQ(start(body), board::End::FINISHED); }
};

// A stream in a window of the first display, under a hole.
struct LiveWindow {
    LiveWindow(u32 input, const Rect& place) : hole(place) {
        const Rect whole = {0, 0, SourceManager::WHOLE, SourceManager::WHOLE};
        int error;
        // The stream is scaled to the window's own size and shown whole, so a picture can later be
        // compared with the full input.
        lsid = SourceManager::allocateStream(0, input, place.w, place.h, whole, {0, 0, place.w, place.h},
                                             false, &error);
        asid = AsidMgr::instance().acquire(lsid);
        windows.setStreamId(number, asid, 0);
        windows.sizeWindow(number, place.w, place.h);
        windows.setWindowVisible(number, true);
        hole.setHasVideo(true);
        DisplayGuard(0).root->addAbsChild(&hole);
        // The guard of the line above is gone by now, and move() takes its own. It also commits
        // the stream, size and visibility set before.
        move({place.x, place.y});
    }
    void move(Point to) {
        // Hole and window move under one guard, so that no pass of the graphics comes between the
        // two.
        const DisplayGuard guard(0);
        hole.setPosition(to);
        windows.posWindow(number, to.x, to.y);
        windows.commit();
    }

    // The order matters: number is initialised with windows, so windows must be declared before
    // it.
    VideoWinMgr& windows = getVideoWinMgr();
    const s32 number = windows.allocWindow();
    u32 lsid, asid;
    TestBox hole;
};

// The white bar halves the contrast of what lies below, and changes nothing else.
void expect_bar_over_video(board::Picture picture, const Rect& bar, const Rect& window, u32 input) {
    // Undoes the blending in a copy of the picture. Half white makes 127 of 0 and about 227 of
    // 200; 2 * (227 - 127) gives 200 again. White would give 256 and is therefore capped at 255.
    for (s32 i = 0; i < bar.w * bar.h; ++i) {
        board::Rgb& p = picture.at(bar.x + i % bar.w, bar.y + i / bar.w);
        for (u8* channel : {&p.r, &p.g, &p.b}) {
            ASSERT_GE(*channel, 127);
            *channel = u8(min(2 * (*channel - 127), 255));
        }
    }
    EXPECT_TRUE(shows_input(picture, window, input));
}

TEST_F(FrameWork, ShowsEachInputInItsWindowBelowTheGraphics) {
    constexpr u32 FIRST = 2, SECOND = 30;  // one of each bank
    board::input_signal_set("all on 1080i50 moving");
    run([] {
        const auto next_picture = [] {
            sleep_ms(150);
            wait_until_shown();
            return board::output_picture(0);
        };
        LiveWindow first(FIRST, {40, 40, 480, 270}), second(SECOND, {600, 400, 640, 300});
        TestBox bar({0, 100, 640, 80}, Colour::HALF_WHITE);
        DisplayGuard(0).root->addAbsChild(&bar);
        board::Picture picture = next_picture();
        EXPECT_TRUE(shows_input(picture, second.hole.rect, SECOND));
        expect_bar_over_video(picture, bar.rect, first.hole.rect, FIRST);

        second.move({620, 200});
        picture = next_picture();
        EXPECT_TRUE(shows_input(picture, second.hole.rect, SECOND));
        EXPECT_EQ(difference(picture, {600, 500, 640, 200}, Colour::BLUE), "");

        SourceManager::releaseLsid(0, first.lsid);  // its window stays, in the first slot
        EXPECT_TRUE(shows_input(next_picture(), second.hole.rect, SECOND));
        second.move({600, 400});
        EXPECT_TRUE(shows_input(next_picture(), second.hole.rect, SECOND));
    });
}

TEST_F(FrameWork, ServesAThumbnailWithinAFewFrames) {
    board::input_signal_set("all on 1080i50 moving");
    run([] {
        alignas(32) static u8 picture[2 * 160 * 90];
        TAVThumbnailManager& thumbnails = TAVThumbnailManager::getInstance();
        ASSERT_EQ(thumbnails.request(20, 160, 90, picture), 0);
        sleep_ms(100);
        EXPECT_TRUE(thumbnails.isDone());
        // The second byte of the pixel in the middle, at 80, 45, with two bytes to a pixel.
        EXPECT_NE(picture[2 * (45 * 160 + 80) + 1], 0);
    });
}

TEST_F(FrameWork, StepsEachStreamsPagesAndReportsAWindowWithoutOneEveryTenthFrame) {
    run([] {
        LiveWindow window(3, {0, 0, 320, 180});
        VideoStream& stream = *ms_stream_mgr().findStream(window.lsid);
        while (stream.counter < 5) sleep_ms(1);
        // The counter is polled every millisecond, much more often than frames come, so the page
        // is read before the next step.
        EXPECT_EQ(stream.page, 0u);
        while (stream.counter < 6) sleep_ms(1);
        EXPECT_EQ(stream.page, 1u);
        stream.hold = 1;
        // About six frames, in which a held stream must not advance.
        sleep_ms(100);
        EXPECT_EQ(stream.counter, 6u);

        SourceManager::releaseLsid(0, window.lsid);
        // The time of 25 frames at 60 Hz. With one report in ten frames that gives three, as in
        // the first, the eleventh and the twenty-first.
        sleep_ms(25 * 1000 / 60);
        EXPECT_EQ(times_printed("ovisr_update_video_read_pages stream error (asid:" +
                                std::to_string(window.asid) + " lsid:" + std::to_string(window.lsid) + ") "),
                  3u);
    });
}

TEST_F(FrameWork, KeepsTheClockInStepWithTheCard) {
    board::input_signal_set("all off");
    run([] {
        EXPECT_NEAR(frame_locked_clock >> 32, SECONDS_UNTIL_2005, 10);
        // The upper 32 bits of the clock are seconds and the lower ones a fraction. It is read
        // just after it has changed, so that the time since its last step does not blur the
        // result.
        const auto at_next_step = [] {  // how far it is ahead, in seconds
            for (const u64 last = frame_locked_clock; frame_locked_clock == last;) sleep_ms(1);
            return double(frame_locked_clock - (u64(SECONDS_UNTIL_2005) << 32)) / 0x1p32 - uptime_us() / 1e6;
        };
        for (const u32 rate : {1, 0, 2}) {  // 59.94, 60 and 50 Hz
            display_set_wall_mode(rate);
            sleep_s(1);
            const double before = at_next_step();
            sleep_s(45);  // a thousandth of it is more than two frames
            // The tolerance is little more than one frame at 50 Hz.
            EXPECT_NEAR(at_next_step(), before, 0.021) << rate;
        }
    });
}

TEST_F(FrameWork, KeepsTheClockAt25HzWhereASixteenthOfTheRateIsNoWholeNumber) {
    board::input_signal_set("all off");
    run([] {
        constexpr u32 RATE_25_HZ = 7;
        display_set_wall_mode(RATE_25_HZ);
        sleep_s(1);
        // Steps wait for a frame: the one that waited least tells the clock's lead.
        const auto least_lag_us = [] {
            s64 least = INT64_MAX;
            for (int step = 0; step < 16; ++step) {
                // Shifted by 28 bits, the clock counts sixteenths of a second, of 62,500 us each.
                // Sixteen steps last 25 frames, after which the pattern of waiting repeats, so the
                // least lag is among them. The clock's starting value is in both measurements and
                // cancels out.
                for (const u64 last = frame_locked_clock; frame_locked_clock == last;) sleep_ms(1);
                least = min(least, s64(uptime_us() - (frame_locked_clock >> 28) * 62'500));
            }
            return least;
        };
        const s64 before = least_lag_us();
        sleep_s(40);  // a step that was half a unit short would have gained 13 ms
        EXPECT_NEAR(least_lag_us() - before, 0, 4000);
    });
}

TEST_F(FrameWork, CountsTheFieldsOfInterlacedOutputsOnly) {
    run([] {
        EXPECT_EQ(oisr_field_share(), 0u);
        display_output_set_standard(0, 8);
        display_output_set_standard(3, 8);
        wait_until_shown();
        oisr_field_stats_clear();
        // The share must also be 0 when the counts have just been cleared.
        EXPECT_EQ(oisr_field_share(), 0u);
        sleep_s(1);
        EXPECT_NEAR(oisr_field_share(), 5000, 100);
        EXPECT_EQ(oisr_field_mismatch_count(), 0u);

        constexpr u32 FIRST_OUTPUTS_FIELD = 0x8003;
        board::RuleRegisters& bank = board::fpga_registers(0);
        // Turns over the lowest bit of the field register, so that from now on it contradicts the
        // field that is expected, about 60 times in a second.
        bank.show(FIRST_OUTPUTS_FIELD, bank.shown(FIRST_OUTPUTS_FIELD) ^ 1);
        sleep_s(1);
        EXPECT_NEAR(oisr_field_mismatch_count(), 60, 1);
    });
}

TEST_F(FrameWork, RaisesTheFaultOfASilentInputThroughTheAudioMeter) {
    board::input_signal_set("all on 1080i50 moving audio=-26");
    run([] {
        // Slow faults must rise before the log is made, because expect() also fails on a change at
        // another input.
        settle_faults();
        FaultLog log;
        // The signal command counts inputs from 1 and the log from 0, so both mean the same input.
        board::input_signal_set("36 audio=-90");
        log.watch_until(500);
        log.expect(35, {{FAULT_AUDIO_TOO_QUIET[0], RISES, 0, 200}});
    });
}

TEST_F(FrameWork, TimesTheFramesOfACapture) {
    // A burst takes as many frames as were asked for; without it one is taken, though nine were
    // asked for.
    const struct {
        bool burst;
        u32 asked, taken;
        u32 page;  // where the hardware writes afterwards
    } cases[] = {{true, 3, 3, 99}, {true, 7, 7, 117}, {false, 9, 1, 87}};
    constexpr u32 CAPTURE_ADDRESS = 123;
    run([&] {
        EXPECT_EQ(output_capture_arm(0, true, 8, false), -1);
        for (const auto& c : cases) {
            const u64 armed = uptime_us();
            EXPECT_EQ(output_capture_arm(1, c.burst, c.asked, false), 0);
            while (!output_capture_complete()) sleep_ms(1);
            EXPECT_TRUE(lines().ends_with("Frames captured = " + std::to_string(c.taken) + " \n")) << lines();
            // From 16.5 to 33.5 ms, which is one to two frames of 16.683 ms: the frame that is
            // under way when the capture is armed does not count.
            EXPECT_NEAR(output_capture_frame_time(0) - armed, 25'000, 8'500) << "the first whole frame";
            EXPECT_EQ(board::fpga_registers(1).written(CAPTURE_ADDRESS) >> 24, c.page);
            for (u32 frame = 1; frame < c.taken; ++frame)
                EXPECT_NEAR(output_capture_frame_time(frame) - output_capture_frame_time(frame - 1), 16'683,
                            500);
        }
        // The longest capture had seven frames, numbered 0 to 6, so there is no time for number 7.
        EXPECT_EQ(output_capture_frame_time(7), 0u);
    });
}

}  // namespace
}  // namespace mv

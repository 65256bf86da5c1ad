// Threads that lose the processor where it hurts, on a card whose console takes its time.
#include "board/chips/duart.h"
#include "board/fpga/missed_fields.h"
#include "board/fpga/outputs/fpga_outputs.h"
#include "layout/layout_mgr.h"
#include "lib/dp/tav_dp.h"
#include "lib/scale/tav_thumbnail_manager.h"
#include "libmv/protocols/names.h"
#include "libvisout/wall/display_wall_sys.h"
#include "libvisout/windows/video_win_mgr.h"
#include "sw/menus/engineering/actions.h"
#include "tests/support/controlled_card.h"
#include "tests/support/hold_up.h"
#include "tests/support/threads.h"
#include "tests/support/video/shown_input.h"

namespace mv {
namespace {

// The tests hold up a chosen thread at a chosen moment, or slow the console, and then measure what
// the others suffer: missed fields, or the longest time that a loop of theirs took.
class BadMoments : public ControlledCard {
  protected:
    // The most frames, or fields of one input, that were missed in a row.
    static unsigned missed_during(const Body& change) {
        // Static, because the hook is given a lambda without captures. The value is therefore
        // shared by all calls and must be cleared at the start of each; calls must not overlap.
        static unsigned most;
        most = 0;
        board::on_missed_field = [](board::FieldUnit, unsigned, unsigned missed, uint64_t) {
            most = std::max(most, missed);
        };
        change();
        board::on_missed_field = nullptr;
        return most;
    }
    // The console is slowed last, so that loading the layouts and the second of settling are not
    // slowed with it.
    static void show_full_walls() {
        talk({"layout", "1", "4x4"});
        talk({"layout", "3", "4x4"});
        sleep_s(1);
        board::duart_take_time();
    }
    // True only in the thread that holds the canvases' mutex at this moment, so as a condition for
    // a hold-up it picks a point within a pass.
    static bool i_draw() { return DisplayWallSys::canvasMutex()->owner == kthread_self(); }
};

TEST_F(BadMoments, AThumbnailStaysWholeWhenItsServiceIsOvertaken) {
    start([&] {
        board::input_signal_set("1 on 1080i50");
        sleep_s(2);
        hold_up("thumb_shm", 100, [] { return !TAVThumbnailManager::getInstance().isIdle(); });
        ASSERT_EQ(talk({"thumbnail", "1", path("thumbnail")}), "");
        // The histogram has one line for each colour, so the number of lines is the number of
        // different colours in the thumbnail.
        const std::string colours =
            host("bmptopnm -quiet " + path("thumbnail") + " | ppmhist -noheader | wc -l");
        EXPECT_GT(std::stoi(colours), 100) << "an empty one has a single green";
    });
}

TEST_F(BadMoments, OutputsGoOnWhileAResolutionChangesDuringAPass) {
    start([&] {
        show_full_walls();
        hold_up("render", 60, i_draw);
        EXPECT_LE(missed_during([] {
                      talk({"set", "outputResolution", "3", "1"});
                      sleep_s(2);
                  }),
                  1u);
        EXPECT_EQ(wall(3).height, 1080u);
    });
}

// 60, 59.94 and 50 Hz have a clock each. A raster that finds no room takes its rate back with it.
TEST_F(BadMoments, OutputsGoOnWhileTheirClocksStartAnew) {
    // Rates are in hundredths of a hertz. The rows build on each other: the third is the raster
    // that finds no room, and its shown rate is the one that the second row has set.
    constexpr struct {
        u32 raster, rate, shown_rate;
    } changes[] = {{16, 5000, 5000}, {16, 5994, 5994}, {55, 2500, 5994}, {16, 2500, 2500}, {16, 6000, 6000}};
    start([&] {
        show_full_walls();
        for (const auto& c : changes) {
            const unsigned missed = missed_during([&] {
                talk({"rpc", "set.output.resolution",
                      json("{'output_id':1,'resolution_id':" + std::to_string(c.raster) +
                           ",'refresh_rate':" + std::to_string(c.rate) + "}")});
                sleep_s(3);
            });
            EXPECT_LE(missed, 1u) << c.raster << ' ' << c.rate;
            EXPECT_EQ(frame_rate_value(DisplayWallSys::instance().getRefreshRate()), c.shown_rate);
            // The length of a frame in ticks shows that the hardware runs at the rate too: at 5000
            // a frame must last a fiftieth of TICKS_PER_S.
            EXPECT_NEAR(double(board::fpga_frame_ticks()), board::TICKS_PER_S * 100.0 / c.shown_rate, 100);
        }
    });
}

TEST_F(BadMoments, OutputsGoOnWhileTheWindowsAreListed) {
    start([&] {
        show_full_walls();
        clear_console();
        EXPECT_LE(missed_during([] { VideoWinMgr::instance().dump(); }), 1u);
        // Two walls of 4x4 have 16 windows each.
        EXPECT_EQ(times_printed("Window: vis: 1"), 32u);
    });
}

// Each of its passes needs what the pages are printed from.
TEST_F(BadMoments, TheRendererGoesOnWhilePagesArePrinted) {
    start([&] {
        show_full_walls();
        u64 longest_us = 0;
        start_thread("like render", 20, [&] {
            // Runs until the card ends. Each round times how long it waits for all the layout
            // locks and for the names, which is long if a printing thread keeps them while the
            // console is busy.
            for (;; sleep_ms(1)) {
                const u64 began = uptime_us();
                LayoutMgr::lockAll();
                LayoutMgr::unlockAll();
                names_snapshot();
                longest_us = std::max(longest_us, uptime_us() - began);
            }
        });
        clear_console();
        display_tables_dump();
        display_object_dump(0, 1);
        input_names_dump();
        // Shows that the list was really printed, without which the short times would prove
        // nothing.
        EXPECT_EQ(times_printed("Input 36: "), 1u);
        EXPECT_LT(longest_us, 10'000u);
    });
}

// A link is trained as soon as its display is plugged in.
TEST_F(BadMoments, LinksAreTrainedWhileTheirRegistersArePrinted) {
    start([&] {
        board::duart_take_time();
        u64 longest_ms = 0;
        // Trains the link over and over while its registers are printed below; the longest
        // training tells whether it had to wait for the console.
        start_thread("like dptx_hpd", 20, [&] {
            for (;; sleep_ms(1)) {
                const u64 began = uptime_ms();
                TAVDP::getInstance(0).train_link();
                longest_ms = std::max(longest_ms, uptime_ms() - began);
            }
        });
        TAVDP::getInstance(0).show_link_info();
        sleep_ms(100);  // for the last training
        EXPECT_LT(longest_ms, 100u);
    });
}

// All displays are locked while one is made anew.
TEST_F(BadMoments, WallsDoNotWaitUntilALayoutsErrorsArePrinted) {
    start([&] {
        // Of the 232 windows 32 are accepted, so 200 errors must be printed, far more than the
        // slow console can take in the time that is allowed for the command.
        constexpr u32 WINDOWS = 232, FIT = 32;
        std::string windows;
        for (u32 n = 1; n <= WINDOWS; ++n)
            windows += (n > 1 ? ",'" : "'") + std::to_string(n) + "':{'type':'gpo','width':9,'height':9}";
        const std::string layout = file_with(json("{'windows': {" + windows + "}}"));
        board::duart_take_time();
        clear_console();
        const u64 began = uptime_ms();
        talk({"layout", "1", layout});
        EXPECT_LT(uptime_ms() - began, 300u);
        // The command has returned by now; this leaves time for the errors to come out before they
        // are counted.
        sleep_s(3);
        EXPECT_EQ(times_printed("Max 'gpo' windows reached of 32."), WINDOWS - FIT);
    });
}

// The picture's commands are recorded when its new pixels come.
TEST_F(BadMoments, APictureThatIsLoadedAgainIsNeverDrawnInParts) {
    start([&] {
        const std::string colours[] = {"red", "green"};
        for (const std::string& colour : colours)
            host("ppmmake " + colour + " 640 480 | ppmtobmp -quiet -bpp 24 >" + path(colour));
        // The reply, less its last character, is the name by which the layout refers to the
        // picture.
        std::string digest = talk({"load", "image_1", path("red")});
        digest.pop_back();
        show("'1':{'type':'image','width':640,'height':480,'props':{'image':'" + digest + "'}}");
        sleep_s(1);
        for (u32 round = 0; round < 8; ++round) {
            // The count goes down only while the thread draws, since && skips it otherwise. Round
            // 0 thus stops a pass at the first check, round 1 after 3000 checks and round 7 after
            // 21000, so that the hold-ups fall at different depths of the drawing.
            hold_up("render", 40,
                    [branches = round * 3000]() mutable { return i_draw() && branches-- == 0; });
            // Red was loaded first, so round 0 loads green, and each round changes the colour.
            talk({"load", "image_1", path(colours[(round + 1) % 2])});
            for (u32 look = 0; look < 10; ++look) {
                sleep_ms(9);
                const board::Picture shown = board::output_picture(0);
                // One pixel near the top and one near the bottom of the picture: they differ if
                // part of it was drawn from the old pixels and part from the new.
                EXPECT_EQ(shown.at(100, 10), shown.at(100, 470)) << round << ' ' << look;
            }
        }
    });
}

}  // namespace
}  // namespace mv

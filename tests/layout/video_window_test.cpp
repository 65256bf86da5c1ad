/*
 * Checks video windows from the layout down to the simulated board: tests change objects, then
 * compare the pictures on the outputs with the inputs they should show. Other checks count the
 * streams, areas and windows in use, since a hidden or refused window must give them back. Several
 * tests read the outputs while a change is still under way, where the order and timing of the
 * steps matter. The last group looks at what is drawn over the picture, such as borders, loss
 * colours and graticules.
 */
#include <algorithm>
#include <random>
#include <set>

#include "board/fpga/inputs/input_signal.h"
#include "layout/objects/rect_obj.h"
#include "layout/objects/video/video_display.h"
#include "lib/dp/tav_dp.h"
#include "libvisout/areas/asid_mgr.h"
#include "libvisout/windows/video_win_mgr.h"
#include "mpi/services/input_states.h"
#include "sw/display_audio.h"
#include "sw/sources/video_stream.h"
#include "tests/layout/layout_test.h"
#include "tests/layout/video_in_use.h"
#include "tests/support/hold_up.h"
#include "tests/support/video/fault_log.h"
#include "tests/support/video/shown_input.h"

namespace mv {
namespace {

// The window goes to the root of the given display, where ids count separately, so the same id may
// be used on two displays. The input must be accepted: a refusal fails the test here.
struct VideoWindows : LayoutTest {
    static constexpr Rect PLACE = {100, 60, 640, 360};

    // Without a border, so that the whole picture is seen.
    static VideoDisplay* open(u32 id, const Rect& rect, s32 input, u32 display = 0) {
        VideoDisplay* const video = add<VideoDisplay>(id, rect, LayoutMgr::getDisplayRoot(display));
        video->setStyleEnabled(LEVEL_NORMAL, true);
        video->setStyleBdrWidth(LEVEL_NORMAL, 0);
        EXPECT_EQ(video->setSource(input, false), VIDEO_OK);
        return video;
    }
};

// ---- The picture

TEST_F(VideoWindows, ShowTheirInputWhereverTheyAre) {
    run([] {
        VideoDisplay* const video = open(1, PLACE, 2, 1);
        EXPECT_TRUE(shows_input(shown(1), PLACE, 2));

        EXPECT_EQ(video->setSource(20, true), VIDEO_OK);
        EXPECT_TRUE(shows_input(shown(1), PLACE, 20));

        // The crop is in ten-thousandths of the picture: 5000 from the left and 5000 wide is the
        // right half.
        video->setCrop(true, {5000, 0, 5000, 5000});
        EXPECT_TRUE(shows_input(shown(1), PLACE, 20, {.left = 0.5, .width = 0.5, .height = 0.5}));

        video->setCrop(false, VideoDisplay::WHOLE_PICTURE);
        // Of 480 x 270 at -240, 585 the display of 1280 x 720 shows 240 x 135, which is the right
        // half of the upper half.
        EXPECT_EQ(video->moveResize({-240, 585, 480, 270}, false), 0);
        const board::Picture corner = shown(1);
        EXPECT_TRUE(shows_input(corner, {0, 585, 240, 135}, 20, {.left = 0.5, .width = 0.5, .height = 0.5}));
        // An empty text means no difference, so the place that was left shows the background
        // again.
        EXPECT_EQ(difference(corner, PLACE, Colour::BLUE), "");

        // At 1280 the window begins just beyond the right edge. It must hold no stream, area or
        // window while nothing of it can be seen.
        EXPECT_EQ(video->moveResize({1280, 0, 480, 270}, false), 0);
        EXPECT_EQ(in_use(), NOTHING);
        DisplayWallSys::instance().setResolution(16, 1);  // the canvas grows to meet it
        sleep_ms(100);
        EXPECT_TRUE(shows_input(shown(1), {1280, 0, 480, 270}, 20));

        EXPECT_EQ(video->setSource(-1, false), VIDEO_OK);
        EXPECT_EQ(in_use(), NOTHING);
        EXPECT_EQ(difference(shown(1), {1280, 0, 480, 270}, Colour(50, 50, 70, A_MAX)), "");
    });
}

TEST_F(VideoWindows, StayInOnePieceAcrossTwoOutputs) {
    run([] {
        constexpr s32 INPUT = 2, EDGE = 1280;  // where the second output begins
        // The picture keeps 16:9 in a window that is wider: 300 lines give 532 columns, with 134
        // of black on either side, so it begins at 900 + 134 = 1034.
        constexpr Rect WINDOW = {900, 100, 800, 300}, PICTURE = {1034, 100, 532, 300};
        // 120 lines give 212 columns, again with 134 beside them. The picture thus begins at 1314,
        // which is column 34 of the second output.
        constexpr Rect SMALL = {1180, 500, 480, 120};  // its picture begins on the second output
        DisplayWallSys::instance().setCanvas(1, EDGE, 0, 0, 0);
        sleep_ms(100);
        video_input(INPUT).changeSettings()->aspectMode = visin::ASPECT_FROM_STANDARD;
        // It lies below the small window's black part on the first output, where black is expected
        // further down.
        open(1, {900, 480, EDGE - 900, 200}, 7);  // it does not show through the black beside a picture
        for (const Rect& r : {WINDOW, SMALL}) {
            open(u32(r.w), r, INPUT);
            // Display 1 counts from its own corner, so the same window is at -380 there, and the
            // small one at -100.
            open(u32(r.w), {r.x - EDGE, r.y, r.w, r.h}, INPUT, 1);  // from its canvas's corner
        }

        const board::Picture left = shown(0), right = shown(1);
        // 1280 - 1034 = 246 columns are on the first output and 286 on the second, so the picture
        // is divided at 246 / 532, about 0.46.
        const s32 first = EDGE - PICTURE.x, second = PICTURE.w - first;
        const double edge = double(first) / PICTURE.w;
        EXPECT_TRUE(shows_input(left, {PICTURE.x, 100, first, 300}, INPUT, {.width = edge}));
        EXPECT_TRUE(shows_input(right, {0, 100, second, 300}, INPUT, {.left = edge, .width = 1 - edge}));
        EXPECT_EQ(difference(left, {WINDOW.x, 100, PICTURE.x - WINDOW.x, 300}, Colour::BLACK), "");
        EXPECT_EQ(difference(left, {SMALL.x, 500, EDGE - SMALL.x, 120}, Colour::BLACK), "");
        EXPECT_TRUE(shows_input(right, {SMALL.x + 134 - EDGE, 500, 212, 120}, INPUT));
    });
}

TEST_F(VideoWindows, MoveWithTheirParentAndLieByTheirOrder) {
    run([] {
        RectObj* const panel = add<RectObj>(1, {0, 0, 800, 500});
        VideoDisplay* const video = add<VideoDisplay>(2, {}, panel);
        set_theme(R"({"video": {"bdr_width": 0}})");
        // The window has no size yet when it gets its input, and gets its place while the parent
        // is elsewhere. The last move touches the parent alone, and the picture must follow to
        // 100, 60.
        video->setSource(0, false);
        panel->setPosition({60, 20});
        EXPECT_EQ(video->moveResize({0, 0, 640, 360}, true), 0);
        panel->setPosition({PLACE.x, PLACE.y});
        EXPECT_TRUE(shows_input(shown(), PLACE, 0));

        VideoDisplay* const other = add<VideoDisplay>(3, {0, 0, 640, 360}, panel);
        other->setSource(7, false);
        // With z at 1 the first window is on top and input 0 shows; with 0 the orders are
        // exchanged and input 7 shows.
        for (const s32 z : {1, 0}) {
            video->setZOrder(z);
            other->setZOrder(1 - z);
            EXPECT_TRUE(shows_input(shown(), PLACE, z ? 0 : 7));
        }
    });
}

TEST_F(VideoWindows, CoverEachOtherAsTheirFramesDo) {
    run([] {
        set_theme(R"({"video": {"bdr_width": 0}})");
        VideoDisplay* const wide = open(1, {200, 100, 640, 360}, 0);
        VideoDisplay* const inset = open(2, {100, 60, 320, 180}, 1);  // on top, though it lies further left
        // Where the two windows overlap: x from 200 to 420 and y from 100 to 240. This begins 100
        // columns and 40 lines into the inset, and at the corner of the wide window.
        const Rect both = {200, 100, 220, 140};
        const InputPart of_wide = {0, 0, 220 / 640.0, 140 / 360.0},
                        of_inset = {100 / 320.0, 40 / 180.0, 220 / 320.0, 140 / 180.0};
        const struct {
            s32 wide, inset;
            // With equal orders, as in 0, 0 and 3, 3, the window that was added later is on top.
            bool inset_on_top;
        } orders[] = {{0, 0, true}, {5, 2, false}, {2, 5, true}, {3, 3, true}, {-1, -2, false}};
        for (const auto& order : orders) {
            wide->setZOrder(order.wide);
            inset->setZOrder(order.inset);
            EXPECT_TRUE(order.inset_on_top ? shows_input(shown(), both, 1, of_inset)
                                           : shows_input(shown(), both, 0, of_wide))
                << order.wide << " and " << order.inset;
        }

        // A panel covers both, but for the window that lies in it.
        RectObj* const panel = add<RectObj>(3, {160, 80, 400, 300});
        VideoDisplay* const inner = add<VideoDisplay>(4, {0, 40, 320, 180}, panel);
        inner->setSource(2, false);
        EXPECT_TRUE(shows_input(shown(), {160, 120, 320, 180}, 2));
    });
}

// A picture is up to three columns wider than its window: neighbours overlap without covering each other.
TEST_F(VideoWindows, OfAThirdOfTheWallLeaveAnInsetOnTop) {
    run([] {
        // Three times 427 is 1281, so the last window is cut by one column and shows 426.
        constexpr s32 THIRD = 427;
        constexpr Rect INSET = {300, 80, 256, 144};
        // The middle window is opened last. Its additional columns would fall on the right-hand
        // one, whose picture is checked from its first column on.
        for (const s32 column : {0, 2, 1}) open(u32(column) + 1, {column * THIRD, 0, THIRD, 240}, column);
        open(4, INSET, 3);
        const board::Picture picture = shown();
        EXPECT_TRUE(shows_input(picture, INSET, 3));
        EXPECT_TRUE(shows_input(picture, {2 * THIRD, 0, 1280 - 2 * THIRD, 240}, 2));
    });
}

// Frames pass before the renderer has drawn a change.
TEST_F(VideoWindows, NeverLieOverThoseAboveThem) {
    run([] {
        constexpr Rect INSET = {400, 200, 320, 180};
        open(1, INSET, 0)->setZOrder(1);
        shown();
        // The first window reaches from 0 to 800 and covers the whole inset, the second begins at
        // 420, within it. Neither gives an order, so both belong below the inset with its order of
        // 1.
        for (const u32 x : {0, 420}) {
            const std::string window =
                R"({"type": "video", "width": 800, "height": 720, "src": 2, "x": )" + std::to_string(x) + "}";
            EXPECT_EQ(LayoutMgr::createWindow(0, 2 + x, window.data(), u32(window.size()), nullptr, 0), 0);
            sleep_ms(100);
            EXPECT_TRUE(shows_input(board::output_picture(0), INSET, 0)) << x;
        }
    });
}

// Between the scaling of a frame and the video manager, which is less urgent than requests.
TEST_F(VideoWindows, StayInViewWhenTheyAreMadeAnewAmidAFramesWork) {
    run([] {
        // Each round stops the video manager one step later in its work on a frame, so that the
        // windows are replaced at ten different points.
        for (u32 branches = 0; branches < 10; ++branches) {
            open(1, {0, 0, 64, 36}, 5);
            open(2, PLACE, 0);
            shown();
            LayoutMgr::deleteObject(0, 1);  // the other's next stream gets its LSID
            sleep_ms(50);
            const u64 last = board::fpga_frame_began();
            // The counter runs from the start of a new frame, as the first condition is false
            // before it. With left at 3 three checks pass by and the fourth holds the task up.
            hold_up("video_manager", 8,
                    [=, left = branches]() mutable { return board::fpga_frame_began() != last && !left--; });
            while (board::fpga_frame_began() == last) sleep_ms(1);
            {
                // Removal and reopening count as one change, so the outputs must not show the
                // moment without a window.
                const LayoutChange change;
                LayoutMgr::destroyTree(LayoutMgr::findObject(0, 2));
                open(2, PLACE, 0);
            }
            // Looks at the output twelve times, 4 ms apart, because a gap might last for one frame
            // and a single look would miss it.
            for (u32 n = 0; n < 12; ++n, sleep_ms(4))
                EXPECT_TRUE(shows_input(board::output_picture(0), PLACE, 0))
                    << branches << ", " << 4 * n << " ms";
            LayoutMgr::deleteObject(0, 2);
        }
    });
}

TEST_F(VideoWindows, ChangeInOneStepHoweverLongALayoutTakes) {
    run([] {
        constexpr Rect LEFT = {0, 60, 640, 360}, RIGHT = {640, 60, 640, 360};
        using Inputs = std::vector<s32>;  // from left to right
        // Reads which input each window slot of the output really shows, with -1 for a page that
        // holds no frame.
        const auto seen = [] {
            Inputs inputs;
            for (const board::OutputWindow& slot : board::output_windows(0)) {
                const board::InputFrame frame = board::page_frame(0, slot.page);
                inputs.push_back(frame.format ? s32(frame.input) : -1);
            }
            return inputs;
        };
        open(1, LEFT, 0);
        open(2, RIGHT, 1);
        shown();
        for (s32 turn = 0; turn < 16; ++turn) {  // each ends elsewhere in a frame
            const s32 left = turn % 2, right = !left;
            const Inputs before = {left, right}, after = {right, left};
            // The assertion leaves this lambda alone, not the test, so a failure still lets the
            // change go on to its end.
            const auto expect_no_change = [&](const char* amid) {
                for (u32 ms = 0; ms < 51; ++ms, sleep_ms(1)) ASSERT_EQ(seen(), before) << amid;
            };
            {
                // As long as this object lives, the outputs must keep the old windows, although
                // their objects are already gone.
                const LayoutChange change;
                LayoutMgr::destroyAll(0);
                expect_no_change("without windows");
                open(1, LEFT, right);
                expect_no_change("with one of them");
                open(2, RIGHT, left);
            }
            u32 ms = 0;
            // The change may take up to 60 ms to arrive, but the first picture that differs must
            // already be the final one. From 0, 1 the outputs may go to 1, 0; an intermediate 1, 1
            // or a missing window fails.
            for (; ms < 60 && seen() == before; ++ms) sleep_ms(1);
            for (; ms < 100; ++ms, sleep_ms(1)) ASSERT_EQ(seen(), after) << turn << ", " << ms << " ms";
        }
    });
}

// The next change may begin before the outputs have got the last one, and the video manager may be late.
TEST_F(VideoWindows, StayInViewUntilTheirNextPictureIsThere) {
    run([] {
        constexpr u32 LONG_MS = 60;
        VideoDisplay* const video = open(1, PLACE, 0);
        shown();
        // Anything but exactly one window counts as out of view, so a doubled window fails as well
        // as a missing one.
        const auto input_seen = [] {
            const std::vector<board::OutputWindow> slots = board::output_windows(0);
            return slots.size() == 1 ? s32(board::page_frame(0, slots[0].page).input) : -1;
        };
        // The old input is as good as the new one here; what must not happen is a moment without a
        // picture. Which input it is gets checked after the wait.
        const auto expect_in_view = [&](const char* amid) {
            for (u32 ms = 0; ms < LONG_MS; ++ms, sleep_ms(1)) ASSERT_NE(input_seen(), -1) << amid << ms;
        };
        for (s32 turn = 1; turn <= 16; ++turn) {  // each begins elsewhere in a frame
            video->setSource(turn, false);
            {
                // An empty change that begins right after the new source was set, and that stays
                // open for 60 ms. The window must not go dark while its new picture is waiting.
                const LayoutChange next;
                expect_in_view("the next change, ms ");
            }
            expect_in_view("the end, ms ");
            EXPECT_EQ(input_seen(), turn);

            // Holds the video manager for 60 ms the next time it comes by. The old picture has to
            // stay during the delay and the new one must be there after it.
            hold_up("video_manager", LONG_MS, [] { return true; });
            video->setSource(0, false);
            expect_in_view("a late pass, ms ");
            expect_in_view("its end, ms ");
            EXPECT_EQ(input_seen(), 0);
        }
    });
}

TEST_F(VideoWindows, AreCutToWhatTheirParentsShow) {
    run([] {
        set_theme(R"({"video": {"bdr_width": 0}})");
        RectObj* const panel = add<RectObj>(1, {100, 100, 400, 300});
        // The window begins at 100 + 240 = 340 and is 320 wide, but the panel ends at 500: 160
        // columns remain, half of the picture.
        add<VideoDisplay>(2, {240, 0, 320, 180}, panel)->setSource(0, false);
        open(3, {500, 100, 320, 180}, 1);
        const board::Picture picture = shown();
        EXPECT_TRUE(shows_input(picture, {340, 100, 160, 180}, 0, {.width = 0.5}));
        EXPECT_TRUE(shows_input(picture, {500, 100, 320, 180}, 1));

        // The panel now ends at 420 and has 90 lines, which leaves 80 of 320 columns and half of
        // the height.
        panel->setSize(320, 90);
        EXPECT_TRUE(shows_input(shown(), {340, 100, 80, 90}, 0, {.width = 0.25, .height = 0.5}));
        // The panel is narrower than the window's offset of 240, so nothing of the window is left
        // and the other window's stream is the one in use.
        panel->setSize(200, 90);
        pass();
        EXPECT_EQ(in_use()[0], 1u);
        // The panel now has room for the whole window, but from column 500 on the other window
        // lies over it, so again half of it is seen.
        panel->setSize(560, 300);
        EXPECT_TRUE(shows_input(shown(), {340, 100, 160, 180}, 0, {.width = 0.5}));
    });
}

TEST_F(VideoWindows, FillTheirPlaceWhereverItBegins) {
    run([] {
        // The four positions cover each remainder by four, with an even and an odd width, so a
        // place that were rounded to a multiple of two or four would show at an edge.
        for (const s32 x : {160, 161, 162, 163})
            for (const s32 width : {322, 323}) {
                const Rect place = {x, 101, width, 181};
                VideoDisplay* const video = open(1, place, 0);
                EXPECT_EQ(video->rect, place);
                const board::Picture picture = shown();
                EXPECT_TRUE(shows_input(picture, place, 0)) << x;
                // Looks at the outermost columns by themselves, since a single empty column could
                // go unnoticed in the comparison of the whole picture.
                for (const s32 edge : {x, x + width - 1})
                    EXPECT_EQ(count_pixels(picture, {edge, 101, 1, 181}, {}), 0u) << x << ", " << width;
                LayoutMgr::deleteObject(0, 1);
            }
    });
}

TEST_F(VideoWindows, AreOffWhileAnOutputBehindTheFirstTwoIsDisabled) {
    run([] {
        // The same id on displays 2 and 0, so each output has one window to lose.
        open(1, PLACE, 0, 2);
        open(1, PLACE, 0, 0);
        const auto windows = [] {
            shown();
            return std::pair(board::output_windows(0).size(), board::output_windows(2).size());
        };
        // Both outputs are disabled, yet the window of output 0 stays and that of output 2 goes.
        for (const u32 output : {0, 2}) TAVDP::getInstance(output).disable_video(true);
        EXPECT_EQ(windows(), std::pair(1ul, 0ul));
        // A new resolution must not bring the window back while its output is disabled.
        DisplayWallSys::instance().setResolution(16, 2);
        EXPECT_EQ(windows(), std::pair(1ul, 0ul));
        TAVDP::getInstance(2).disable_video(false);
        EXPECT_EQ(windows(), std::pair(1ul, 1ul));
    });
}

TEST_F(VideoWindows, ChooseTheirDisplaysSound) {
    run([] {
        // Gives the source reported for display 2, or -1 if there is no report. The display starts
        // at 9 so that an untouched value is not taken for 2.
        const auto reported = [] {
            LayoutMgr::settleSound(2);
            u32 display = 9, source = 0;
            return display_audio_source_changed(&display, &source) && display == 2 ? s32(source) : -1;
        };
        VideoDisplay* const video = open(1, PLACE, 6, 2);
        EXPECT_EQ(reported(), -1);
        video->setAudio(1);
        // Sources are reported as the input plus one: input 6 gives 7. Zero is left for no sound.
        EXPECT_EQ(reported(), 7);
        video->setSource(3, false);
        EXPECT_EQ(reported(), 4);

        VideoDisplay* const other = open(2, PLACE, 8, 2);
        other->setAudio(2);
        EXPECT_EQ(reported(), 9) << "the last";
        // The third window takes number 2 from the second. When it is deleted, the sound goes back
        // to the first window, which shows input 3, and not to the second.
        open(3, PLACE, 9, 2)->setAudio(2);
        EXPECT_EQ(reported(), 10);
        EXPECT_EQ(other->getAudio(), 0u) << "each number has one holder";
        LayoutMgr::deleteObject(2, 3);
        EXPECT_EQ(reported(), 4) << "the one that is left";
        video->setSource(VideoDisplay::NO_SOURCE, false);
        EXPECT_EQ(reported(), 0);
    });
}

// ---- Refusals

TEST_F(VideoWindows, AreHiddenWhenTheirPictureIsRefused) {
    run([] {
        VideoDisplay* const video = open(1, PLACE, 0);
        // The inputs end at 35. A refused input also takes away the one before it: the source
        // becomes -1 and the window gives back what it held.
        EXPECT_STREQ(videoStatusText(video->setSource(36, false)), "invalid");
        EXPECT_EQ(video->getSource(), -1);
        EXPECT_EQ(in_use(), NOTHING);

        // 36 streams, the first of which has two windows.
        EXPECT_EQ(video->setSource(0, false), VIDEO_OK);
        VideoDisplay* const twin = open(2, {PLACE.x, 0, PLACE.w, PLACE.h}, 0, 2);
        // Each small window has an input of its own, so none can share a stream. Together with the
        // stream of input 0 they make 36.
        for (s32 i = 1; i < 36; ++i) open(2 + i, {0, 20 * i, 32, 18}, i);
        const std::array<u32, 3> all = {36, 36, 37}, without_twin = {36, 36, 36};

        // With another size the twin could no longer share the stream of the first window and
        // would need a 37th. moveResize() refuses and leaves the window as it was.
        EXPECT_EQ(twin->moveResize({0, 0, 320, 180}, false), SRCMGR_LSIDS_EXHAUSTED);
        EXPECT_EQ(in_use(), all);
        EXPECT_TRUE(shows_input(shown(2), {PLACE.x, 0, PLACE.w, PLACE.h}, 0));

        // setSize() does not refuse: the twin gets its new size but loses its window, and its
        // place stays empty until a stream is free.
        twin->setSize(320, 180);
        EXPECT_EQ(in_use(), without_twin);
        EXPECT_EQ(count_pixels(shown(2), twin->rect, {}), 320u * 180);
        EXPECT_STREQ(videoStatusText(twin->setSource(0, false)), "unique window limit reached");
        // Removes the window of input 1, which frees one stream for the twin.
        LayoutMgr::deleteObject(0, 3);
        EXPECT_EQ(twin->setSource(0, false), VIDEO_OK);
        EXPECT_TRUE(shows_input(shown(2), twin->rect, 0));
    });
}

TEST_F(VideoWindows, StayWhereTheyAreWhenALineWouldBeTooFull) {
    run([] {
        VideoDisplay* const video = open(1, PLACE, 4);
        u32 id = 1;
        while (!getVideoWinMgr().exceedsBandwidth(0)) open(++id, {0, 600, 640, 36}, 0);
        LayoutMgr::deleteObject(0, id);
        EXPECT_EQ(video->moveResize({0, 500, 1280, 200}, false), SRCMGR_LINE_PIXELS_EXCEEDED);
        EXPECT_EQ(video->rect, PLACE);
        EXPECT_TRUE(shows_input(shown(), PLACE, 4));
    });
}

// Each window that is visible must lie on an area whose stream is of its own input and size.
void expect_sound_windows(const std::set<VideoDisplay*>& windows) {
    // The guard is held while the list is walked. From a window the way leads over its area to the
    // stream, and all three must agree with an object in the set. These objects are read here, so
    // the set must not contain deleted ones.
    const WindowsGuard guard;
    for (plist_elem* e = getVideoWinMgr().getWindowList(); e; e = plistElemNext(e)) {
        const auto& w = *static_cast<const VideoWindow*>(plistElemData(e));
        const VideoStream* const stream =
            ms_stream_mgr().findStream(AsidMgr::instance().getLsid(w.streamIds[0]));
        ASSERT_NE(stream, nullptr);
        ASSERT_TRUE(stream->width == w.getWidth() && stream->height == w.getHeight());
        ASSERT_TRUE(std::ranges::any_of(windows, [&](const VideoDisplay* video) {
            const Rect seen = video->getClippedRect();
            return video->output == w.targetDisplay && video->getSource() == s32(stream->input) &&
                   seen == Rect{w.getX(), w.getY(), s32(w.getWidth()), s32(w.getHeight())};
        }));
    }
}

TEST_F(VideoWindows, GiveEverythingBackAfterRandomChangesPastTheLimit) {
    run([] {
        // It has its default seed, so the generator gives the same numbers in each run.
        std::minstd_rand random;
        const auto below = [&](u32 n) { return s32(random() % n); };
        const auto place = [&] {
            // From -80 to 1320 across and from 0 to 750 down, so some windows are cut by an edge
            // and some lie wholly outside. Six sizes make shared streams likely.
            return Rect{40 * below(36) - 80, 30 * below(26), 64 * below(3) + 64, 36 + 36 * below(2)};
        };
        std::set<VideoDisplay*> windows;
        u32 refused = 0, most = 0;
        for (u32 step = 0; step < 2500; ++step) {
            const u32 display = below(MAX_DISPLAYS), id = 1 + below(32);
            VideoDisplay* video = objectAs<VideoDisplay>(LayoutMgr::findObject(display, id));
            // A new object gets change 0, which gives it a source at once.
            const s32 change = video ? below(12) : 0;
            if (!video && (video = LayoutMgr::createObject<VideoDisplay>(id, display))) {
                video->setRect(place());
                LayoutMgr::getDisplayRoot(display)->addAbsChild(video);
                windows.insert(video);
            }
            if (!video) continue;
            // Inputs go from -1, for none, to 36, which is invalid. Refusals for lack of a window
            // are counted, to show later that the limit was really met.
            if (change <= 4) refused += video->setSource(below(38) - 1, !below(4)) == VIDEO_WINDOW_LIMIT;
            if (change == 5 || change == 6) video->moveResize(place(), false);
            if (change == 7) video->setRect(place());
            if (change == 8) video->setCrop(true, {0, 0, 5000 + 5000 * below(2), 10000});
            if (change == 9) video->setShowCaptions(below(2));
            if (change == 10) {
                // The object leaves the set before it is deleted, as the check after each step
                // reads all that are in it.
                windows.erase(video);
                LayoutMgr::deleteObject(display, id);
            }
            if (step % 100 == 0) {
                pass();
                sleep_ms(17);
            }
            // Counted at each step, because the peak may lie between two passes.
            most = max(most, in_use()[0]);
            ASSERT_NO_FATAL_FAILURE(expect_sound_windows(windows)) << "step " << step;
        }
        EXPECT_EQ(most, 72u);
        EXPECT_GT(refused, 20u);

        for (u32 n = 0; n < MAX_DISPLAYS; ++n) LayoutMgr::clearDisplay(n);
        EXPECT_EQ(in_use(), NOTHING);
        // If all windows were given back, the manager hands out its numbers from 0 in order. They
        // are kept, so the next window finds none, and this has to be the end of the test.
        for (s32 window = 0; window < VideoWinMgr::WINDOWS; ++window)
            ASSERT_EQ(getVideoWinMgr().allocWindow(), window);
        clear_console();
        // The source is accepted all the same, as open() expects; the failure is told on the
        // console, and no stream or area stays behind.
        open(1, PLACE, 0);
        LayoutMgr::deleteObject(0, 1);
        EXPECT_EQ(lines(), "VideoDisplay: could not create video window!\n");
        EXPECT_EQ(in_use(), NOTHING);
    });
}

// ---- What is drawn over the picture

TEST_F(VideoWindows, TellAlarmsAndTheHighlightByTheirBorder) {
    run([] {
        // Made without open(), which would take the border away.
        VideoDisplay* const video = add<VideoDisplay>(1, PLACE);
        video->setSource(0, false);
        const struct {
            u32 level;
            bool highlight;
            Colour colour;
            u32 width;
        } cases[] = {
            {LEVEL_MINOR, false, Colour::YELLOW, 2},      {LEVEL_MAJOR, false, Colour::ORANGE, 2},
            {LEVEL_CRITICAL, false, Colour::DEEP_RED, 2}, {LEVEL_CRITICAL, true, Colour::YELLOW, 4},
            {LEVEL_NORMAL, false, Colour::BLACK, 2},
        };
        for (const auto& c : cases) {
            video->setPendingState(c.level);
            video->setHighlight(c.highlight);
            // The area of a frame: with a width of 2 it is 2 * 2 * (640 + 360 - 4) = 3984 pixels,
            // with 4 it is 7936. The highlight takes precedence over a critical alarm.
            EXPECT_EQ(count_pixels(shown(), PLACE, rgb(c.colour)), c.width * 2 * (640 + 360 - 2 * c.width))
                << &c - cases;
        }

        set_theme(R"({"video": {"blink_type": "on_off"}})");
        for (const u32 level : {LEVEL_MAJOR, LEVEL_NORMAL}) {
            std::set<u32> borders;
            // Collects the colours of the corner pixel over 50 passes, enough to meet both phases
            // of the blinking. In the normal state both entries of the expected set are black, so
            // it has one element.
            for (u32 n = 0; n < 50; ++n) {
                video->setPendingState(level);
                pass();
                borders.insert(drawn(100, 60).word);
            }
            EXPECT_EQ(borders, (std::set{Colour::BLACK.word, (level ? Colour::ORANGE : Colour::BLACK).word}));
        }
    });
}

TEST_F(VideoWindows, AreNotNeededForTheStatusOfTheInputs) {
    run([] {
        pass();
        // No window is open in this test. Inputs up to 35 have a state, with or without video, and
        // 36 has none.
        ASSERT_TRUE(umd_input_state(14) && umd_input_state(15) && umd_input_state(35));
        EXPECT_TRUE(umd_input_state(14)->videoPresent);
        EXPECT_FALSE(umd_input_state(15)->videoPresent);
        EXPECT_EQ(umd_input_state(36), nullptr);
    });
}

TEST_F(VideoWindows, CoverAPictureThatIsLostBlockedOrEncrypted) {
    run([] {
        constexpr Rect ABOVE_TEXT = {PLACE.x, PLACE.y, PLACE.w, 80};
        VideoDisplay* const video = open(1, PLACE, 0);
        // The signals count from 1, so this turns off input 0.
        board::input_signal_set("1 off");
        sleep_ms(200);
        EXPECT_EQ(difference(shown(), PLACE, Colour(0, 135, 0, A_MAX)), "");
        // The theme names no picture for the loss, so black is expected in its place.
        set_theme(R"({"video": {"vidloss_mode": "image"}})");
        pass();
        EXPECT_EQ(drawn(200, 200), Colour::BLACK);
        set_theme(R"({"video": {"vidloss_mode": "none", "block_colour": "00FFFF80"}})");
        pass();
        EXPECT_EQ(drawn(200, 200), Colour::TRANSPARENT);

        // The colour is compared in the upper 80 lines, as a text stands further down.
        video->setEncrypted(true);
        EXPECT_EQ(difference(shown(), ABOVE_TEXT, Colour::RED), "");
        // The window is still encrypted, but the blocking colour takes precedence and covers the
        // whole place, text included.
        video->setBlockContent(true);
        EXPECT_EQ(difference(shown(), PLACE, Colour::CYAN), "");

        video->setEncrypted(false);
        video->setBlockContent(false);
        set_theme("{}");
        board::input_signal_set("1 on");
        sleep_ms(2000);
        EXPECT_TRUE(shows_input(shown(), PLACE, 0));
    });
}

// The box around all pixels that differ.
Rect changed(const board::Picture& a, const board::Picture& b) {
    Rect box = {};
    for (s32 i = 0, w = a.width; i < s32(a.width * a.height); ++i) {
        const Rect pixel = {i % w, i / w, 1, 1};
        // A width of 0 means that no difference has been found yet; the first pixel then becomes
        // the box, as a union with the empty box at 0, 0 would stretch it to that corner.
        if (a.at(pixel.x, pixel.y) != b.at(pixel.x, pixel.y))
            box.w ? rect_union(box, pixel) : void(box = pixel);
    }
    return box;
}

TEST_F(VideoWindows, DrawGraticulesThroughWhichThePictureShows) {
    // In a window of 640 x 270, whose middle is at 320, 135. Input 0 is wide, input 3 narrow.
    const struct {
        s32 input;
        Graticules graticules;
        // The box around all that the marks change. For the last case 270 lines at 4:3 are 360
        // columns, of which 80 percent is 288 x 216; the line on the edge adds three pixels, which
        // gives 291 x 219 from 175, 26.
        Rect around;
    } cases[] = {
        {0, {.curtains = true}, {0, 0, 640, 270}},
        {0, {.lines = true}, {140, 0, 362, 270}},
        {0, {.crosshair = true}, {308, 131, 25, 9}},
        {0, {.safe90 = true}, {31, 13, 579, 245}},
        {0, {.safe90 = true, .aspect = GRAT_4X3}, {157, 13, 327, 245}},
        {0, {.safe80 = true, .aspect = GRAT_32X9}, {63, 62, 515, 147}},
        {0, {.safe80 = true, .aspect = GRAT_SOURCE}, {127, 26, 387, 219}},
        {3, {.safe80 = true, .aspect = GRAT_SOURCE}, {175, 26, 291, 219}},
    };
    run([&] {
        // The inputs stand still, so the plain and the marked picture differ by the marks alone.
        board::input_signal_set("all frozen\n4 625i50");
        VideoDisplay* const video = open(1, {0, 0, 640, 270}, 0);
        for (const auto& c : cases) {
            video->setSource(c.input, false);
            video->setGraticules({});
            const board::Picture plain = shown();
            video->setGraticules(c.graticules);
            const board::Picture marked = shown();
            EXPECT_EQ(changed(plain, marked), c.around) << &c - cases;
            if (!c.graticules.curtains) continue;
            // The curtains lie beside a 4:3 area that reaches from 140 to 500. Just outside, the
            // picture keeps 51 of 128 parts and the curtain adds 77: a green of 100 becomes about
            // 117. Within, it is unchanged.
            for (const s32 x : {139, 501})
                EXPECT_NEAR(marked.at(x, 100).g, (128 * 77 + plain.at(x, 100).g * 51) / 128, 2);
            for (const s32 x : {140, 500}) EXPECT_EQ(marked.at(x, 100), plain.at(x, 100));
        }
        // Places without height or of enormous size. No picture is compared: drawing the marks of
        // the last case in them has to come to an end.
        for (const Rect& odd : {Rect{0, 0, 64, 0}, Rect{0, 0, 0x7FFFFFFF, 1}, Rect{-9, -9, 10, 0x7FFFFFFF}}) {
            video->setRect(odd);
            pass();
        }
    });
}

TEST_F(VideoWindows, CarryADebugLabelWhileItIsAskedFor) {
    run([] {
        open(1, PLACE, 0);
        for (const bool on : {true, false, true}) {
            // The switch applies to all windows and is read anew in each pass, so the label of an
            // open window comes and goes.
            VideoDisplay::showDebugLabels = on;
            pass();
            for (const Point p : {Point{110, 70}, Point{285, 105}})
                EXPECT_EQ(drawn(p.x, p.y), on ? Colour::WHITE : Colour::TRANSPARENT);
        }
    });
}

}  // namespace
}  // namespace mv

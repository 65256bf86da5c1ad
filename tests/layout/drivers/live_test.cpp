// From a cable or a store to the output's pixels, through the card's own interrupts and threads.
#include "board/fpga/inputs/input_signal.h"
#include "layout/objects/meters/level_bar.h"
#include "libmv/protocols/names.h"
#include "tests/layout/drivers/driver_test.h"
#include "tests/support/video/fault_log.h"

namespace mv {
namespace {

constexpr Colour RED(255, 0, 0, A_MAX), GREEN(0, 255, 0, A_MAX), GREY(40, 40, 40, A_MAX);
constexpr Rect WINDOW = {0, 0, 640, 360}, INSIDE = {40, 40, 400, 200};

// The renderer runs, once the objects stand.
class LiveDriverTest : public DriverTest {
  protected:
    static void go_live() {
        setRenderPaused(false);
        sleep_ms(300);
    }
    static u32 count(const Rect& area, Colour colour) {
        const board::Picture picture = board::output_picture(0);
        u32 found = 0;
        for (s32 y = area.y; y < area.y + area.h; ++y)
            for (s32 x = area.x; x < area.x + area.w; ++x) found += picture.at(x, y) == rgb(colour);
        return found;
    }
    static bool is(const Rect& area, Colour colour) { return count(area, colour) == u32(area.w * area.h); }
    static void set_look(Styled* object, style_key_t key, u32 level, Colour colour) {
        object->setStyleEnabled(level, true);
        object->changeStyle(level).set(key, colour);
    }
};

TEST_F(LiveDriverTest, ALostSignalTurnsTheBorderRedAndIsNamed) {
    run([] {
        DriverParams params;
        params.levels[CRITICAL] = list_of({fault("vid_loss")});
        VideoDisplay* const video = bordered(window(1, 0, WINDOW));
        set_look(video, KEY_BDR_COLOUR, LEVEL_NORMAL, GREY);
        set_look(video, KEY_BDR_COLOUR, LEVEL_CRITICAL, RED);
        bind(video, DRIVER_TRIGGER, params);
        LabelObj* const label = bound<LabelObj>(DRIVER_TRIGGER, params, video, INSIDE);
        label->setClass(CLASS_FAULT);
        label->setScrollMode(SCROLL_FLIP);
        label->setFontSize(6);
        for (u32 level : {LEVEL_NORMAL, LEVEL_CRITICAL}) set_look(label, KEY_TEXT_COLOUR, level, GREEN);
        video_input(0).getFaultMgr().setWait(FAULT_VIDEO_LOSS, 25);  // frames
        video_input(0).getFaultMgr().refresh(FAULT_VIDEO_LOSS);
        go_live();

        const auto expect_alarm = [=](bool on, const char* when) {
            EXPECT_TRUE(is({0, 100, 4, 100}, on ? RED : GREY)) << when;
            EXPECT_EQ(text(label), on ? "Loss of Video" : "") << when;
            EXPECT_EQ(count(INSIDE, GREEN) > 0, on) << when;
        };
        expect_alarm(false, "with a signal");
        board::input_signal_set("1 off");
        sleep_ms(400);
        expect_alarm(false, "in the wait");
        for (u32 ms = 400; ms < 2000; ms += 100, sleep_ms(100))
            EXPECT_EQ(count(INSIDE, GREEN) > 0, is({0, 100, 4, 100}, RED)) << "colour and text, after " << ms;
        expect_alarm(true, "after the wait");
        board::input_signal_set("1 on");
        sleep_ms(2500);
        expect_alarm(true, "in the hold");
        sleep_ms(1000 + 2000);
        expect_alarm(false, "after the hold");
    });
}

TEST_F(LiveDriverTest, ALouderToneRaisesItsBar) {
    run([] {
        board::input_signal_set("1 audio=-40,-40");
        LevelBar* const bars =
            bound<LevelBar>(DRIVER_LVL_BAR_PLINK, with_channels({0, 1}), window(1, 0, WINDOW), INSIDE);
        for (style_key_t key : {KEY_OK_FG, KEY_WARN_FG, KEY_ERR_FG}) set_look(bars, key, LEVEL_NORMAL, GREEN);
        go_live();
        const auto height = [](s32 bar) {
            return count({INSIDE.x + 100 + 200 * bar, INSIDE.y, 1, INSIDE.h}, GREEN);
        };
        sleep_ms(2000);
        const u32 quiet = height(0);
        EXPECT_GT(quiet, 20u);
        EXPECT_EQ(height(1), quiet);

        board::input_signal_set("1 audio=-40,-16");
        sleep_ms(500);
        EXPECT_EQ(height(0), quiet);
        EXPECT_GT(height(1), quiet + 40);
    });
}

TEST_F(LiveDriverTest, ATallyLightsTheLampOfItsInput) {
    run([] {
        names_set_umd_id(0, 0, 100);
        names_set_umd_id(1, 0, 101);
        DriverParams params;
        params.dynamic = true;
        params.tallyIndex = 1;
        VideoDisplay* const video = window(1, 0, WINDOW);
        LabelObj* const lamp = bordered(bound<LabelObj>(DRIVER_UMD_DATA, params, video, INSIDE));
        lamp->setClass(CLASS_TALLY);
        set_look(lamp, KEY_BG_COLOUR, LEVEL_NORMAL, GREY);
        set_look(lamp, KEY_BG_COLOUR, LEVEL_MINOR, RED);
        go_live();

        const auto shows = [](Colour colour) {
            wait_until_shown();
            return is({100, 100, 50, 50}, colour);
        };
        const auto switch_to = [=](s32 input) {
            const DisplayGuard locked(0);
            video->setSource(input, false);
        };
        EXPECT_TRUE(shows(GREY));
        set_umd_tally(100, 0, 2);
        EXPECT_TRUE(shows(RED));
        switch_to(1);
        EXPECT_TRUE(shows(GREY));
        set_umd_tally(101, 0, 2);
        set_umd_tally(100, 0, 1);
        EXPECT_TRUE(shows(RED));
        switch_to(0);
        EXPECT_TRUE(shows(GREY));
    });
}

}  // namespace
}  // namespace mv

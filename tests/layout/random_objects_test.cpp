// What a pass leaves undrawn must be what drawing it would give.
#include <algorithm>
#include <random>

#include "board/fpga/inputs/input_signal.h"
#include "layout/objects/analog_clock.h"
#include "layout/objects/image_obj.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/meters/level_bar.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "layout/objects/rect_obj.h"
#include "layout/objects/table_obj.h"
#include "layout/objects/video/video_display.h"
#include "libvisout/src/oxu/graphics.h"
#include "tests/layout/resources/resource_test.h"

namespace mv {
namespace {

// Objects lie on a coarse grid, so that they often contain each other; some reach beyond the canvas.
class RandomLayout {
  public:
    // The part of canvas 0 that is compared. A rect from place() at the root ends at x 228 and y
    // 143 at most, so it can stick out at the left and the top but not at the right or the bottom.
    static constexpr Rect AREA = {0, 0, 256, 160};
    static constexpr u32 IDS = 20;

    // Gives 0 to n - 1, so n must not be 0. The generator starts from its default seed, so a run
    // draws the same numbers again and a failing round can be repeated.
    s32 below(u32 n) { return s32(_random() % n); }

    // Makes one step on an id from 1 to 20. A free id gets a new object, which is how deleted ones
    // come back. For a taken one, the draws 0 to 8 go to the cases and 9 to 19 to the settings of
    // its type.
    void change() {
        const u32 id = 1 + below(IDS);
        GraphicsNode* const object = LayoutMgr::findObject(0, id);
        if (!object) return create(id);
        // clang-format off
        switch (below(20)) {
            case 0: LayoutMgr::deleteObject(0, id); break;
            case 1: object->setRect(place()); break;
            // Makes the object cover its parent exactly, or the whole area if the parent is the
            // root, which place() would seldom do.
            case 2: object->setRect(object->parent->parent ? object->parent->rect : AREA); break;
            case 3: object->setZOrder(below(3)); break;
            case 4: object->setVisible(below(4)); break;
            case 5: if (!below(4)) LayoutTheme::set(0, theme()); break;
            // Notes the level without touching the object; drive() hands it over before the pass
            // and again before the repaint.
            case 6: case 7: case 8: _levels[id] = below(NUM_ALARM_LEVELS); break;
            default: changeSettings(object);
        }
        // clang-format on
    }

    // What data drivers do before each pass.
    void drive() {
        // An id can be free, so objectAs has to cope with a null from findObject.
        for (u32 id = 1; id <= IDS; ++id) {
            GraphicsNode* const object = LayoutMgr::findObject(0, id);
            if (auto* box = objectAs<RectObj>(object)) box->setAlarmLevel(_levels[id]);
            if (auto* video = objectAs<VideoDisplay>(object)) video->setPendingState(_levels[id]);
            // A label takes the level as three bits, one for each alarm: a level of 2, binary 010,
            // sets alarm 1 and clears alarms 0 and 2.
            if (auto* label = objectAs<LabelObj>(object))
                for (u32 alarm = 0; alarm < 3; ++alarm) label->setAlarm(alarm, _levels[id] >> alarm & 1);
        }
    }

    void moveLevels() {
        // A free id or an object of another type makes this call a no-op, so a round may move
        // fewer levels than it has calls.
        auto* const bar = objectAs<LevelBar>(LayoutMgr::findObject(0, 1 + below(IDS)));
        if (bar) bar->setLevel(below(2), fraction(), fraction());
    }

  private:
    // x runs from -32 to 128 and y from -20 to 60. Widths are 4 to 100 and heights 3 to 83, so no
    // rect is empty. The extra 4 and 3 pixels make neighbours on the grid overlap a little instead
    // of just meeting.
    Rect place() { return {32 * below(6) - 32, 20 * below(5) - 20, 32 * below(4) + 4, 20 * below(5) + 3}; }
    // Opaque in about half of the cases. Otherwise alpha runs from 0 to A_MAX - 1, and what lies
    // beneath shows through.
    Colour colour() { return Colour(below(256), below(256), below(256), below(2) ? A_MAX : below(A_MAX)); }

    // Runs from -0.1 to 1.09, so values on both sides of the range from 0 to 1 occur.
    float fraction() { return below(120) / 100.0f - 0.1f; }
    Digest picture() { return Digest(std::string(64, char('2' + below(3)))); }  // the last is missing
    // The array is gone on return, but its elements point to literals, which stay.
    const char* text() { return std::array{"", "L", "Rs", "Wide jig", "\xC5\xC7\ntwo"}[below(5)]; }

    Styles styles() {
        Styles styles;
        for (Style& style : styles) {
            style.enabled = below(4);
            for (const style_key_t key : {KEY_BG_COLOUR, KEY_BDR_COLOUR, KEY_VIDLOSS_COLOUR, KEY_BLOCK_COLOUR,
                                          KEY_CURTAIN_COLOUR, KEY_SAFE_90_COLOUR, KEY_HIGHLIGHT_COLOUR})
                style.set(key, colour());
            for (const style_key_t key : {KEY_TEXT_COLOUR, KEY_HDR_COLOUR, KEY_OK_FG, KEY_OK_BG, KEY_WARN_FG,
                                          KEY_ERR_BG, KEY_MINOR_COLOUR, KEY_SCALE_COLOUR})
                style.set(key, colour());
            style.set(KEY_LVLBAR_MODE, below(2));
            // Half of the draws stay below 8, the others go up to 98; both can give 0.
            style.set(KEY_NUM_SEGS, below(2) ? below(8) : below(99));
            style.winShape = below(3);
            for (const style_key_t key : {KEY_BDR_SHAPE, KEY_BDR_ELEVATION, KEY_VIDLOSS_MODE, KEY_BLINK_TYPE})
                style.set(key, below(4));
            // About half of these are 0, the others run from -2 to 27, so negative widths occur
            // too.
            for (const style_key_t key : {KEY_BDR_WIDTH, KEY_RADIUS, KEY_LINE_WIDTH})
                style.set(key, below(2) ? 0 : below(30) - 2);
            if (below(2)) style.vidlossMode = below(2) ? VIDLOSS_COLOUR : VIDLOSS_IMAGE;
            style.setDigest(KEY_VIDLOSS_IMAGE, picture());
            // Clears about half of the bits that the lines above left in given. One draw has 31
            // bits; shifted by 16 and combined with a second one, they cover bits 0 to 46, and
            // higher bits end up cleared.
            style.given &= u64(_random()) << 16 ^ _random();
        }
        return styles;
    }

    LayoutTheme theme() {
        // Starts from the theme in force, so what is not replaced below carries over from earlier
        // rounds.
        LayoutTheme theme = *getLayoutTheme(0);
        theme.background.colour = colour();
        theme.video = styles();
        theme.rect = styles();
        theme.label[CLASS_UMD] = styles();
        theme.levelBar = styles()[0];
        theme.surSound = styles()[0];
        theme.table = styles()[0];
        theme.analogClock.clockFace = below(2);
        theme.peakHold = below(4);
        theme.peakMargin = below(2);
        return theme;
    }

    void create(u32 id) {
        constexpr u32 TYPES[] = {OBJECT_VIDEO,     OBJECT_VIDEO,     OBJECT_RECT,  OBJECT_RECT,
                                 OBJECT_IMAGE,     OBJECT_LABEL,     OBJECT_LABEL, OBJECT_LEVEL_BAR,
                                 OBJECT_LEVEL_BAR, OBJECT_SUR_SOUND, OBJECT_TABLE, OBJECT_ANALOG_CLOCK};
        // Ids from 21 to 40 are not in use, so about half of the objects or more go to the root.
        // The new id is still free here, so an object cannot become its own parent.
        GraphicsNode* parent = LayoutMgr::findObject(0, 1 + below(2 * IDS));
        if (!parent || parent->children->capacity == 0) parent = LayoutMgr::getDisplayRoot(0);
        GraphicsNode* const object = LayoutMgr::createObject(TYPES[below(std::size(TYPES))], id, 0, nullptr);
        if (!object) return;
        object->setRect(place());
        parent->addRelChild(object);
        if (auto* video = objectAs<VideoDisplay>(object)) video->setSource(below(3), false);
    }

    void changeSettings(GraphicsNode* object) {
        // The checks do not exclude each other: an object that objectAs accepts as several of
        // these types is changed as each of them.
        if (auto* box = objectAs<RectObj>(object)) box->setStyles(styles());
        if (auto* video = objectAs<VideoDisplay>(object)) changeVideo(video);
        if (auto* label = objectAs<LabelObj>(object)) changeLabel(label);
        if (auto* bar = objectAs<LevelBar>(object)) changeBar(bar);
        if (auto* surround = objectAs<SurSoundObj>(object)) changeSurround(surround);
        if (auto* table = objectAs<TableObj>(object)) changeTable(table);
        if (auto* clock = objectAs<AnalogClock>(object)) changeClock(clock);
        if (auto* image = objectAs<ImageObj>(object)) image->setImage(picture());
    }

    // clang-format off
    void changeVideo(VideoDisplay* video) {
        switch (below(9)) {
            case 0: case 1: video->setStyles(styles()); break;
            // From -1 to 2, while create() starts with 0 to 2, so a source of -1 comes from here
            // alone.
            case 2: case 3: video->setSource(below(4) - 1, false); break;
            case 4: video->setHighlight(below(2)); break;
            case 5:
                video->setBlockContent(!below(3));
                video->setEncrypted(!below(3));
                break;
            case 6: video->setGraticules({!below(2), !below(2), !below(2), true, true, u32(below(5))}); break;
            case 7: VideoDisplay::showDebugLabels = !below(4); break;
            // The test switches inputs 2 and 3 off at its start; input 1 comes and goes here.
            case 8: board::input_signal_set(below(2) ? "1 on" : "1 off"); break;
        }
    }
    void changeLabel(LabelObj* label) {
        switch (below(8)) {
            case 0: case 1: label->setStyles(styles()); break;
            case 2: label->setText(text()); break;
            case 3:
                // The mode and the next text are in place before update() is called by hand, so
                // that this call meets both.
                label->setScrollMode(below(3));
                label->setNextTextC(text());
                label->update(990, 0);
                break;
            case 4: label->setClass(below(NUM_LABEL_CLASSES)); break;
            case 5: label->setFontSize(below(12)); break;
            case 6:
                label->setHorzAlign(below(4));
                label->setVertAlign(below(3));
                label->setOrientation(below(2));
                break;
            case 7: label->setColourOverride(below(2), colour()); break;
        }
    }
    void changeBar(LevelBar* bar) {
        switch (below(8)) {
            case 0: bar->setStyles(styles()); break;
            case 1: bar->setBarDir(below(4)); break;
            case 2: bar->setShowScales(below(2)); break;
            case 3: bar->setFontSize(below(3)); break;
            // The number can be 0, and the cases below address channels 0 and 1 without asking for
            // it, so they may name a channel that the bar does not have.
            case 4: bar->setChannels(below(2) ? below(4) : below(20)); break;
            case 5: bar->setChannelName(below(2), text()); break;
            case 6: bar->setThresholds(below(2), fraction(), fraction()); break;
            case 7: bar->setChannelState(below(2), below(4)); break;
        }
    }
    void changeSurround(SurSoundObj* surround) {
        switch (below(4)) {
            case 0: surround->setStyles(styles()); break;
            case 1: surround->setProgramConfig(std::array{0, 2, 11, 22, 30}[below(5)], true); break;
            default: surround->setChannelValues(below(8), fraction(), fraction(), fraction(), fraction());
        }
    }
    void changeTable(TableObj* table) {
        switch (below(4)) {
            // Both dimensions run from 0 to 3 while the texts go to cells 0 and 1, so a text may
            // be meant for a cell outside the table.
            case 0: table->setDimensions(below(4), below(4)); break;
            case 1: table->setFontSize(below(4)); break;
            default: table->setCellText(below(2), below(2), text());
        }
    }
    void changeClock(AnalogClock* clock) {
        switch (below(4)) {
            case 0:
                clock->setThemeOverride(below(2));
                clock->setClockFace(below(2));
                break;
            default: clock->setTime(below(2), below(2), below(60));
        }
    }
    // clang-format on

    std::minstd_rand _random;
    // Indexed by id, which starts at 1, so entry 0 stays unused. An entry outlives its object: the
    // next one under that id takes on the old level.
    u32 _levels[IDS + 1] = {};
};

void repaint(const Rect& area) {
    // The magenta is there to be painted over: what the render leaves out keeps it and shows up as
    // a difference. The fill starts at the beginning of the line whatever area.x is, so an area
    // has to begin at x 0.
    for (s32 y = area.y; y < area.y + area.h; ++y)
        std::fill_n(GfxCanvas::canvases()[0].line(y), area.w, Colour::MAGENTA);
    LayoutMgr::getDisplayRoot(0)->invalidateRect(area);
    LayoutMgr::renderDisplay(0, 0, 0);
    // Without the flush, drawing that is still queued could be missing from the pixels that are
    // read next.
    Graphics::flush();
}

std::vector<Colour> pixels_of(const Rect& area) {
    // Goes row by row, so the pixel at x, y has the index y * area.w + x. This too reads from the
    // beginning of the line.
    std::vector<Colour> pixels;
    for (s32 y = area.y; y < area.y + area.h; ++y) {
        Colour* const line = GfxCanvas::canvases()[0].line(y);
        pixels.insert(pixels.end(), line, line + area.w);
    }
    return pixels;
}

TEST_F(ResourceTest, LooksAfterRandomChangesAsAFullRepaintDoes) {
    for (const std::string set : {"image", "video_loss"}) {
        put_picture(set + "_2", bitmap(36, 23), '2');
        put_picture(set + "_3", translucent_green(), '3');
    }
    run([] {
        constexpr Rect AREA = RandomLayout::AREA;
        RandomLayout layout;
        board::input_signal_set("2 off\n3 off");
        // The layout lives on from round to round, so differences that need a long history can
        // come up.
        for (u32 round = 1; round <= 300; ++round) {
            // A draw of 0 still makes one change, a draw of 3 makes four.
            for (s32 n = layout.below(4); n >= 0; --n) layout.change();
            for (u32 n = 0; n < 10; ++n) layout.moveLevels();
            layout.drive();
            pass();
            const std::vector<Colour> kept = pixels_of(AREA);

            // The repaint is a render of its own, so it gets the same levels handed over as the
            // pass did. Otherwise the two pictures could differ by their input.
            layout.drive();
            repaint(AREA);
            const std::vector<Colour> repainted = pixels_of(AREA);

            const auto [was, is] = std::ranges::mismatch(kept, repainted);
            // With a width of 256, an index of 1290 means x 10 in row 5.
            const s32 at = was - kept.begin();
            // Equal pictures leave was at the end, where it must not be dereferenced below.
            if (was == kept.end()) continue;
            ASSERT_EQ(*was, *is) << "round " << round << " at " << at % AREA.w << ", " << at / AREA.w;
        }
    });
}

TEST_F(ResourceTest, DrawsAllOfTheDensestWallAtAnAlarm) {
    run([] {
        constexpr Rect SCREEN = {0, 0, 1280, 720};
        std::vector<RectObj*> frames;
        // Six rows of 24 bars end at x 1271 and fill the height. With 16 channels of 52 segments,
        // the wall comes to 119,808 segments.
        for (s32 i = 0; i < 144; ++i) {
            auto* const bar = add<LevelBar>(1 + i, {53 * (i % 24), 120 * (i / 24), 52, 120});
            bar->setChannels(16);
            bar->setThemeOverride(true);
            bar->setMode(LVLBAR_SEGMENTED);
            bar->setNumSegs(52);
        }
        for (s32 i = 0; i < 36; ++i) {
            add<VideoDisplay>(200 + i, {213 * (i % 6), 120 * (i / 6), 200, 112})->setSource(i, false);
            // Every frame covers the whole screen, so 36 of them lie on one another.
            frames.push_back(add<RectObj>(300 + i, SCREEN));
            frames.back()->setStyleEnabled(LEVEL_NORMAL, true);
            frames.back()->setStyleBg(LEVEL_NORMAL, Colour::TRANSPARENT);
        }
        clear_console();
        // The return to LEVEL_NORMAL shows whether anything of the alarm stays behind.
        for (const u32 level : {LEVEL_NORMAL, LEVEL_CRITICAL, LEVEL_NORMAL}) {
            const auto alarm = [&] {
                for (RectObj* frame : frames) frame->setAlarmLevel(level);
            };
            alarm();
            pass();
            // The picture is taken after a second pass at the same level, so it shows the settled
            // state.
            alarm();
            pass();
            const std::vector<Colour> shown = pixels_of(SCREEN);
            // Twelve strips of 60 rows make up the 720. Each asks for a small share of the
            // drawing, and together they give the picture that the passes have to match.
            for (s32 y = 0; y < SCREEN.h; y += 60) {
                alarm();
                repaint({0, y, SCREEN.w, 60});
            }
            EXPECT_TRUE(shown == pixels_of(SCREEN)) << level;
        }
        EXPECT_FALSE(printed("overflow"));
    });
}

}  // namespace
}  // namespace mv

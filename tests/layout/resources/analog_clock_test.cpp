/*
 * Checks clocks by setting a time, running a pass and reading pixels of the canvas at given angles
 * and radii. The length of the second hand, which differs between the faces, tells which dial was
 * drawn. The tests cover the choice between the theme's face and the clock's own, the choice of a
 * picture size, the dial drawn without pictures, the redrawing of moved hands, and the loading of
 * damaged files. Files have to be put on the card before it is switched on, as the faces are
 * loaded at the start.
 */
#include "layout/objects/analog_clock.h"

#include <cmath>
#include <random>

#include "layout/resources/font_manager.h"
#include "tests/layout/resources/resource_test.h"

namespace mv {
namespace {

class Clocks : public ResourceTest {
  protected:
    static AnalogClock* add_clock(u32 id, const Rect& place, u32 face) {
        AnalogClock* const clock = add<AnalogClock>(id, place);
        // With the override on, the face set next counts instead of the theme's.
        clock->setThemeOverride(true);
        clock->setClockFace(face);
        return clock;
    }
    // The radius counts in those of the clock.
    static Colour on_dial(const AnalogClock* clock, double radius, double degrees) {
        // Degrees run clockwise from 12 o'clock, and the shorter side gives the radius. On a clock
        // of 512 at 0, 0, a radius of 0.5 at 90 degrees is x 384, y 256.
        const double half = min(clock->rect.w, clock->rect.h) / 2.0, angle = degrees * M_PI / 180;
        return drawn(clock->rect.x + half * (1 + radius * std::sin(angle)),
                     clock->rect.y + half * (1 - radius * std::cos(angle)));
    }
    static void expect_hands(AnalogClock* clock, double second_hand) {
        // The hour hand then stands at 3.5 * 30 = 105 degrees, the minute hand at 180 and the
        // second hand at 90, so no tip lies under another hand.
        clock->setTime(15, 30, 15);
        pass();
        const struct {
            Colour colour;
            double angle, length;
        } hands[] = {{{56, 80, 56, A_MAX}, 105, 0.6},
                     {{32, 32, 64, A_MAX}, 180, 0.72},
                     {Colour::RED, 90, second_hand}};
        for (const auto& hand : hands) {
            // The colour has to be there just inside the tip and gone just beyond it, which pins
            // the length down to 0.025 of the radius.
            EXPECT_EQ(on_dial(clock, hand.length - 0.015, hand.angle), hand.colour);
            EXPECT_NE(on_dial(clock, hand.length + 0.01, hand.angle), hand.colour);
        }
    }
};

TEST_F(Clocks, ShowTheTimeOnTheFaceOfTheThemeOrOfTheirOwn) {
    const std::string drc = get("clock-512.drc");
    run([&] {
        AnalogClock* const clock = add<AnalogClock>(1, {0, 0, 512, 512});
        const auto theme = [&] {
            return compact(written([&](JsonWriter& w) { clock->getProperties()->writeJson(w); }));
        };
        expect_hands(clock, 0.92);
        // No hand points left at this time, so the row there shows the bare face. The pixels of 4
        // bytes follow 16 other bytes in the file: x 8 in row 256 is read at 16 + 4 * (256 * 512 +
        // 8) = 524336.
        for (s32 x = 8; x < 240; ++x)
            ASSERT_EQ(drawn(x, 256).word, load_be32(&drc[16 + 4 * (256 * 512 + x)])) << x;
        EXPECT_EQ(theme(), "{}");

        // The clock has no override yet, so it has to follow the new theme by itself.
        set_theme(R"({"analog_clock": {"clock_face": "face_2"}, "background": {"bg_colour": "00FF0080"}})");
        expect_hands(clock, 0.8);
        EXPECT_EQ(drawn(20, 20), Colour::GREEN) << "the mask leaves the corners free";
        clock->setThemeOverride(true);
        clock->setClockFace(CLOCK_FACE_1);
        expect_hands(clock, 0.92);
        EXPECT_EQ(theme(), R"({"theme":{"clock_face":"face_1"}})");
        // Without its own setting the clock goes back to the theme's face and its shorter second
        // hand.
        clock->clearClockTheme();
        expect_hands(clock, 0.8);
    });
}

TEST_F(Clocks, TakeTheNearestFaceIntoTheSquareAtTheirTopLeft) {
    run([] {
        // The pairs sit on both sides of the midpoints: 56 lies halfway between 48 and 64 and
        // takes the smaller, 57 the larger. Sides beyond either end take the first or the last
        // size.
        const std::pair<s32, s32> sizes[] = {{-1, 48},   {56, 48},   {57, 64},   {80, 64},   {81, 96},
                                             {160, 128}, {161, 192}, {416, 320}, {417, 512}, {9999, 512}};
        for (const auto& [side, size] : sizes)
            for (const BitmapImage& picture : pickFace(10'000, side).pictures)
                EXPECT_EQ(picture.surface.width, size);

        AnalogClock* const wide = add<AnalogClock>(1, {0, 0, 100, 60});
        add<AnalogClock>(2, {200, 0, 60, 60});
        pass();
        EXPECT_EQ(pixels_in({0, 0, 100, 70}), pixels_in({200, 0, 100, 70}));
        // Two areas without a clock would be equal as well, so this makes sure that a dial was
        // drawn.
        EXPECT_GT(drawn(30, 40).getRed(), 200u);

        EXPECT_EQ(LayoutMgr::createObject<AnalogClock>(3, 0)->getSize(), (Size{96, 96}));
        wide->setFixedSize(6);
        // Sizes are given by index here: 6 means 320, and 8 is past the last, so the clock stays
        // at 320.
        wide->setFixedSize(8);
        EXPECT_EQ(wide->getSize(), (Size{320, 320}));
        EXPECT_EQ(lines(), "AnalogClkDisplay::setFixedSize: illegal size 8. leaving clock unchanged\n");
    });
}

TEST_F(Clocks, DrawTheirOwnDialWithAnEmptySlot) {
    empty_slot();
    switch_on([] {
        EXPECT_TRUE(printed("load_clock: failed(-") && printed(") to open cf:clock-048.drc\r"));
        AnalogClock* const clock = add_clock(1, {0, 0, 600, 600}, CLOCK_FACE_2);
        expect_hands(clock, 0.9);
        // 30 degrees is the mark of an hour and 36 that of a minute. The hour's mark reaches
        // inwards to 0.85, the minute's does not but is there at 0.925.
        EXPECT_LT(on_dial(clock, 0.85, 30).getRed(), 5u);
        EXPECT_EQ(on_dial(clock, 0.85, 36), Colour::WHITE);
        EXPECT_LT(on_dial(clock, 0.925, 36).getRed(), 5u);

        const auto has_numeral = [] {
            return std::ranges::count(pixels_in({260, 90, 80, 60}), 0x40404080u) > 100;
        };
        EXPECT_TRUE(has_numeral());
        // While the font is procured, its reload has to wait and no glyphs are to be had, so the
        // dial comes out without numerals.
        FontManager::procure(0);
        FontManager::reloadFont(0);
        clock->invalidate();
        pass();
        EXPECT_FALSE(has_numeral());
        FontManager::release(0);
        // Gives the waiting reload time to go through after the release. No invalidate() follows,
        // so the clock has to notice by itself that the font is back.
        sleep_ms(1100);
        pass();
        EXPECT_TRUE(has_numeral());
    });
}

TEST_F(Clocks, LeaveNothingBehindWhenTheirHandsMove) {
    // A clock of 301 is nearer to 320 than to 256, so this one has to do without a picture of its
    // face.
    mtools("mdel", "::clock-320.drc");
    run([] {
        const std::pair<s32, u32> kinds[] = {
            {512, CLOCK_FACE_1}, {301, CLOCK_FACE_1}, {150, CLOCK_FACE_2}, {31, CLOCK_FACE_1}};
        std::minstd_rand random;
        for (const auto& [size, face] : kinds) {
            // The size serves as the id too, and deleteObject() below relies on that.
            AnalogClock* const clock = add_clock(size, {3, 5, size, size}, face);
            const auto rows = [&] {
                std::vector<std::string> lines;
                // The clock begins at 3, 5, so ten more rows and columns take in a margin on every
                // side, where traces could be left as well.
                for (s32 y = 0; y < size + 10; ++y)
                    lines.emplace_back((const char*)GfxCanvas::canvases()[0].line(y), 4 * (size + 10));
                return lines;
            };
            s32 time[3] = {};
            for (u32 round = 0; round < 45;
                 ++round) {  // one hand at a time, or one would tidy up for another
                s32& part = time[round % 3];
                // Even rounds jump by up to 59, odd ones move on by a single step, where the old
                // and the new place of a hand overlap.
                part = (part + (round % 2 ? 1 : random() % 60)) % 60;
                clock->setTime(time[0], time[1], time[2]);
                pass();
                const auto kept = rows();
                clock->invalidate();
                pass();
                // The pass after invalidate() draws the whole clock, and its picture is the
                // measure for the pass that drew just the change.
                ASSERT_TRUE(rows() == kept) << size << " pixels, round " << round;
            }
            // The same time again must not ask for any drawing, and one second more for less than
            // a third of the clock's square.
            clock->setTime(time[0], time[1], time[2]);
            EXPECT_FALSE(clock->dirty);
            clock->setTime(time[0], time[1], time[2] + 1);
            EXPECT_LT(clock->dirtyRect.w * clock->dirtyRect.h, size * size / 3);
            LayoutMgr::deleteObject(0, size);
        }
    });
}

TEST_F(Clocks, RefuseDamagedFaces) {
    const std::string drc = get("clock-096.drc"), largest = get("clock-512.drc");
    // Overwrites as many bytes as it is given, so the file keeps its length and is damaged at this
    // one place.
    const auto with = [&](u32 at, const std::string& bytes) {
        return std::string(drc).replace(at, bytes.size(), bytes);
    };
    // The limits are the squares of the sizes, such as 48 * 48 = 2304. The 65537 by 65536 pixels
    // of the last case would wrap round to 65536 in 32 bits, which is just the limit for 256, so
    // the product has to be checked without overflow.
    const struct {
        const char* name;
        std::string file;
        u32 size_index, face;
        const char* message;
    } cases[] = {
        {"clock-048.drc", largest, 0, CLOCK_FACE_1,
         "Bitmap size exceeds maximum size, w:512 h:512 max:2304\r"},
        {"clock-064.drc", "DR", 1, CLOCK_FACE_1, "cf:clock-064.drc: not an DRC file\r"},
        {"clock-096.drc", with(7, "\2"), 2, CLOCK_FACE_1, "cf:clock-096.drc: not an DRC version 1 file\r"},
        {"clock-128.drc", drc.substr(0, drc.size() - 1), 3, CLOCK_FACE_1,
         "cf:clock-128.drc: DRC file is cut short"},
        {"clock-192.drc", with(8, "\xFF\xFF"), 4, CLOCK_FACE_1, "w:65535 h:65535 max:36864\r"},
        {"clock-256.drc", with(8, {0, 0}), 5, CLOCK_FACE_1, ""},
        {"clock1_48_fill.bmp", bitmap(200, 200), 0, CLOCK_FACE_2, "w:200 h:200 max:2304\r"},
        {"clock1_64_mask.bmp", bitmap(64, 64).substr(0, 900), 1, CLOCK_FACE_2,
         "cf:clock1_64_mask.bmp: could not load"},
        {"clock1_96_fill.bmp", "", 2, CLOCK_FACE_2, ""},
        {"clock1_256_fill.bmp", overflowing_bitmap(), 5, CLOCK_FACE_2, "w:65537 h:65536 max:65536\r"},
    };
    for (const auto& c : cases) put(c.name, c.file);
    put("clock1_128_mask.bmp", bitmap(600, 600));  // what reaches beyond the fill is left out
    switch_on([&] {
        for (const auto& c : cases) {
            EXPECT_FALSE(faceLoaded(c.size_index, c.face)) << c.name;
            EXPECT_TRUE(printed(c.message)) << c.name;
        }
        // Damage stays with its own size and face: index 3 is refused for face 1 and loaded for
        // face 2. An index or a face out of range counts as not loaded.
        EXPECT_TRUE(faceLoaded(7, CLOCK_FACE_1) && faceLoaded(3, CLOCK_FACE_2));
        EXPECT_FALSE(faceLoaded(8, CLOCK_FACE_1) || faceLoaded(7, 2));
        expect_hands(add_clock(1, {0, 0, 512, 512}, CLOCK_FACE_1), 0.92);  // the face that it picked counts
    });
}

}  // namespace
}  // namespace mv

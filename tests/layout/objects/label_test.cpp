/*
 * Checks what a label shows and what it reports: the style that results from theme, own settings
 * and alarms, the timing of its texts, their place in the rectangle, and the written properties.
 * The usual path is to build a label with plain(), change it, make a pass() and then sample the
 * canvas at fixed points or measure the drawn text with ink(). Tests of timing call update() or
 * renderDisplay() with chosen milliseconds instead, so they don't depend on the real clock.
 */
#include <set>

#include "layout/objects/label_obj.h"
#include "layout/objects/video/video_display.h"
#include "libvisout/src/oxu/graphics.h"
#include "tests/layout/objects/object_test.h"
#include "tests/support/video/shown_input.h"

namespace mv {
namespace {

struct Labels : ObjectTest {
    static constexpr Rect PLACE = {40, 20, 200, 80};

    // White on black, without a border.
    static LabelObj* plain(const char* text, u32 id = 1, const Rect& place = PLACE) {
        // The border gets width 0 because ink() is to measure letters, and the style must be
        // enabled for this setting to count. Tests that need a border set it themselves.
        LabelObj* const label = add<LabelObj>(id, place);
        label->setStyleEnabled(LEVEL_NORMAL, true);
        label->setStyleBdrWidth(LEVEL_NORMAL, 0);
        label->setFontSize(4);
        label->setTextUtf8(text);
        return label;
    }
    static std::u32string text_of(const LabelObj* label) {
        // The length counts code points, not bytes.
        const auto& [length, codes] = label->getText();
        return {codes, codes + length};
    }
    // Five pixels in from the corner lie inside the border and well away from centred text. The
    // point for the border is on the top row, halfway along.
    static Colour fill() { return drawn(PLACE.x + 5, PLACE.y + 5); }
    static Colour border() { return drawn(PLACE.x + 100, PLACE.y); }
};

// ---- Styles

TEST_F(Labels, AddUpTheStylesOfTheirAlarms) {
    run([] {
        set_theme(R"({"label": {"bg_colour": "10101080", "bdr_colour": "20202080",
                                "minor": {"bg_colour": "30303080", "bdr_colour": "40404080"}}})");
        LayoutTheme theme = *getLayoutTheme(0);
        // The critical level has a background but no border colour, so the checks can tell which
        // level each of the two colours came from.
        theme.label[CLASS_LABEL][LEVEL_CRITICAL] = {.enabled = true};
        theme.label[CLASS_LABEL][LEVEL_CRITICAL].set(KEY_BG_COLOUR, 0x50505080);
        LayoutTheme::set(0, theme);
        LabelObj* const label = add<LabelObj>(1, PLACE);
        // Alarm 0 raises the minor level and alarm 2 the critical one. The colours add up key by
        // key: with both on, the background is critical's 0x50505080, while the border stays at
        // minor's 0x40404080 because critical has none. With critical alone it falls back to the
        // normal 0x20202080.
        const auto expect = [&](bool minor, bool critical, u32 inside, u32 frame) {
            label->setAlarm(0, minor);
            label->setAlarm(2, critical);
            pass();
            EXPECT_EQ(std::pair(fill(), border()), std::pair(Colour(inside), Colour(frame)))
                << minor << critical;
        };
        expect(false, false, Colour::BLACK.word, Colour::WHITE.word);
        // One past the last class falls back to the class "label". Before this the theme's colours
        // did not reach the label, since a new one has another class.
        label->setClass(NUM_LABEL_CLASSES);
        expect(false, false, 0x10101080, 0x20202080);
        expect(true, false, 0x30303080, 0x40404080);
        expect(true, true, 0x50505080, 0x40404080);
        expect(false, true, 0x50505080, 0x20202080);

        label->setStyleEnabled(LEVEL_MINOR, true);
        label->setStyleBg(LEVEL_MINOR, Colour(0x70707080));
        expect(true, false, 0x30303080, 0x40404080);  // nothing of its own counts without the normal level
        label->setStyleEnabled(LEVEL_NORMAL, true);
        label->setStyleBdr(LEVEL_NORMAL, Colour(0x60606080));
        expect(false, false, 0x10101080, 0x60606080);
        // The level counts before the origin. The theme's minor border beats the label's own
        // normal one, and within the minor level the label's own background beats the theme's.
        // With critical on, the theme's 0x50505080 in turn beats the label's own minor background.
        expect(true, false, 0x70707080, 0x40404080);
        expect(true, true, 0x50505080, 0x40404080);

        // The override replaces the border colour over all levels and leaves the background alone.
        label->setColourOverride(true, Colour::CYAN);
        expect(true, true, 0x50505080, Colour::CYAN.word);
    });
}

TEST_F(Labels, BlinkOnlyInAlarm) {
    run([] {
        LabelObj* const label = plain("");
        label->setBlinkType(BLINK_ON_OFF);
        const auto fills = [] {
            // A set records which fills occurred but not in which step, so the test doesn't depend
            // on where in the blink it begins. In the off phase the label is gone, and its place
            // looks like the empty corner at (0, 0).
            std::set<u32> seen;
            for (u32 i = 0; i < 4; ++i) {
                LayoutTheme::advanceBlink(0.25f);
                pass();
                seen.insert(fill().word);
            }
            return seen;
        };
        EXPECT_EQ(fills(), std::set{Colour::BLACK.word});
        label->setAlarm(1, true);
        EXPECT_EQ(fills(), (std::set{Colour::BLACK.word, drawn(0, 0).word}));
    });
}

TEST_F(Labels, LetVideoShowThroughATranslucentBackground) {
    run([] {
        constexpr Rect WINDOW = {0, 0, 640, 360}, STRIP = {0, 300, 640, 60};
        VideoDisplay* const video = add<VideoDisplay>(1, WINDOW);
        video->setStyleEnabled(LEVEL_NORMAL, true);
        video->setStyleBdrWidth(LEVEL_NORMAL, 0);
        video->setSource(2, false);
        const board::Picture bare = shown();
        ASSERT_TRUE(shows_input(bare, WINDOW, 2));

        LabelObj* const label = plain("CAM 3", 2, STRIP);
        label->setStyleBg(LEVEL_NORMAL, Colour::HALF_RED);
        pass();
        label->setText("I");  // a second drawing must not thicken the background
        const board::Picture covered = shown();
        // The uncovered upper part is 270 of the 360 lines, hence the 0.75.
        EXPECT_TRUE(shows_input(covered, {0, 0, 640, 270}, 2, {.height = 0.75}));
        // Row 330 is the middle of the strip, and these columns stay left of the centred letter.
        // Half red averages red with 255 and halves the rest: (100, 60, 40) becomes about (177,
        // 30, 20). If the old background were still there at the second drawing, green would drop
        // to 15.
        for (s32 x = 10; x < 300; x += 20) {
            const board::Rgb under = bare.at(x, 330), seen = covered.at(x, 330);
            EXPECT_NEAR(seen.r, (under.r + 255) / 2, 6) << x;
            EXPECT_NEAR(seen.g, under.g / 2, 6) << x;
            EXPECT_NEAR(seen.b, under.b / 2, 6) << x;
        }
        // Blue under the strip can't exceed 127, so a value above 200 must belong to the white
        // letter.
        EXPECT_GT(covered.at(320, 330).b, 200);  // the letter
    });
}

// ---- Texts

TEST_F(Labels, KeepThirtyTwoCharactersAndRestWhileNothingChanges) {
    run([] {
        LabelObj* const label = plain("");
        label->setText(std::string(40, 'a').c_str());
        EXPECT_EQ(text_of(label), std::u32string(32, 'a'));
        // Five characters are allowed, but the text ends at the zero after two.
        label->setTextN("ab\0cd", 5);
        EXPECT_EQ(text_of(label), U"ab");
        label->setTextUtf8("Zürich ①");
        EXPECT_EQ(text_of(label), U"Zürich ①");
        // Cuts to "abc" by the count. The pass then draws it and clears the dirty flag, so the
        // calls below start from rest.
        label->setTextN("abcd", 3);
        pass();

        label->setText("abc");
        // A pending text causes no drawing here, since the label has no scroll mode that would
        // ever bring it in. The other calls repeat values that are already set.
        label->setNextTextC("next");
        label->setFontSize(4);
        label->setAlarm(0, false);
        label->update(5000, 5);
        EXPECT_FALSE(label->dirty);
        label->setText("abd");
        EXPECT_TRUE(label->dirty);
    });
}

TEST_F(Labels, GoOnToThePendingTextInTime) {
    run([] {
        LabelObj* const label = plain("one");
        const auto after = [&](u32 ms) {
            label->update(ms, 0);
            return text_of(label);
        };
        label->setScrollMode(SCROLL_FLIP);
        label->setNextTextC("two");
        EXPECT_EQ(after(999), U"one");
        // A text stays for 1000 ms, and time beyond that counts for the next one: 999 + 101 leaves
        // 100, so "two" has 900 ms to go. With nothing pending it then flips to an empty text.
        EXPECT_EQ(after(101), U"two");
        EXPECT_EQ(after(899), U"two");
        EXPECT_EQ(after(1), U"");
        // These passes add up to 2000 ms, twice the time after which a text flips. Setting the
        // text again must start its time anew even when it is the same text.
        for (u32 pass = 0; pass < 100; ++pass) {
            label->setText("10:09:36");  // a driver's, in every pass: it is not flipped away
            ASSERT_EQ(after(20), U"10:09:36");
        }

        label->setScrollMode(SCROLL_SCROLL);
        label->setText("one");
        EXPECT_EQ(after(5000), U"one");
        // The first text has rested long enough, so the next update starts the scroll at once. The
        // move itself takes 500 ms, here 499 + 1, and the text changes at its end.
        label->setNextTextC("two");
        EXPECT_EQ(after(1), U"one");  // it starts
        EXPECT_EQ(after(499), U"one");
        EXPECT_EQ(after(1), U"two");
        label->setNextTextC("three");
        // After a change the new text rests for 1000 ms first (999 + 1), and only then do the 500
        // ms of the move begin.
        for (const u32 ms : {999, 1, 499}) EXPECT_EQ(after(ms), U"two");
        EXPECT_EQ(after(1), U"three");
    });
}

TEST_F(Labels, ScrollOneTextOutAndTheNextOneIn) {
    run([] {
        LabelObj* const label = plain("H");
        const auto after = [&](u32 ms) {
            LayoutMgr::renderDisplay(0, ms, 0);
            // The drawing must have finished before the canvas is measured.
            Graphics::flush();
            return ink(PLACE);
        };
        const Rect atRest = after(0);
        ASSERT_GT(atRest.h, 10);
        label->setScrollMode(SCROLL_SCROLL);
        // The same letter follows itself, so its box at rest serves to measure both the old text
        // and the new one.
        label->setNextTextC("H");
        EXPECT_EQ(after(1000), atRest);
        EXPECT_EQ(after(100), (Rect{atRest.x, atRest.y - 16, atRest.w, atRest.h}));
        // The whole height of 80 is crossed in 500 ms, so 100 ms move the old letter up by 80 *
        // 100 / 500 = 16. After 400 ms it is 64 up and out of sight, and the new one, coming from
        // 80 below, has 16 left to go.
        EXPECT_EQ(after(300), (Rect{atRest.x, atRest.y + 16, atRest.w, atRest.h}));
        EXPECT_EQ(after(100), atRest);
    });
}

TEST_F(Labels, AlignTheirText) {
    run([] {
        LabelObj* const label = plain("HH");
        const auto thirds = [] {  // that hold the middle of the text
            pass();
            // Turns the middle of the text into a column and a row from 0 to 2. A middle at x =
            // 140 gives (140 - 40) * 3 / 200 = 1, the centre column.
            const Rect box = ink(PLACE);
            return std::pair((box.x + box.w / 2 - PLACE.x) * 3 / PLACE.w,
                             (box.y + box.h / 2 - PLACE.y) * 3 / PLACE.h);
        };
        EXPECT_EQ(thirds(), std::pair(1, 1));
        label->setHorzAlign(ALIGN_START);
        label->setVertAlign(ALIGN_END);
        EXPECT_EQ(thirds(), std::pair(0, 2));
        // Leaves the choice to the protocol, which counts as centred until setProtocolAlign says
        // otherwise.
        label->setHorzAlign(ALIGN_PROTOCOL);
        label->setVertAlign(ALIGN_START);
        EXPECT_EQ(thirds(), std::pair(1, 0));
        label->setProtocolAlign(ALIGN_END);
        label->setHorzAlign(ALIGN_PROTOCOL);
        EXPECT_EQ(thirds(), std::pair(2, 0));

        EXPECT_GT(ink(PLACE).w, ink(PLACE).h);
        label->setOrientation(1);
        pass();
        EXPECT_GT(ink(PLACE).h, 2 * ink(PLACE).w);
    });
}

TEST_F(Labels, KeepTheirTextClearOfTheirFrame) {
    run([] {
        // The text gives way by the width of the frame, but by no more than half the spare room:
        // with 9 to spare it moves 9 / 2 = 4 and not 6. Centred text stays where it is, and so
        // does text without spare room or with a negative frame width.
        const struct {
            u32 alignment;
            s32 room, frame, moved;  // by what the label exceeds its text; how far that goes right and down
        } cases[] = {
            {ALIGN_START, 50, 6, 6},  {ALIGN_CENTRE, 50, 6, 0}, {ALIGN_END, 50, 6, -6},
            {ALIGN_START, 9, 6, 4},   {ALIGN_END, 9, 6, -4},    {ALIGN_END, 0, 6, 0},
            {ALIGN_START, -20, 6, 0}, {ALIGN_START, 50, -6, 0},
        };
        const u32 letters[] = {'H', 'H'};
        Size text;
        // Uses the font size that plain() sets, so text is the exact space that the label's
        // letters need.
        Text::measureWrapped({0, 4}, {}, {}, 2, letters, &text);
        LabelObj* const label = plain("HH");
        for (const auto& c : cases) {
            label->setHorzAlign(c.alignment);
            label->setVertAlign(c.alignment);
            label->setSize(text.w + c.room, text.h + c.room);
            // The frame is black on black, so that all letters are seen.
            const auto place_with = [=](s32 frame, u32 alpha) {
                label->setStyleBdrWidth(LEVEL_NORMAL, frame);
                label->setStyleBdr(LEVEL_NORMAL, Colour(0, 0, 0, alpha));
                pass();
                return ink(label->rect);
            };
            // Both drawings have the same frame width, and only the alpha differs. At 0 the frame
            // doesn't count and the text may use its place; at 1 it counts in full although it can
            // hardly be seen.
            const Rect bare = place_with(c.frame, 0);
            EXPECT_EQ(place_with(c.frame, 1), (Rect{bare.x + c.moved, bare.y + c.moved, bare.w, bare.h}))
                << &c - cases;
        }
    });
}

TEST_F(Labels, ShowTheirLastLetterWholeAtTheRightEdge) {
    run([] {
        LabelObj* const label = plain("VTR II");
        for (const u32 size : {1, 2, 3, 4, 5}) {
            label->setFontSize(size);
            const auto width = [=](u32 alignment) {
                label->setHorzAlign(alignment);
                pass();
                return ink(PLACE).w;
            };
            // Centred text has room on both sides, so its width is the full one. A last letter cut
            // off at the edge would make the right-aligned text narrower.
            EXPECT_EQ(width(ALIGN_END), width(ALIGN_CENTRE)) << size;
        }
    });
}

// Lam, beh, beh: a tall stroke comes first, and joined they stand on one unbroken line.
TEST_F(Labels, JoinArabicFromRightToLeft) {
    run([] {
        // Holds the digest that names the font, by which the style refers to it.
        u8 face[32];
        ASSERT_TRUE(FontManager::getFontInfo(1, face));
        LabelObj* const label = plain("لبب");
        label->setFontSize(7);
        label->setStyleFontFace(LEVEL_NORMAL, face);
        pass();
        const Rect word = ink(PLACE);
        ASSERT_GT(word.w, 50);
        // Every column of the word must have ink. Letters drawn in their separate forms would
        // leave an empty column between them.
        for (s32 x = word.x; x < word.x + word.w; ++x) EXPECT_NE(ink({x, word.y, 1, word.h}), Rect{}) << x;
        // Only the tall stroke reaches the top quarter of the word. It belongs to the first
        // letter, so it must stand in the rightmost quarter: for a word 100 wide, beyond 75.
        const Rect top = ink({word.x, word.y, word.w, word.h / 4});
        EXPECT_GT(top.x, word.x + word.w * 3 / 4);
    });
}

TEST_F(Labels, AreDrawnAgainWhenTheirFontComesOrGoes) {
    run([] {
        LayoutEvent own = {LayoutEvent::FONT, 5, {}, {}};
        FontManager::getFontInfo(1, own.after);
        LabelObj* const label = plain("H");
        label->setStyleFontFace(LEVEL_NORMAL, own.after);
        // The label is drawn again for its own face in whatever slot, and for a change of slot 1
        // even with a face it doesn't use. The same foreign face in slot 0 and an event about an
        // image leave it alone.
        const std::pair<LayoutEvent, bool> cases[] = {{own, true},
                                                      {{LayoutEvent::FONT, 1, {7}, {7}}, true},
                                                      {{LayoutEvent::FONT, 0, {7}, {7}}, false},
                                                      {{LayoutEvent::IMAGE, 1, {7}, {7}}, false}};
        for (const auto& [event, dirty] : cases) {
            // Clears the dirty flag, so that it can only come from the event that follows.
            pass();
            LayoutMgr::broadcastEvent(event);
            EXPECT_EQ(label->dirty, dirty) << event.kind << " " << event.slot;
        }
    });
}

// ---- Reports

TEST_F(Labels, WriteWhatTheyWereGivenAndForgetItWithTheirUser) {
    run([] {
        const u8 face[32] = {0xAB};
        const std::string hex = "ab" + std::string(62, '0');
        LabelObj* const label = plain("Zü");
        label->setClass(CLASS_TALLY);
        label->setHorzAlign(ALIGN_PROTOCOL);
        label->setVertAlign(ALIGN_END);
        label->setOrientation(1);
        label->setDirection(BAR_EAST);
        label->setScrollMode(SCROLL_SCROLL);
        // Marks the text set by plain() as the layout's. The properties keep writing "Zü" although
        // a driver then puts a time in its place, and clearData() brings it back into view.
        label->setTextFromLayout(true);
        label->setStyleFontFace(LEVEL_NORMAL, face);
        label->setBlinkType(BLINK_THROB);
        label->setStyleEnabled(LEVEL_MAJOR, true);
        label->setStyleText(LEVEL_MAJOR, Colour::RED);
        label->setText("10:09:36");  // a driver's
        EXPECT_EQ(properties(label),
                  R"({"class":"tally","props":{"font_size":4,"horz_align":"protocol","vert_align":"bottom",)"
                  R"("orientation":"vert","dir":2,"bar_dir":"east","scroll_mode":"scroll","text":"Zü"},)"
                  R"("theme":{"bdr_width":0,"font_face":")" +
                      hex + R"(","blink_type":"throb","major":{"text_colour":"FF000080"}}})");
        label->clearData();
        // Text beyond ASCII is dumped as its code points, 005A for Z and 00FC for ü. The plain
        // "new" further down comes in quotes.
        EXPECT_EQ(dumped(label),
                  "class:      tally\nfont size:  4\nscroll mode: scroll\n"
                  "text:      [005A 00FC]\nfont face: " +
                      hex + "\n");

        // Leaves as much as possible behind in the slot: an alarm, an override and a pending text,
        // none of which appear in the properties.
        label->setAlarm(2, true);
        label->setTextOverride(true);
        label->setNextTextC("next");
        LayoutMgr::deleteObject(0, 1);
        // The test says something about leftovers only if the new label gets the very same slot.
        ASSERT_EQ(add<LabelObj>(2, PLACE), label);
        label->setStyleEnabled(LEVEL_NORMAL, true);
        label->setText("new");
        // No scroll mode has this number, so the label stays static and the properties don't
        // mention a mode. They leave out "new", too, because this text isn't marked as the
        // layout's.
        label->setScrollMode(3);
        EXPECT_EQ(properties(label), R"({"class":"umd","props":{"font_size":1,"horz_align":"center",)"
                                     R"("vert_align":"middle","orientation":"horz"},"theme":{}})");
        EXPECT_EQ(dumped(label), "class:      umd\nfont size:  1\nscroll mode: static\ntext:      \"new\"\n");
        EXPECT_TRUE(label->noAlarm() && !label->getTextOverride() && label->getNextText().length == 0);
    });
}

}  // namespace
}  // namespace mv

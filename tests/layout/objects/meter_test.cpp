/*
 * Draws level bars and surround sound meters and compares the pixels with a layout worked out in
 * numbers. The plain theme gives the zones of a meter distinct colours on a blue ground, so a line
 * of pixels can be written as letters with run lengths, and the box around one colour gives the
 * place of a bar or a text. The usual order is theme, meter, setters, pass, since the canvas shows
 * what the last pass drew. Other tests check that setters without effect leave a meter
 * undisturbed, and that a meter reports its settings correctly.
 */
#include <cmath>
#include <map>

#include "layout/drivers/driver_settings.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/meters/level_bar.h"
#include "layout/objects/meters/sur_sound_obj.h"
#include "libvisout/src/text/text.h"
#include "tests/layout/objects/object_test.h"

namespace mv {
namespace {

// Capitals are lit.
const std::map<char, Colour> LETTERS = {
    {'O', Colour::GREEN},    {'W', Colour::YELLOW},     {'E', Colour::RED},
    {'-', Colour::WHITE},    {'o', Colour::DARK_GREEN}, {'w', Colour::DARK_YELLOW},
    {'e', Colour::DARK_RED}, {'_', Colour::BLUE},       {'!', Colour::CYAN}};

// The helpers are static so that the lambdas given to run, which capture nothing, can call them.
// runs makes its own pass, whereas text_in reads the canvas as it stands and needs a pass before
// it.
struct Meters : ObjectTest {
    static constexpr Colour GROUND = Colour::BLUE;

    // Opaque colours that have a letter each.
    static void set_plain_theme() {
        // Changes a copy of theme 0 and puts it back under the same number. A test that wants
        // further colours does the same after this call, because calling this again would
        // overwrite the fields set here.
        LayoutTheme theme = *getLayoutTheme(0);
        theme.background.colour = GROUND;
        for (Style* style : {&theme.levelBar, &theme.surSound}) {
            // Relies on six consecutive keys, the three lit colours before the three unlit ones: i
            // = 0 sets O and i = 3 sets o. A key put between them would shift the letters in the
            // expected strings.
            for (u32 i = 0; i < 6; ++i) style->set(style_key_t(KEY_OK_FG + i), LETTERS.at("OWEowe"[i]));
            style->majorColour = LETTERS.at('!');
        }
        theme.levelBar.bgColour = Colour::BLACK;
        theme.surSound.bdrWidth = 0;
        LayoutTheme::set(0, theme);
    }

    // The colours along a line, after a pass: "O100 o34 ...".
    static std::string runs(Point from, Point step, s32 length) {
        pass();
        std::string letters, text;
        for (s32 i = 0; i < length; ++i) {
            const Colour colour = drawn(from.x + i * step.x, from.y + i * step.y);
            // The match is exact, so a blended colour that has no letter becomes '?'. Two letters
            // of the same colour could not be told apart.
            const auto found = std::ranges::find(LETTERS, colour, [](auto& entry) { return entry.second; });
            letters += found == LETTERS.end() ? '?' : found->first;
        }
        // "OOo" gives "O2" from at = 0 and end = 2. The search then finds no other letter and
        // returns npos, which min turns into 3, so the last run is "o1" and the loop ends.
        for (std::size_t at = 0, end; at < letters.size(); at = end) {
            end = std::min(letters.find_first_not_of(letters[at], at), letters.size());
            text += (at ? " " : "") + (letters[at] + std::to_string(end - at));
        }
        return text;
    }

    // Size 1 is what a level bar writes with until it is given another. The names of the surround
    // meter are measured with size 0 instead.
    static s32 line_height() { return Text::lineExtent({0, 1}); }

    // Its bars are `length` high from row 10 on, and begin in column 10.
    static LevelBar* upright(s32 width, s32 length) {
        // The extra line is the room for names below the bars, which is kept even when the names
        // are empty. A length of 200 thus leaves exactly 200 rows, and a level of 0.5 lights 100
        // of them.
        set_plain_theme();
        return add<LevelBar>(1, {10, 10, width, length + line_height()});
    }
    static SurSoundObj* with_sound(SurSoundObj* surround) {
        // The thresholds 0.667 and 0.9 are also those a level bar starts with, so both kinds of
        // meter can be held against the same string.
        for (u32 p = 0; p < surround->NUM_POSITIONS; ++p)
            surround->setChannelValues(p, 0.5f, 0.6f, 0.667f, 0.9f);
        return surround;
    }
    // Starts at the foot of the bar, so that the text begins at level 0. A length of 200 reads the
    // rows from 209 up to 10.
    static std::string upwards(s32 x, s32 length) { return runs({x, 9 + length}, {0, -1}, length); }

    // The shape of the letters in an area, which are cyan.
    static std::string text_in(const Rect& area) {
        // Cutting the picture down to the box around the cyan pixels makes texts comparable
        // wherever they stand in their areas. An area without cyan gives an empty string, so two
        // blank areas would compare equal.
        const Rect box = bounds(area, Colour::CYAN);
        std::string picture;
        for (s32 y = box.y; y < box.y + box.h; ++y, picture += '\n')
            for (s32 x = box.x; x < box.x + box.w; ++x) picture += drawn(x, y) == Colour::CYAN ? '#' : '.';
        return picture;
    }
    static LabelObj* cyan_label(u32 id, const Rect& place, u32 fontSize) {
        LabelObj* const label = add<LabelObj>(id, place);
        label->setFontSize(fontSize);
        label->setStyleEnabled(LEVEL_NORMAL, true);
        label->setStyleText(LEVEL_NORMAL, Colour::CYAN);
        return label;
    }
};

// ---- Level bars

TEST_F(Meters, LightTheirZonesUpToTheLevel) {
    run([] {
        LevelBar* const bar = upright(20, 200);
        // On 200 rows the thresholds 0.667 and 0.9 end the zones after 134 and 180 rows. A peak of
        // 0.6 is the 120th row: 100 lit, 19 unlit, then the white one. A peak of 0 draws no line,
        // values outside 0 to 1 act like the nearest limit, and NaN acts like 0.
        const std::tuple<float, float, const char*> cases[] = {
            {0, 0, "o134 w46 e20"},        {0.5f, 0.6f, "O100 o19 -1 o14 w46 e20"},
            {0.8f, 0, "O134 W26 w20 e20"}, {0.95f, 1, "O134 W46 E10 e9 -1"},
            {7, -1, "O134 W46 E20"},       {NAN, NAN, "o134 w46 e20"}};
        for (const auto& [level, peak, expected] : cases) {
            bar->setLevel(0, level, peak);
            EXPECT_EQ(upwards(12, 200), expected) << level;
        }
        // Column 25 is in the second channel, whose level was not set, so the zones appear unlit:
        // 50, 50 and 100 rows for 0.25 and 0.5.
        bar->setThresholds(1, 0.25f, 0.5f);
        EXPECT_EQ(upwards(25, 200), "o50 w50 e100");
        // With the upper threshold below the lower one the middle zone vanishes, and red begins at
        // the lower threshold, after 100 rows.
        bar->setThresholds(1, 0.5f, 0.25f);
        EXPECT_EQ(upwards(25, 200), "o100 e100");
    });
}

TEST_F(Meters, GrowInFourDirectionsFromTheirNames) {
    run([] {
        set_plain_theme();
        constexpr Rect PLACE = {10, 10, 120, 120};
        LevelBar* const bar = add<LevelBar>(1, PLACE);
        bar->setChannels(1);
        bar->setChannelName(0, "Left");
        // With both thresholds at 1 the whole bar is one zone, so the box around the lit green is
        // exactly the level.
        bar->setThresholds(0, 1, 1);
        bar->setLevel(0, 0.25f, 0);
        Size name;
        Text::measure({0, 1}, false, 4, bar->getChannel(0).name.codes, &name);
        const s32 h = line_height(), w = name.w + 1;
        // A quarter of what the strip of names leaves of the 120 pixels, fraction dropped: a strip
        // of 16 leaves 104, and 26 are lit.
        const auto lit = [](s32 strip) { return s32((120.9 - strip) / 4); };
        // The names stand where the bars begin, so the strip lies opposite to the direction of
        // growth. The last column is the corner of the black plate behind the name, which is
        // centred along the strip and, in the upright directions, starts one row inside it.
        const std::tuple<u32, Rect, Point> cases[] = {
            {BAR_NORTH, {10, 130 - h - lit(h), 120, lit(h)}, {10 + (120 - name.w) / 2, 131 - h}},
            {BAR_SOUTH, {10, 10 + h, 120, lit(h)}, {10 + (120 - name.w) / 2, 11}},
            {BAR_EAST, {10 + w, 10, lit(w), 120}, {10, 11 + (120 - name.h) / 2}},
            {BAR_WEST, {130 - w - lit(w), 10, lit(w), 120}, {130 - w, 11 + (120 - name.h) / 2}}};
        for (const auto& [direction, level, corner] : cases) {
            bar->setBarDir(direction);
            pass();
            EXPECT_EQ(bounds(PLACE, Colour::GREEN), level) << direction;
            const Rect plate = bounds(PLACE, Colour::BLACK);
            EXPECT_EQ((Point{plate.x, plate.y}), corner) << direction;
        }
    });
}

TEST_F(Meters, ShareTheirRoomAmongChannelsAndSegments) {
    run([] {
        // Two channels share 101 columns as 50, a gap of 1 and 50. Of 102 the odd one goes to the
        // first channel. The frame of a major channel is taken from its own 50 columns, 2 on
        // either side, and moves nothing else.
        LevelBar* const bar = upright(101, 54);
        EXPECT_EQ(runs({10, 60}, {1, 0}, 101), "o50 _1 o50");
        bar->setSize(102, bar->rect.h);
        EXPECT_EQ(runs({10, 60}, {1, 0}, 102), "o51 _1 o50");
        bar->setChannelState(1, LevelBar::STATE_MAJOR);
        EXPECT_EQ(runs({10, 60}, {1, 0}, 102), "o51 _1 !2 o46 !2");

        bar->setThemeOverride(true);
        bar->setMode(LVLBAR_SEGMENTED);
        // Four gaps leave 50 of the 54 rows, 10 for each segment. A level of 27 rows reaches 5
        // rows into the third segment, which begins after 22, and leaves it dark; 39 rows reach 6
        // into the fourth, which begins after 33, and light it. A segment has a single colour even
        // if a threshold falls inside it, and the peak draws no line.
        bar->setNumSegs(5);
        bar->setLevel(0, 27 / 54.0f, 0.9f);
        EXPECT_EQ(upwards(20, 54), "O10 _1 O10 _1 o10 _1 w10 _1 e10");
        bar->setLevel(0, 39 / 54.0f, 0.9f);
        EXPECT_EQ(upwards(20, 54), "O10 _1 O10 _1 O10 _1 W10 _1 e10");
        bar->setNumSegs(0);
        EXPECT_EQ(upwards(20, 54), "_54");

        // Where gaps would cost segments or channels there are none, and an overload is still red.
        bar->setLevel(0, 1, 1);
        // 28 segments would need 27 gaps, which leaves 27 rows, fewer than the segments. 60
        // segments are more than there are rows at all, yet the top still ends in red.
        bar->setNumSegs(28);
        EXPECT_EQ(upwards(20, 54), "O36 W12 E6");
        bar->setNumSegs(60);
        EXPECT_EQ(upwards(20, 54), "O36 W13 E5");
        // 15 gaps would leave 5 of the 20 columns for 16 channels, so there are none. The 4
        // columns left over after one for each channel go to the first four. Odd channels are at
        // full level, which makes neighbours distinguishable.
        bar->setChannels(16);
        bar->setChannelState(1, LevelBar::STATE_NONE);
        for (u32 i = 0; i < 16; ++i) bar->setLevel(i, i % 2, 0);
        bar->setSize(20, bar->rect.h);
        EXPECT_EQ(runs({10, 60}, {1, 0}, 20), "o2 O2 o2 O2 o1 O1 o1 O1 o1 O1 o1 O1 o1 O1 o1 O1");
        bar->setNumSegs(5);
        bar->setChannels(0);
        pass();
        EXPECT_EQ(ink(bar->rect, GROUND), Rect{});
    });
}

TEST_F(Meters, DrawAgainOnlyWhatHasMoved) {
    run([] {
        LevelBar* const bar = upright(20, 200);
        bar->setLevel(0, 0.5f, 0.6f);
        pass();
        // 0.501 of 200 rows is 100.2, still 100 lit rows. The thresholds and the channel count
        // repeat what the bar already has, and 16 is one past the last channel index, so none of
        // these calls may mark the bar as dirty.
        bar->setLevel(0, 0.501f, 0.6f);
        bar->setThresholds(0, 0.667f, 0.9f);
        bar->setChannels(2);
        bar->setLevel(16, 1, 1);
        bar->setThresholds(16, 0, 0);
        bar->setChannelState(16, 0);
        bar->setChannelName(16, "x");
        bar->update(20, 0);
        EXPECT_FALSE(bar->dirty);
        // The level grows from 100 to 110 rows, which changes rows 100 to 109 of the canvas. The
        // box compared here has one more row above them and two below.
        bar->setLevel(0, 0.55f, 0.6f);
        bar->update(20, 0);
        EXPECT_TRUE(rect_contains(bar->dirtyRect, {10, 99, 20, 13}));

        // This pass clears what the level change left behind, so that the dirty state seen
        // afterwards comes from the font event. That event concerns the whole meter, not just the
        // strip of names.
        pass();
        LayoutMgr::broadcastEvent({LayoutEvent::FONT, 0, {7}, {7}});
        bar->update(20, 0);
        EXPECT_TRUE(bar->dirty && bar->dirtyRect == bar->rect);
    });
}

TEST_F(Meters, ShowBothScalesBesideTheBars) {
    run([] {
        LevelBar* const bar = upright(120, 300);
        bar->setShowScales(true);
        const s32 h = line_height(), margin = 2 * (Text::glyphAdvance('W', {0, 1}) + 2);
        // The tops of the plates behind the texts, or their right ends.
        const auto plates = [](Point from, Point step, s32 length) {
            std::vector<s32> edges;
            pass();
            const auto ground = [&](s32 i) {
                return drawn(from.x + i * step.x, from.y + i * step.y) == GROUND;
            };
            // An edge is a pixel off the ground that follows one on it, so the pixel before the
            // start is read as well. Plates that touch count as one.
            for (s32 i = 0; i < length; ++i)
                if (!ground(i) && ground(i - 1)) edges.push_back(i);
            return edges;
        };
        const s32 length = 300 - h - 3;
        // One scale is divided into sixths, the other into thirds, which are the even sixths. With
        // h = 20, length is 277 and top(5) is 20 + 277 - 230 = 67.
        const auto top = [&](s32 sixths) { return h + length - sixths * length / 6; };
        // The unit's plate touches that of the 0.
        EXPECT_EQ(plates({9 + margin, 10}, {0, 1}, 300),
                  (std::vector{0, top(5), top(4), top(3), top(2), top(1)}));
        EXPECT_EQ(plates({130 - margin, 10}, {0, 1}, 300), (std::vector{0, top(4), top(2)}));

        bar->setBarDir(BAR_EAST);
        // The bars now fill columns 11 to 310, and reading leftwards from 310 starts at full
        // scale. Sixths of 300 are 50 apart.
        bar->setSize(1 + 300 + margin, 100);
        EXPECT_EQ(plates({310, 10}, {-1, 0}, 300), (std::vector{50, 100, 150, 200, 250}));
        EXPECT_EQ(plates({310, 109}, {-1, 0}, 300), (std::vector{100, 200}));
        // Sixths of 60 would be 10 apart, too close for the texts, so the first scale falls back
        // to the thirds at 20 and 40.
        bar->setSize(1 + 60 + margin, 100);  // no room for all
        EXPECT_EQ(plates({70, 10}, {-1, 0}, 60), (std::vector{20, 40}));
        EXPECT_EQ(plates({70, 109}, {-1, 0}, 60), (std::vector{20, 40}));
    });
}

TEST_F(Meters, LeaveOutScalesForWhichTheBarsHaveNoRoom) {
    run([] {
        const s32 h = line_height(), w = 2 * (Text::glyphAdvance('W', {0, 1}) + 2);
        LevelBar* const bar = upright(0, 0);
        bar->setShowScales(true);
        for (const u32 channel : {0, 1}) {
            // Full level in a single zone makes the green box equal to the area of the bars.
            bar->setThresholds(channel, 1, 1);
            bar->setLevel(channel, 1, 0);
        }
        // The cases come in pairs around a limit. The bars need 7 pixels across, for two channels,
        // or 3 along their length; with one less the scales go and the bars get their room. The
        // strip of the empty names stays: a line for upright bars, one column for the others.
        const struct {
            u32 direction;
            Size whole;
            Rect bars;
        } cases[] = {
            {BAR_NORTH, {2 * w + 7, 100}, {10 + w, 10 + h, 7, 100 - 2 * h}},
            {BAR_NORTH, {2 * w + 6, 100}, {10, 10, 2 * w + 6, 100 - h}},
            {BAR_SOUTH, {300, 2 * h + 3}, {10 + w, 10 + h, 300 - 2 * w, 3}},
            {BAR_SOUTH, {300, 2 * h + 2}, {10, 10 + h, 300, h + 2}},
            {BAR_EAST, {301, 2 * h + 7}, {11, 10 + h, 300 - w, 7}},
            {BAR_EAST, {301, 2 * h + 6}, {11, 10, 300, 2 * h + 6}},
            {BAR_WEST, {w + 4, 100}, {10 + w, 10 + h, 3, 100 - 2 * h}},
            {BAR_WEST, {w + 3, 100}, {10, 10, w + 2, 100}},
        };
        for (const auto& c : cases) {
            bar->setBarDir(c.direction);
            bar->setSize(c.whole.w, c.whole.h);
            pass();
            // The loop variable is a reference into the array, so the difference is the index of
            // the failing case.
            EXPECT_EQ(bounds(bar->rect, Colour::GREEN), c.bars) << &c - cases;
        }
    });
}

TEST_F(Meters, LeaveOutNamesThatWouldTouch) {
    run([] {
        set_plain_theme();
        LayoutTheme theme = *getLayoutTheme(0);
        theme.levelBar.textColour = theme.surSound.textColour = Colour::CYAN;
        LayoutTheme::set(0, theme);
        LevelBar* const bars = add<LevelBar>(1, {10, 10, 200, 200});
        SurSoundObj* const surround = add<SurSoundObj>(2, {300, 10, 200, 200});
        surround->setProgramConfig(2, true);
        bars->setChannels(8);
        for (u32 i = 0; i < 8; ++i) {
            bars->setChannelName(i, "H");
            surround->setLabel(i, "H");
        }
        // How many letters stand in a strip. All must have the same size.
        const auto letters_in = [](const Rect& strip, bool sideBySide) {
            // Holds the extent of each letter along the strip, and a blank line after a letter
            // opens a new entry of 0. The strip must end in a blank line, since the last entry is
            // dropped as empty. Without a letter nothing is left, and at(0) throws.
            std::vector<s32> sizes = {0};
            for (s32 i = 0; i < (sideBySide ? strip.w : strip.h); ++i) {
                bool written = false;
                // A threshold on green, not an exact match, also takes in the blended edges of the
                // letters.
                for (s32 k = 0; k < (sideBySide ? strip.h : strip.w); ++k)
                    written |=
                        drawn(strip.x + (sideBySide ? i : k), strip.y + (sideBySide ? k : i)).getGreen() >
                        100;
                if (written)
                    ++sizes.back();
                else if (sizes.back())
                    sizes.push_back(0);
            }
            sizes.pop_back();
            EXPECT_EQ(std::ranges::count(sizes, sizes.at(0)), sizes.size());
            return sizes.size();
        };
        const s32 h = line_height(), surroundHeight = Text::lineExtent({0, 0});
        // The numbers are the names left of eight. At 60 pixels a bar has less than 7, so half of
        // the names below go, while those of the surround meter still fit.
        for (const auto& [size, below, beside, inSurround] :
             {std::array{200, 8, 8, 8}, {60, 4, 3, 8}, {30, 2, 1, 3}}) {
            bars->setBarDir(BAR_NORTH);
            bars->setSize(size, 100);
            surround->setSize(size, 100);
            pass();
            EXPECT_EQ(letters_in({10, 110 - h, size, h}, true), below) << size;
            EXPECT_EQ(letters_in({300, 110 - surroundHeight, size, surroundHeight}, true), inSurround)
                << size;
            bars->setBarDir(BAR_EAST);
            bars->setSize(100, size);
            pass();
            EXPECT_EQ(letters_in({10, 10, 12, size}, false), beside) << size;
        }

        // Blank ones take no room.
        for (u32 i = 0; i < 8; i += 2) bars->setChannelName(i, " ");
        // The four names left, on channels 1, 3, 5 and 7, must appear at the same width where four
        // of eight did before. The strip is 64 wide instead of 60 so that a blank column follows
        // the last letter.
        bars->setBarDir(BAR_NORTH);
        bars->setSize(60, 100);
        pass();
        EXPECT_EQ(letters_in({10, 110 - h, 64, h}, true), 4);
    });
}

TEST_F(Meters, WriteHebrewNamesAsLabelsDo) {
    run([] {
        // The codes are in reading order. On the canvas the Hebrew letters run from right to left,
        // but 12 keeps its digits from left to right, so a bar has to reorder the text just as the
        // label does.
        constexpr u32 RIGHT_12[] = {0x5D9, 0x5DE, 0x5D9, 0x5DF, ' ', '1', '2'};
        constexpr Rect SAMPLE = {500, 10, 400, 80};
        set_plain_theme();
        LayoutTheme theme = *getLayoutTheme(0);
        theme.levelBar.textColour = Colour::CYAN;
        LayoutTheme::set(0, theme);
        LevelBar* const bar = add<LevelBar>(1, {10, 10, 400, 200});
        bar->setFontSize(Text::fontSizeIndex(54));
        bar->setChannels(1);
        bar->setChannelNameUtf32(0, RIGHT_12, std::size(RIGHT_12));
        cyan_label(2, SAMPLE, Text::fontSizeIndex(54))->setTextUtf32(RIGHT_12, std::size(RIGHT_12));
        pass();
        // Two empty pictures would be equal too, so the sample must first be shown to hold text.
        EXPECT_GT(text_in(SAMPLE).size(), 1000u);
        EXPECT_TRUE(text_in(bar->rect) == text_in(SAMPLE));
    });
}

TEST_F(Meters, WriteWhatTheyWereGivenAndForgetItWithTheirUser) {
    run([] {
        const u8 face[32] = {0xAB};
        LevelBar* const bar = upright(20, 100);
        bar->setBarDir(BAR_WEST);
        bar->setShowScales(true);
        bar->setFontSize(2);
        // The count is cut to 16, as the dump shows, whereas 99 segments are kept as given. Font
        // face, mode and segment count are written under "theme", the rest under "props".
        bar->setChannels(99);
        bar->setThemeOverride(true);
        bar->setFontFace(face);
        bar->setMode(LVLBAR_SEGMENTED);
        bar->setNumSegs(99);
        pass();
        EXPECT_EQ(properties(bar), R"({"props":{"bar_dir":"west","show_scales":true,"font_size":2},)"
                                   R"("theme":{"font_face":"ab)" +
                                       std::string(62, '0') +
                                       R"(","lvlbar_mode":"segmented","num_segs":99}})");
        EXPECT_EQ(dumped(bar),
                  "theme set: true\nlvlbar mode: 1\ndirection:    3\nshow scales:  true\nnum channels: 16\n");
        // The next bar gets the same address, so bar can be used again, and values that deletion
        // or creation failed to reset would show up in the properties.
        LayoutMgr::deleteObject(0, 1);
        ASSERT_EQ(upright(20, 100), bar);
        bar->setThemeOverride(true);
        EXPECT_EQ(properties(bar), R"({"props":{"bar_dir":"north","font_size":1},"theme":{}})");

        SurSoundObj* const surround = add<SurSoundObj>(2, {});
        EXPECT_EQ(properties(surround), "{}");
        surround->setThemeOverride(true);
        surround->changeStyle().set(KEY_WARN_BG, Colour::RED);
        EXPECT_EQ(properties(surround), R"({"theme":{"warn_bg_colour":"FF000080"}})");
        EXPECT_EQ(dumped(surround), "program: 11 5.1\n");
        // An unknown number is kept and reported, with a name that says so.
        surround->setProgramConfig(200, true);
        EXPECT_EQ(dumped(surround), "program: 200 unknown\n");
    });
}

TEST_F(Meters, FollowANewThemeWhereTheyHaveNoColourOfTheirOwn) {
    run([] {
        LevelBar* const bar = add<LevelBar>(1, {10, 10, 20, 100 + line_height()});
        SurSoundObj* const surround =
            with_sound(add<SurSoundObj>(2, {100, 10, 80, 100 + Text::lineExtent({0, 0})}));
        surround->setProgramConfig(2, true);
        bar->setLevel(0, 0.5f, 0.6f);
        for (Styled* meter : std::initializer_list<Styled*>{bar, surround}) {
            meter->setStyleEnabled(LEVEL_NORMAL, true);
            // Lit green is the one colour the meters set for themselves. After the theme changes
            // it has to stay cyan while the unlit zones and the peak take the new colours: 50 + 9
            // + 1 + 7 rows reach 0.667, 23 more reach 0.9.
            meter->changeStyle().set(KEY_OK_FG, LETTERS.at('!'));
        }
        pass();
        set_plain_theme();
        EXPECT_EQ(upwards(12, 100), "!50 o9 -1 o7 w23 e10");
        EXPECT_EQ(upwards(102, 100), "!50 o9 -1 o7 w23 e10");
    });
}

// ---- Surround sound

TEST_F(Meters, TakeANewProgrammeAtItsFourthReport) {
    run([] {
        SurSoundObj* const surround = with_sound(add<SurSoundObj>(1, {10, 10, 100, 100}));
        // Four equal reports in a row are needed. Here 2 interrupts after three and 11, the
        // programme already in force, after two, so the count starts again; the last three and the
        // call after the loop make four. Passing true skips the wait.
        for (const u32 config : {22, 22, 22, 2, 22, 22, 11, 22, 22, 22}) {
            surround->setProgramConfig(config, false);
            ASSERT_EQ(surround->getProgramConfig(), 11u);
        }
        surround->setProgramConfig(22, false);
        EXPECT_EQ(surround->getProgramConfig(), 22u);

        pass();
        surround->setProgramConfig(22, true);
        // These are the values position 7 already has, and 8 is past the last position, so nothing
        // needs drawing.
        surround->setChannelValues(7, 0.5f, 0.6f, 0.667f, 0.9f);
        surround->setChannelValues(8, 1, 1, 1, 1);
        EXPECT_FALSE(surround->dirty);

        const std::pair<u32, u32> channels[] = {{1, 8},  {10, 8}, {11, 6}, {12, 6}, {17, 6},
                                                {18, 4}, {21, 4}, {23, 8}, {24, 0}};
        // The parentheses keep the comma from splitting the macro's arguments; the setter runs
        // first, then the count is read.
        for (const auto& [config, count] : channels)
            EXPECT_EQ((surround->setProgramConfig(config, true), surround->getChannels()), count) << config;
    });
}

TEST_F(Meters, ColourASpeakersCornerByItsLevel) {
    run([] {
        set_plain_theme();
        LayoutTheme theme = *getLayoutTheme(0);
        // The scale would otherwise be drawn over the points that are probed.
        theme.surSound.scaleColour = Colour::TRANSPARENT;
        LayoutTheme::set(0, theme);
        SurSoundObj* const surround =
            add<SurSoundObj>(1, {0, 0, 540, 540});  // full scale is 200 from the middle
        // Angles run clockwise from the top. 90 degrees and radius 0.5 give the point (370, 270).
        const auto at = [](float degrees, float radius) {
            const float angle = degrees * M_PI / 180;
            return drawn(270 + 200 * radius * std::sin(angle), 270 - 200 * radius * std::cos(angle));
        };
        for (const auto& [config, speakers] : {std::pair(11, 5), {22, 7}}) {
            const float step = 360.0f / speakers;
            surround->setProgramConfig(config, true);
            // The channel after the speakers gets 0.3 and is drawn around the middle, with a
            // corner 0.3 * 200 = 60 pixels above it. Speaker 1 is the one raised above the lower
            // threshold.
            for (s32 p = 0; p < 8; ++p)
                surround->setChannelValues(p, p == speakers ? 0.3f : 0.1f, 0, 0.6f, 0.8f);
            surround->setChannelValues(1, 0.75f, 0, 0.6f, 0.8f);
            pass();
            EXPECT_EQ(at(0, 0.5f), LETTERS.at('o'));
            EXPECT_EQ(at(0, 0.7f), LETTERS.at('w'));
            EXPECT_EQ(at(-step, 0.9f), LETTERS.at('e'));
            // Halfway between two speakers the edge of the figure is nearer to the middle than at
            // its corners: cos 36° = 0.81 of the radius for five speakers and 0.90 for seven, so
            // 0.95 is outside.
            EXPECT_EQ(at(step / 2, 0.95f), GROUND);
            EXPECT_LT(at(0, 0).getRed(), 8u);
            // The colour fades to black towards the middle. The corner is at 0.75, so at 0.7 the
            // red is 255 * 0.7 / 0.75 = 238.
            EXPECT_NEAR(at(step, 0.7f).getRed(), 238, 10);  // nearly halfway from yellow to red
            EXPECT_NEAR(at(step, 0.7f).getGreen(), 136, 10);

            s32 ring = 100;  // its corner below the first speaker
            while (ring < 260 && drawn(270, ring).getBlue() < 40) ++ring;
            EXPECT_NEAR(ring, 270 - 60, 2);
        }
    });
}

TEST_F(Meters, NameTheSpeakersWhereTheyStand) {
    run([] {
        constexpr s32 SIZE = 540, MIDDLE = 300, FONT = 54, REACH = 48;
        constexpr Rect SAMPLE = {640, 0, 200, 80};
        set_plain_theme();
        LayoutTheme theme = *getLayoutTheme(0);
        theme.surSound.textColour = Colour::CYAN;
        LayoutTheme::set(0, theme);
        SurSoundObj* const surround = add<SurSoundObj>(1, {30, 30, SIZE, SIZE});
        LabelObj* const sample = cyan_label(2, SAMPLE, Text::fontSizeIndex(FONT));

        // The order is that on the circle, clockwise from the top, not that of the channels. Five
        // names are 72 degrees apart.
        const std::pair<const char*, std::vector<const char*>> clockwise[] = {
            {"5.1", {"C", "R", "Rs", "Ls", "L"}}, {"7.1", {"C", "R", "Rs", "Bsr", "Bsl", "Ls", "L"}}};
        for (const auto& [config, names] : clockwise) {
            surround->setProgramConfig(ssModeFromName(config), true);
            for (std::size_t n = 0; n < names.size(); ++n) {
                // The names are centred at 0.92 of the half size, 248 pixels from the middle, so
                // the first is at (300, 51). A box of 48 to either side holds the whole name and
                // stays clear of the sample at column 640.
                const double angle = 2 * M_PI * n / names.size(), radius = 0.92 * SIZE / 2;
                const Point at = {s32(MIDDLE + radius * sin(angle)), s32(MIDDLE - radius * cos(angle))};
                sample->setText(names[n]);
                pass();
                const Rect place = {at.x - REACH, at.y - REACH, 2 * REACH, 2 * REACH};
                EXPECT_TRUE(text_in(place) == text_in(SAMPLE)) << config << " " << names[n];
            }
        }
    });
}

TEST_F(Meters, PutOtherChannelsBesideTheCircle) {
    run([] {
        set_plain_theme();
        SurSoundObj* const surround = with_sound(add<SurSoundObj>(1, {10, 10, 40, 100}));
        surround->setProgramConfig(2, true);
        // Seven gaps leave 33 columns for eight bars, and the first takes the odd one. At a width
        // of 15 a bar would have a single column, and nothing is drawn.
        EXPECT_EQ(runs({10, 90}, {1, 0}, 40), "O5 _1 O4 _1 O4 _1 O4 _1 O4 _1 O4 _1 O4 _1 O4");
        surround->setSize(15, 100);
        pass();
        EXPECT_EQ(ink(surround->rect, GROUND), Rect{});

        surround->setProgramConfig(0, true);
        surround->setSize(121, 100);
        // The circle takes a square of 100, so the two bars share the last 21 columns. Channel 7
        // is the right one, told from its lit neighbour by a level of 0.
        surround->setChannelValues(7, 0, 0, 1, 1);
        EXPECT_EQ(runs({110, 90}, {1, 0}, 21), "O10 _1 o10");
    });
}

}  // namespace
}  // namespace mv

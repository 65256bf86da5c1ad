/*
 * Checks how themes are written, read and applied. The default theme is compared as JSON text;
 * single keys are then loaded into one display's theme and read back from its fields, which shows
 * defaults, limits and the step from a section to its alarm levels. Further tests load a theme
 * that breaks off midway and sample the blink phase over two seconds. Themes belong to displays,
 * and loading one writes over what the display had, so the order of the loads matters.
 */
#include <set>

#include "layout/objects/rect_obj.h"
#include "tests/layout/layout_test.h"

namespace mv {
namespace {

using Themes = LayoutTest;

TEST_F(Themes, WriteTheDefault) {
    // levels is inserted right before the closing brace, so it must be empty or begin with a
    // comma, as the raw strings below do.
    const auto label = [](const std::string& colours, const std::string& levels) {
        return "{" + colours +
               R"(, "bdr_width": 2, "radius": 0, "bdr_shape": "flat", "bdr_elevation": "none", "font_face": null)" +
               levels + "}";
    };
    // Colours are written as red, green, blue, alpha, and an alpha of 80 is opaque: FF000080 is
    // Colour::RED.
    const std::string plain =
        R"("bg_colour": "00000080", "bdr_colour": "FFFFFF80", "text_colour": "FFFFFF80")";
    const std::string alarms = R"(,
        "minor": {"bdr_colour": "FFFF0080", "text_colour": "FFFF0080"},
        "major": {"bdr_colour": "FF660080", "text_colour": "FF660080"},
        "critical": {"bdr_colour": "CC000080", "text_colour": "CC000080"})";
    // With alpha 00 throughout, a fault label shows nothing until one of its levels gives it
    // colours.
    const std::string fault =
        label(R"("bg_colour": "00000000", "bdr_colour": "00000000", "text_colour": "00000000")", R"(,
        "minor": {"bg_colour": "FFFF0040", "bdr_colour": "FFFFFF80", "text_colour": "FFFFFF80"},
        "major": {"bg_colour": "FF660040", "bdr_colour": "FFFFFF80", "text_colour": "FFFFFF80"},
        "critical": {"bg_colour": "FF000040", "bdr_colour": "FFFFFF80", "text_colour": "FFFFFF80"})");
    const std::string tally =
        label(R"("bg_colour": "80000040", "bdr_colour": "FFFFFF40", "text_colour": "FFFFFF80")", R"(,
        "minor": {"bg_colour": "00FF0080", "bdr_colour": "FFFFFF80"},
        "major": {"bg_colour": "FFFF0080", "bdr_colour": "FFFFFF80"},
        "critical": {"bg_colour": "FF000080", "bdr_colour": "FFFFFF80"})");
    // The line breaks are only for reading; compact brings the text into the form that is compared
    // with the written one.
    const std::string expected = R"({
        "background": {"bg_mode": "colour", "bg_colour": "00000080", "image": null},
        "video": {"bg_colour": "32324680", "bdr_colour": "00000080", "bdr_width": 2, "bdr_shape": "flat",
            "bdr_elevation": "none", "radius": 0, "vidloss_mode": "colour", "vidloss_colour": "00870080",
            "blink_type": "none", "grat_curtain_colour": "FF80004D", "grat_line_colour": "0080004D",
            "grat_safe_zone_90_colour": "FFFFFF4D", "grat_safe_zone_80_colour": "FFFFFF4D",
            "grat_crosshair_colour": "FFFFFF4D", "block_colour": "00000080",
            "minor": {"bdr_colour": "FFFF0080"}, "major": {"bdr_colour": "FF660080"},
            "critical": {"bdr_colour": "CC000080"}},
        "rect": {"bg_colour": "22222280", "bdr_colour": "00000080", "bdr_width": 2, "radius": 0,
            "bdr_shape": "flat", "bdr_elevation": "none"},
        "label": )" + label(plain, alarms) +
                                 R"(, "umd": )" + label(plain, alarms) + R"(, "digital_clock": )" +
                                 label(plain, "") + R"(, "fault": )" + fault + R"(, "tally": )" + tally + R"(,
        "lvl_bar": {"lvl_fg_colour_0": "73D21673", "lvl_fg_colour_1": "EDD40073", "lvl_fg_colour_2": "EF292973",
            "lvl_bg_colour_0": "49732866", "lvl_bg_colour_1": "7A742066", "lvl_bg_colour_2": "7B2F3066",
            "bg_colour": "00000080", "text_colour": "FFFFFF80", "bdr_width": 2, "font_face": null},
        "sur_sound": {"bg_colour": "00000000", "bdr_colour": "FFFFFF00",
            "lvl_fg_colour_0": "009C4A73", "lvl_fg_colour_1": "EFEF1073", "lvl_fg_colour_2": "D6312173",
            "lvl_bg_colour_0": "00602E66", "lvl_bg_colour_1": "BFBB0D66", "lvl_bg_colour_2": "8B201566",
            "sub_wuf_colour": "FF00FF80", "scale_colour": "FFFFFF80", "text_colour": "FFFFFF80", "bdr_width": 2},
        "table": {"bg_colour": "00000080", "hdr_colour": "00000080", "bdr_colour": "FFFFFF80", "bdr_width": 2,
            "bdr_shape": "flat", "bdr_elevation": "none", "line_width": 1, "font_face": null}})";
    EXPECT_EQ(written(LayoutTheme::writeDefault), compact(expected));
}

// Levels are array indices: 0 is normal, then minor, major and critical. A key of the section
// reaches each level that does not set it itself, whatever the order in the text: with radius 9
// for the section and 3 for major, the case computes 3 * 10 + 9 = 39. A level that sets one key
// keeps the defaults of the others, and an empty level object is enough to enable it.
TEST_F(Themes, TakeTheirSectionsKeys) {
    // 64 hex digits with distinct ends, so that the cases can recognise the first byte, 0xc0, and
    // the last, 0xde.
    const std::string digest = "c0" + std::string(60, '0') + "de";
    const struct {
        // Several cases exceed a limit and expect the nearest permitted value: alpha FF becomes
        // 80, a highlight width of 9 becomes 4, a border of 4000000000 becomes 32767 and 100
        // segments become 60. An unknown word such as "grey" selects the none mode. Keys outside a
        // known section have no effect, so the border stays at 2.
        std::string json;
        // The OF macro below puts "t." before its argument, so the first member is written without
        // it and further ones in the same expression need it. An argument containing a comma
        // outside parentheses would be split by the preprocessor, hence the extra pair around
        // BevelShape.
        std::function<u32(const LayoutTheme&)> value;
        // Where a case checks two fields, they are packed into one number, mostly as the first
        // times ten plus the second. The table case with 12 means header colour 1, not the
        // background's 2, and line width 2; without hdr_colour the header takes the background
        // colour.
        u32 expected;
    } cases[] = {
#define OF(member) [](const LayoutTheme& t) { return u32(t.member); }
        {R"({"video": {"minor": {"bg_colour": "FF000080"}}})", OF(video[1].bgColour.word), 0xFF000080},
        {R"({"video": {"minor": {"bg_colour": "FF000080"}}})", OF(video[1].bdrColour.word), 0xFFFF0080},
        {R"({"video": {"minor": {"bg_colour": "FF000080"}}})", OF(video[2].bgColour.word), 0x32324680},
        {R"({"video": {"major": {"radius": 3}, "radius": 9}})", OF(video[2].radius * 10 + t.video[3].radius),
         39},
        {R"({"video": {"minor": {"vidloss_mode": "image"}}})", OF(video[0].vidlossMode), VIDLOSS_IMAGE},
        {R"({"video": {"vidloss_mode": "grey"}})", OF(video[0].vidlossMode), VIDLOSS_NONE},
        {R"({"video": {"block_colour": "102030FF"}})", OF(video[0].blockColour.word), 0x10203080},
        {R"({"video": {"highlight_bdr_width": 9}})", OF(video[0].highlightBdrWidth), 4},
        {R"({"video": {"bdr_width": 4000000000}})", OF(video[0].bdrWidth), 32767},
        {R"({"video": {}, "bdr_width": 7, "other": {"bdr_width": 8}})", OF(video[0].bdrWidth), 2},
        {R"({"rect": {"critical": {}}})", OF(rect[3].enabled + 2 * t.rect[2].enabled), 1},
        {R"({"rect": {"bdr_shape": "curve", "bdr_elevation": "sunken"}})",
         OF(rect[1].bevel() == (BevelShape{3, 1})), 1},
        {R"({"tally": {"font_face": ")" + digest + R"("}})", OF(label[CLASS_TALLY][3].fontFace[31]), 0xde},
        {R"({"umd": {"blink_type": "throb"}})", OF(label[CLASS_UMD][0].blinkType), BLINK_THROB},
        {R"({"umd": {"blink_type": "throb"}})", OF(label[CLASS_LABEL][0].blinkType), BLINK_NONE},
        {R"({"lvl_bar": {"num_segs": 100}})", OF(levelBar.numSegs), 60},
        {R"({"lvl_bar": {"text_colour": "0", "lvl_fg_colour_0": "0"}})", OF(levelBar.textColour.word),
         0xFFFFFF80},
        {R"({"sur_sound": {"major": {"err_bg_colour": "12345670"}}})", OF(surSound.errBg.word), 0x12345670},
        {R"({"table": {"bg_colour": "0000FF80"}})", OF(table.hdrColour.word), 0x0000FF80},
        {R"({"table": {"hdr_colour": "1", "bg_colour": "2"}})",
         OF(table.hdrColour.word * 10 + t.table.lineWidth), 12},
        {R"({"analog_clock": {"clock_face": "face_2"}})", OF(analogClock.clockFace), 1},
        {R"({"background": {"bg_mode": "tiled", "image": ")" + digest + R"("}})",
         OF(background.mode + t.background.image[0]), BACKGROUND_TILED + 0xc0},
        // Only what has no default outlasts the next theme.
        {R"({"sur_sound": {"win_shape": 1, "bdr_width": 5}})",
         OF(surSound.winShape * 10 + t.surSound.bdrWidth), 15},
        {"{}", OF(surSound.winShape * 10 + t.surSound.bdrWidth), 12},
#undef OF
    };
    run([&] {
        // The cases must run in this order on the same display, because the last one reads what
        // its predecessor left: win_shape stays 1 and bdr_width returns to 2, so 15 becomes 12.
        for (const auto& c : cases) {
            EXPECT_EQ(set_theme(c.json, 2), 0) << c.json;
            EXPECT_EQ(c.value(*getLayoutTheme(2)), c.expected) << c.json;
        }
    });
}

TEST_F(Themes, HoldAsFarAsTheyWereReadAndRedrawTheirOwnDisplay) {
    run([] {
        char errors[200] = {};
        // Ends inside the rect section, after the background has been read in full. The load
        // reports an error, yet the red background stays and is drawn.
        const std::string json = R"({"background": {"bg_colour": "FF000080"}, "rect": {)";
        EXPECT_LT(LayoutTheme::setFromJson(1, json.size(), json.data(), sizeof errors, errors), 0);
        EXPECT_STRNE(errors, "");
        // Display 4 is out of range and refused.
        EXPECT_LT(set_theme("{}", 4), 0);
        pass();
        EXPECT_EQ(drawn(0, 0, 1), Colour::RED);
        // The comparison with a bool asks for exactly one dirty area on display 1 and none on the
        // others.
        for (u32 n = 0; n < MAX_DISPLAYS; ++n) EXPECT_EQ(GfxCanvas::canvases()[n].getDirtyCount(), n == 1);
    });
}

TEST_F(Themes, BlinkOnceASecond) {
    run([] {
        std::set<u32> colours[3];
        u32 lit = 0;
        // 100 steps of 0.02 s are two whole periods, so on-off blinking should be lit in about 50
        // steps. The tolerance of 2 allows for rounding at the switching points.
        for (u32 step = 0; step < 100; ++step) {
            LayoutTheme::advanceBlink(0.02f);
            // The type is also the index into colours, so its values have to stay below 3.
            for (const u32 type : {BLINK_NONE, BLINK_ON_OFF, BLINK_THROB})
                colours[type].insert(LayoutTheme::blinkColour(3, type, Colour::RED).word);
            lit += LayoutTheme::blinkBetween(3, BLINK_ON_OFF, Colour::RED, Colour::BLUE) == Colour::RED;
        }
        EXPECT_EQ(colours[BLINK_NONE], std::set<u32>{0xFF000080});
        // Blinking changes alpha alone: the off phase is still red, with alpha 0.
        EXPECT_EQ(colours[BLINK_ON_OFF], (std::set<u32>{0xFF000000, 0xFF000080}));
        EXPECT_NEAR(lit, 50, 2);
        EXPECT_GT(colours[BLINK_THROB].size(), 20u);
        // The words differ only in the alpha byte, so the set's order is the order of opacity. The
        // steps may miss the exact extremes, so one unit is allowed at either end.
        EXPECT_LE(*colours[BLINK_THROB].begin(), 0xFF000001);
        EXPECT_GE(*colours[BLINK_THROB].rbegin(), 0xFF00007F);
    });
}

}  // namespace
}  // namespace mv

// The theme that is built in, and its text.
#include "layout/layout_theme.h"

namespace mv {

// ---- The values

using AlarmColours = std::array<Colour, NUM_ALARM_LEVELS - LEVEL_MINOR>;
// One colour for each level from LEVEL_MINOR up. The index is the level less LEVEL_MINOR, so the
// minor level takes yellow.
constexpr AlarmColours ALARM_BORDERS = {Colour::YELLOW, Colour::ORANGE, Colour::DEEP_RED};

// All four levels start out alike, so an alarm level looks like the normal one until give or
// suggestBorders changes it. Fields not named here keep the defaults of Style.
static Styles box(Colour background, Colour border) {
    const Style style = {
        .bgColour = background, .bdrColour = border, .textColour = Colour::WHITE, .bdrWidth = 2};
    return {style, style, style, style};
}

// Given colours show on every object, the others only on those that have no style of their own.
static void give(Styles& styles, style_key_t key, const AlarmColours& colours) {
    for (u32 level = LEVEL_MINOR; level < NUM_ALARM_LEVELS; ++level) {
        // The level is switched on and its colour goes through set, not straight into the field.
        // suggestBorders does neither, which is the difference between the two.
        styles[level].enabled = true;
        styles[level].set(key, colours[level - LEVEL_MINOR]);
    }
}
static void suggestBorders(Styles& styles) {
    for (u32 level = LEVEL_MINOR; level < NUM_ALARM_LEVELS; ++level)
        styles[level].bdrColour = ALARM_BORDERS[level - LEVEL_MINOR];
}

static void setVideoDefaults(Styles& video) {
    // box replaces every level as a whole, so it has to come before give and the single fields.
    video = box({50, 50, 70, A_MAX}, Colour::BLACK);
    give(video, KEY_BDR_COLOUR, ALARM_BORDERS);
    // From here on only the normal level is filled; in the alarm levels these fields keep the
    // defaults of Style.
    Style& normal = video[LEVEL_NORMAL];
    normal.vidlossMode = VIDLOSS_COLOUR;
    normal.vidlossColour = {0, 135, 0, A_MAX};
    normal.curtainColour = {255, 128, 0, 77};
    normal.lineColour = {0, 128, 0, 77};
    normal.safe90Colour = normal.safe80Colour = normal.crosshairColour = {255, 255, 255, 77};
    normal.highlightColour = Colour::YELLOW;
    normal.highlightBdrWidth = 4;
    normal.blockColour = Colour::BLACK;
}

static void setLabelDefaults(Styles (&classes)[NUM_LABEL_CLASSES]) {
    constexpr AlarmColours WHITES = {Colour::WHITE, Colour::WHITE, Colour::WHITE};
    for (Styles& styles : classes) styles = box(Colour::BLACK, Colour::WHITE);
    for (const u32 plain : {CLASS_LABEL, CLASS_UMD}) {
        // Border and text take the same colours, so both are yellow at the minor level.
        give(classes[plain], KEY_BDR_COLOUR, ALARM_BORDERS);
        give(classes[plain], KEY_TEXT_COLOUR, ALARM_BORDERS);
    }
    // The clock's alarm borders are only suggested: no level is enabled here, and its text stays
    // white.
    suggestBorders(classes[CLASS_DIGITAL_CLOCK]);

    Styles& fault = classes[CLASS_FAULT];
    Style& quiet = fault[LEVEL_NORMAL];
    // Without an alarm, background, border and text are all transparent; the three calls of give
    // below then colour each of them for the alarm levels.
    quiet.bgColour = quiet.bdrColour = quiet.textColour = Colour::TRANSPARENT;
    give(fault, KEY_BG_COLOUR, {Colour::HALF_YELLOW, Colour(255, 102, 0, 64), Colour::HALF_RED});
    give(fault, KEY_BDR_COLOUR, WHITES);
    give(fault, KEY_TEXT_COLOUR, WHITES);

    Styles& tally = classes[CLASS_TALLY];
    Style& dark = tally[LEVEL_NORMAL];
    // A tally has given colours at its normal level, too: a dark red with alpha 64. The alarm
    // levels replace it with green, yellow and red, while the text stays white.
    dark.enabled = true;
    dark.set(KEY_BG_COLOUR, Colour(128, 0, 0, 64));
    dark.set(KEY_BDR_COLOUR, Colour::HALF_WHITE);
    give(tally, KEY_BG_COLOUR, {Colour::GREEN, Colour::YELLOW, Colour::RED});
    give(tally, KEY_BDR_COLOUR, WHITES);
}

// Designated initialisers have to follow the order in which Style declares its members. numSegs
// and the last three colours are set here, but writeDefault does not list them for its text.
constexpr Style LEVEL_BAR = {
    .bgColour = Colour::BLACK,
    .textColour = Colour::WHITE,
    .bdrWidth = 2,
    .numSegs = 20,
    .okFg = {115, 210, 22, 115},
    .warnFg = {237, 212, 0, 115},
    .errFg = {239, 41, 41, 115},
    .okBg = {73, 115, 40, 102},
    .warnBg = {122, 116, 32, 102},
    .errBg = {123, 47, 48, 102},
    .minorColour = Colour::YELLOW,
    .majorColour = {255, 128, 0, A_MAX},
    .criticalColour = Colour::RED,
};

// Border shape, border elevation and window shape are not set here; they are the three keys that
// setDefaults excludes when it takes this style.
constexpr Style SUR_SOUND = {
    .bgColour = Colour::TRANSPARENT,
    .bdrColour = {255, 255, 255, 0},
    .textColour = Colour::WHITE,
    .bdrWidth = 2,
    .okFg = {0, 156, 74, 115},
    .warnFg = {239, 239, 16, 115},
    .errFg = {214, 49, 33, 115},
    .okBg = {0, 96, 46, 102},
    .warnBg = {191, 187, 13, 102},
    .errBg = {139, 32, 21, 102},
    .subWufColour = Colour::MAGENTA,
    .scaleColour = Colour::WHITE,
};

constexpr Style TABLE = {
    .bgColour = Colour::BLACK,
    .bdrColour = Colour::WHITE,
    .textColour = Colour::WHITE,
    .bdrWidth = 2,
    .hdrColour = Colour::BLACK,
    .lineWidth = 1,
};

void LayoutTheme::setDefaults() {
    background = {BACKGROUND_COLOUR, Colour::BLACK, {}};
    setVideoDefaults(video);
    rect = box({34, 34, 34, A_MAX}, Colour::BLACK);
    // Has to follow box, which overwrites the borders of all levels.
    suggestBorders(rect);
    setLabelDefaults(label);
    analogClock = {};
    levelBar = LEVEL_BAR;
    peakHold = true;
    // While levelBar and table are assigned whole, surSound is filled key by key: given is cleared
    // first, then the mask passes every key but the three named.
    surSound.given = 0;
    surSound.take(SUR_SOUND, ~styleKeys(KEY_BDR_SHAPE, KEY_BDR_ELEVATION, KEY_WIN_SHAPE));
    table = TABLE;
}

// ---- The text

static void writeKeys(JsonWriter& writer, const Style& style, std::initializer_list<style_key_t> keys) {
    // The order of the keys is the order of the members in the text. The font face goes out
    // through writeDigest, the other keys through Style::write.
    for (const style_key_t key : keys)
        key == KEY_FONT_FACE ? writeDigest(writer, "font_face", style.fontFace) : style.write(writer, key);
}

// No reader takes these names.
static void writeZoneColours(JsonWriter& writer, const Style& style) {
    writeColour(writer, "lvl_fg_colour_0", style.okFg);
    writeColour(writer, "lvl_fg_colour_1", style.warnFg);
    writeColour(writer, "lvl_fg_colour_2", style.errFg);
    writeColour(writer, "lvl_bg_colour_0", style.okBg);
    writeColour(writer, "lvl_bg_colour_1", style.warnBg);
    writeColour(writer, "lvl_bg_colour_2", style.errBg);
}

static void writeSection(JsonWriter& writer, const char* name, const Styles& styles,
                         std::initializer_list<style_key_t> keys) {
    writer.beginObject(name);
    // The normal style's members stand directly in the section's object, and the alarm styles go
    // into the same object, so both have to come before endObject.
    writeKeys(writer, styles[LEVEL_NORMAL], keys);
    writeAlarmStyles(writer, styles);
    writer.endObject();
}

void LayoutTheme::writeDefault(JsonWriter& writer) {
    // A theme of its own is filled here, so the text shows the built-in values whatever theme is
    // in use. Only members are written: the caller opens and closes the object around them.
    LayoutTheme theme;
    theme.setDefaults();

    writer.beginObject("background");
    writer.writeString("bg_mode", Background::modeName(theme.background.mode));
    writeColour(writer, "bg_colour", theme.background.colour);
    writeDigest(writer, "image", theme.background.image);
    writer.endObject();

    // The list decides what appears for the normal level: text colour, highlightColour and
    // highlightBdrWidth have defaults but are not in it.
    writeSection(writer, "video", theme.video,
                 {KEY_BG_COLOUR, KEY_BDR_COLOUR, KEY_BDR_WIDTH, KEY_BDR_SHAPE, KEY_BDR_ELEVATION, KEY_RADIUS,
                  KEY_VIDLOSS_MODE, KEY_VIDLOSS_COLOUR, KEY_BLINK_TYPE, KEY_CURTAIN_COLOUR, KEY_LINE_COLOUR,
                  KEY_SAFE_90_COLOUR, KEY_SAFE_80_COLOUR, KEY_CROSSHAIR_COLOUR, KEY_BLOCK_COLOUR});
    writeSection(
        writer, "rect", theme.rect,
        {KEY_BG_COLOUR, KEY_BDR_COLOUR, KEY_BDR_WIDTH, KEY_RADIUS, KEY_BDR_SHAPE, KEY_BDR_ELEVATION});
    for (u32 n = 0; n < NUM_LABEL_CLASSES; ++n) {
        writeSection(writer, labelClassName(n), theme.label[n],
                     {KEY_BG_COLOUR, KEY_BDR_COLOUR, KEY_TEXT_COLOUR, KEY_BDR_WIDTH, KEY_RADIUS,
                      KEY_BDR_SHAPE, KEY_BDR_ELEVATION, KEY_FONT_FACE});
    }

    // This section and the next two hold a single style without alarm levels, so writeSection does
    // not fit them.
    writer.beginObject("lvl_bar");
    writeZoneColours(writer, theme.levelBar);
    writeKeys(writer, theme.levelBar, {KEY_BG_COLOUR, KEY_TEXT_COLOUR, KEY_BDR_WIDTH, KEY_FONT_FACE});
    writer.endObject();

    writer.beginObject("sur_sound");
    // The keys are split over two calls so that the zone colours stand between them.
    writeKeys(writer, theme.surSound, {KEY_BG_COLOUR, KEY_BDR_COLOUR});
    writeZoneColours(writer, theme.surSound);
    writeKeys(writer, theme.surSound, {KEY_SUB_WUF_COLOUR, KEY_SCALE_COLOUR, KEY_TEXT_COLOUR, KEY_BDR_WIDTH});
    writer.endObject();

    writer.beginObject("table");
    writeKeys(writer, theme.table,
              {KEY_BG_COLOUR, KEY_HDR_COLOUR, KEY_BDR_COLOUR, KEY_BDR_WIDTH, KEY_BDR_SHAPE, KEY_BDR_ELEVATION,
               KEY_LINE_WIDTH, KEY_FONT_FACE});
    writer.endObject();
}

}  // namespace mv

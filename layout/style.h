// The look of an object at one alarm level, as a theme or a layout gives it. There is one record for all
// kinds of objects, each of which uses some of its values, and one table of keys for all that read and write
// them.
#pragma once
#include <array>

#include "json/json_writer.h"
#include "layout/name_list.h"
#include "libvisout/src/bevel.h"

namespace mv {

// In the order in which they are written.
enum style_key_t : u32 {
    KEY_BG_COLOUR,
    KEY_BDR_COLOUR,
    KEY_TEXT_COLOUR,
    KEY_BDR_WIDTH,
    KEY_BDR_SHAPE,
    KEY_BDR_ELEVATION,
    KEY_RADIUS,
    KEY_FONT_FACE,
    KEY_CLOCK_FACE,
    KEY_VIDLOSS_MODE,
    KEY_VIDLOSS_COLOUR,
    KEY_VIDLOSS_IMAGE,
    KEY_BLINK_TYPE,
    KEY_CURTAIN_COLOUR,
    KEY_LINE_COLOUR,
    KEY_SAFE_90_COLOUR,
    KEY_SAFE_80_COLOUR,
    KEY_CROSSHAIR_COLOUR,
    KEY_HIGHLIGHT_COLOUR,
    KEY_HIGHLIGHT_BDR_WIDTH,
    KEY_BLOCK_COLOUR,
    KEY_LVLBAR_MODE,
    KEY_NUM_SEGS,
    KEY_OK_FG,
    KEY_WARN_FG,
    KEY_ERR_FG,
    KEY_OK_BG,
    KEY_WARN_BG,
    KEY_ERR_BG,
    KEY_MINOR_COLOUR,
    KEY_MAJOR_COLOUR,
    KEY_CRITICAL_COLOUR,
    KEY_SUB_WUF_COLOUR,
    KEY_SCALE_COLOUR,
    KEY_HDR_COLOUR,
    KEY_LINE_WIDTH,
    KEY_WIN_SHAPE,
    NUM_STYLE_KEYS
};
style_key_t findStyleKey(const char* name);  // NUM_STYLE_KEYS, which is in no set: there is none

using StyleKeys = u64;  // a set of them
template <class... Key>
constexpr StyleKeys styleKeys(Key... key) {
    return ((StyleKeys(1) << key) | ...);
}

// What documents can give.
constexpr StyleKeys FRAME_KEYS =
    styleKeys(KEY_BG_COLOUR, KEY_BDR_COLOUR, KEY_BDR_WIDTH, KEY_BDR_SHAPE, KEY_BDR_ELEVATION);
constexpr StyleKeys BOX_KEYS = FRAME_KEYS | styleKeys(KEY_RADIUS);
constexpr StyleKeys LABEL_KEYS = BOX_KEYS | styleKeys(KEY_TEXT_COLOUR, KEY_FONT_FACE);
constexpr StyleKeys VIDEO_OVERLAY_KEYS = styleKeys(
    KEY_VIDLOSS_MODE, KEY_VIDLOSS_COLOUR, KEY_VIDLOSS_IMAGE, KEY_BLINK_TYPE, KEY_CURTAIN_COLOUR,
    KEY_LINE_COLOUR, KEY_SAFE_90_COLOUR, KEY_SAFE_80_COLOUR, KEY_CROSSHAIR_COLOUR, KEY_BLOCK_COLOUR);
constexpr StyleKeys ZONE_COLOUR_KEYS =
    styleKeys(KEY_OK_FG, KEY_WARN_FG, KEY_ERR_FG, KEY_OK_BG, KEY_WARN_BG, KEY_ERR_BG);
constexpr StyleKeys LEVEL_BAR_KEYS =
    ZONE_COLOUR_KEYS | styleKeys(KEY_LVLBAR_MODE, KEY_NUM_SEGS, KEY_MINOR_COLOUR, KEY_MAJOR_COLOUR,
                                 KEY_CRITICAL_COLOUR, KEY_FONT_FACE);

enum alarm_level_t : u32 { LEVEL_NORMAL, LEVEL_MINOR, LEVEL_MAJOR, LEVEL_CRITICAL, NUM_ALARM_LEVELS };
constexpr const char* ALARM_LEVEL_NAMES[] = {"", "minor", "major", "critical"};

enum : u32 { BLINK_NONE, BLINK_ON_OFF, BLINK_THROB };
constexpr const char* BLINK_NAMES[] = {"none", "on_off", "throb"};
constexpr const char* blinkTypeName(u32 type) { return BLINK_NAMES[type <= BLINK_THROB ? type : BLINK_NONE]; }
enum : u32 { VIDLOSS_NONE, VIDLOSS_COLOUR, VIDLOSS_IMAGE };
enum : u32 { LVLBAR_CONTIGUOUS, LVLBAR_SEGMENTED };
constexpr const char* CLOCK_FACE_NAMES[] = {"face_1", "face_2"};
constexpr u32 MAX_LEVEL_BAR_SEGMENTS = 60;
constexpr s32 MAX_LAYOUT_LENGTH = 32767;  // of what is read in pixels, to both sides of 0

struct Style {
    bool enabled = false;  // the level was given
    StyleKeys given = 0;   // and so were these values

    Colour bgColour{}, bdrColour{}, textColour{};
    s32 bdrWidth = 0, bdrShape = 0, bdrElevation = 0;
    s32 radius = 0;  // below 1: square corners
    u8 fontFace[32] = {};
    u32 blinkType = 0;
    u32 clockFace = 0;
    // Video windows
    u32 vidlossMode = 0;
    Colour vidlossColour{};
    u8 vidlossImage[32] = {};
    Colour curtainColour{}, lineColour{}, safe90Colour{}, safe80Colour{}, crosshairColour{};
    Colour highlightColour{}, blockColour{};
    s32 highlightBdrWidth = 0;
    // Meters
    u32 lvlbarMode = 0, numSegs = 0;
    Colour okFg{}, warnFg{}, errFg{}, okBg{}, warnBg{}, errBg{};
    Colour minorColour{}, majorColour{}, criticalColour{}, subWufColour{}, scaleColour{};
    // Tables
    Colour hdrColour{};
    s32 lineWidth = 0;
    s32 winShape = 0;  // the style of drawBox; surround-sound displays have one too

    bool operator==(const Style&) const = default;
    bool has(style_key_t key) const { return given & styleKeys(key); }
    BevelShape bevel() const { return {bdrShape, bdrElevation}; }

    // These mark the value as given.
    void set(style_key_t key, u32 number);
    void set(style_key_t key, Colour colour) { set(key, colour.word); }
    void setDigest(style_key_t key, const u8 digest[32]);
    void read(style_key_t key, const json_token_t* value);

    // These leave `enabled` and `given` alone.
    void take(const Style& from, StyleKeys keys);
    void overlay(const Style& from) { take(from, from.given); }

    void write(JsonWriter& writer, style_key_t key) const;
    void writeGiven(JsonWriter& writer) const;
};

using Styles = std::array<Style, NUM_ALARM_LEVELS>;

// "minor", "major" and "critical" with their given values, as far as they are enabled.
void writeAlarmStyles(JsonWriter& writer, const Styles& styles);

// ---- Values in documents
Colour readColour(const json_token_t* value);
s32 readLength(const json_token_t* value);
void readDigest(const json_token_t* value, u8 digest[32]);  // what is no string is none
void writeColour(JsonWriter& writer, const char* key, Colour colour);
void writeDigest(JsonWriter& writer, const char* key, const u8 digest[32]);  // null for none

}  // namespace mv

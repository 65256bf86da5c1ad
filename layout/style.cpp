/*
 * Turns style values from JSON tokens into the fields of a Style and back. One table, KEYS, gives
 * the name of a key in documents, the form of its value and its place in the record, so that
 * reading, copying and writing need no code for single fields. Reading ends in set() or
 * setDigest(), which also mark the key in `given`, and writeGiven() later goes by those marks. A
 * new key needs a field, an enumerator and a row at the same position.
 */
#include "layout/style.h"

#include <assert.h>

#include "json/json_semantic.h"
#include "lib/util/digests/bytes32.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {

// The first four fill one 32-bit word in the record, a DIGEST 32 bytes.
enum form_t { COLOUR, NUMBER, LENGTH, NAME, DIGEST };

struct KeyRow {
    const char* name;
    form_t form;
    u32 offset;
    NameList names = {};

    u32 size() const { return form == DIGEST ? 32 : sizeof(u32); }
    // The offset counts bytes from the start of the Style, hence the cast to u8. The caller copies
    // size() bytes and must not read the field through a wider pointer.
    u8* in(Style& style) const { return reinterpret_cast<u8*>(&style) + offset; }
    const u8* in(const Style& style) const { return reinterpret_cast<const u8*>(&style) + offset; }
};

constexpr const char* SHAPE_NAMES[] = {"flat", "angle", "bevel", "curve"};
constexpr const char* ELEVATION_NAMES[] = {"none", "sunken", "raised"};
// In the order of the VIDLOSS_ values; LVLBAR_NAMES likewise follows the LVLBAR_ values.
constexpr const char* VIDLOSS_NAMES[] = {"none", "colour", "image"};
constexpr const char* LVLBAR_NAMES[] = {"contiguous", "segmented"};

// By style_key_t.
constexpr KeyRow KEYS[] = {
    {"bg_colour", COLOUR, offsetof(Style, bgColour)},
    {"bdr_colour", COLOUR, offsetof(Style, bdrColour)},
    {"text_colour", COLOUR, offsetof(Style, textColour)},
    {"bdr_width", LENGTH, offsetof(Style, bdrWidth)},
    {"bdr_shape", NAME, offsetof(Style, bdrShape), SHAPE_NAMES},
    {"bdr_elevation", NAME, offsetof(Style, bdrElevation), ELEVATION_NAMES},
    {"radius", LENGTH, offsetof(Style, radius)},
    {"font_face", DIGEST, offsetof(Style, fontFace)},
    {"clock_face", NAME, offsetof(Style, clockFace), CLOCK_FACE_NAMES},
    {"vidloss_mode", NAME, offsetof(Style, vidlossMode), VIDLOSS_NAMES},
    {"vidloss_colour", COLOUR, offsetof(Style, vidlossColour)},
    {"vidloss_image", DIGEST, offsetof(Style, vidlossImage)},
    {"blink_type", NAME, offsetof(Style, blinkType), BLINK_NAMES},
    {"grat_curtain_colour", COLOUR, offsetof(Style, curtainColour)},
    {"grat_line_colour", COLOUR, offsetof(Style, lineColour)},
    {"grat_safe_zone_90_colour", COLOUR, offsetof(Style, safe90Colour)},
    {"grat_safe_zone_80_colour", COLOUR, offsetof(Style, safe80Colour)},
    {"grat_crosshair_colour", COLOUR, offsetof(Style, crosshairColour)},
    {"highlight_colour", COLOUR, offsetof(Style, highlightColour)},
    {"highlight_bdr_width", LENGTH, offsetof(Style, highlightBdrWidth)},
    {"block_colour", COLOUR, offsetof(Style, blockColour)},
    {"lvlbar_mode", NAME, offsetof(Style, lvlbarMode), LVLBAR_NAMES},
    {"num_segs", NUMBER, offsetof(Style, numSegs)},
    {"ok_fg_colour", COLOUR, offsetof(Style, okFg)},
    {"warn_fg_colour", COLOUR, offsetof(Style, warnFg)},
    {"err_fg_colour", COLOUR, offsetof(Style, errFg)},
    {"ok_bg_colour", COLOUR, offsetof(Style, okBg)},
    {"warn_bg_colour", COLOUR, offsetof(Style, warnBg)},
    {"err_bg_colour", COLOUR, offsetof(Style, errBg)},
    {"minor_colour", COLOUR, offsetof(Style, minorColour)},
    {"major_colour", COLOUR, offsetof(Style, majorColour)},
    {"critical_colour", COLOUR, offsetof(Style, criticalColour)},
    {"sub_wuf_colour", COLOUR, offsetof(Style, subWufColour)},
    {"scale_colour", COLOUR, offsetof(Style, scaleColour)},
    {"hdr_colour", COLOUR, offsetof(Style, hdrColour)},
    {"line_width", LENGTH, offsetof(Style, lineWidth)},
    {"win_shape", NUMBER, offsetof(Style, winShape)},
};
// Catches a missing or surplus row, but not two that are swapped; those would read and write each
// other's fields.
static_assert(std::size(KEYS) == NUM_STYLE_KEYS);

}  // namespace

// The result must be tested before it is used as an index: for an unknown name it is one past the
// last row.
style_key_t findStyleKey(const char* name) {
    u32 key = 0;
    while (key < NUM_STYLE_KEYS && std::strcmp(KEYS[key].name, name) != 0) ++key;
    return style_key_t(key);
}

void Style::set(style_key_t key, u32 number) {
    assert(KEYS[key].form != DIGEST);
    // Copies the bare bits, as the field may be signed, unsigned or a Colour. A length of -5
    // passes through `number` unharmed. On a digest this would replace only 4 of its 32 bytes,
    // hence the assertion.
    std::memcpy(KEYS[key].in(*this), &number, sizeof number);
    given |= styleKeys(key);
}

void Style::setDigest(style_key_t key, const u8 digest[32]) {
    assert(KEYS[key].form == DIGEST);
    // memmove allows `digest` to be the very field that is being set.
    std::memmove(KEYS[key].in(*this), digest, KEYS[key].size());
    given |= styleKeys(key);
}

// Copies the values for `keys` whether or not `from` has them marked as given; overlay() passes
// from.given to get only those.
void Style::take(const Style& from, StyleKeys keys) {
    for (u32 key = 0; key < NUM_STYLE_KEYS; ++key)
        if (keys & styleKeys(key)) std::memmove(KEYS[key].in(*this), KEYS[key].in(from), KEYS[key].size());
}

// ---- Reading

Colour readColour(const json_token_t* value) {
    const Colour raw(strtoul(value->text, nullptr, 16));
    return Colour(raw.getRed(), raw.getGreen(), raw.getBlue(), raw.getAlpha());
}

// A number is cut to its whole part and limited, so 12.7 gives 12 and 40000 gives 32767. True
// counts as 1, and what is neither a number nor true as 0.
s32 readLength(const json_token_t* value) {
    const s32 length = value->id == JSON_NUMBER ? strtol(value->text, nullptr, 10) : value->id == JSON_TRUE;
    return clamp(length, -MAX_LAYOUT_LENGTH, MAX_LAYOUT_LENGTH);
}

void readDigest(const json_token_t* value, u8 digest[32]) {
    // Cleared first, so that null or another value that is no string leaves zeros and not what was
    // there before.
    clear32(digest);
    if (value->id == JSON_STRING) hex_decode32(digest, value->text);
}

// The key must be below NUM_STYLE_KEYS. It is marked as given even if the value could not be read
// and a default took its place.
void Style::read(style_key_t key, const json_token_t* value) {
    u8 digest[32];
    switch (KEYS[key].form) {
        case COLOUR:
            return set(key, readColour(value));
        case NUMBER:
            return set(key, JsonSemantics::tokenValue(value));
        case LENGTH:
            return set(key, u32(readLength(value)));
        case NAME:
            return set(key, valueOfName(KEYS[key].names, value->text));
        case DIGEST:
            readDigest(value, digest);
            return setDigest(key, digest);
    }
}

// ---- Writing

void writeColour(JsonWriter& writer, const char* key, Colour colour) {
    // Eight digits and the closing null. Leading zeros are kept, so the word 0xFF8000 is written
    // as 00FF8000.
    char text[9];
    ksnprintf(text, sizeof text, "%08X", colour.word);
    writer.writeString(key, text);
}

void writeDigest(JsonWriter& writer, const char* key, const u8 digest[32]) {
    char text[65];
    bytes32_is_zero(digest) ? writer.writeNull(key) : writer.writeString(key, hex_encode32(digest, text));
}

void Style::write(JsonWriter& writer, style_key_t key) const {
    const KeyRow& row = KEYS[key];
    char text[65];
    u32 number;
    // For a digest this fetches just its first 4 bytes, which are then not used.
    std::memcpy(&number, row.in(*this), sizeof number);
    switch (row.form) {
        case COLOUR:
            return writeColour(writer, row.name, Colour(number));
        case NUMBER:
        case LENGTH:
            // Signed, so that a negative length comes out as it was read.
            return writer.writeInt(row.name, s32(number));
        case NAME:
            return writer.writeString(row.name, nameOfValue(row.names, number));
        case DIGEST:
            return writer.writeString(row.name, hex_encode32(row.in(*this), text));
    }
}

void Style::writeGiven(JsonWriter& writer) const {
    // In the order of style_key_t, whatever the order in which the values were given.
    for (u32 key = 0; key < NUM_STYLE_KEYS; ++key)
        if (has(style_key_t(key))) write(writer, style_key_t(key));
}

void writeAlarmStyles(JsonWriter& writer, const Styles& styles) {
    // Begins after LEVEL_NORMAL, whose name is empty and which gets no object of its own here.
    for (u32 level = LEVEL_MINOR; level < NUM_ALARM_LEVELS; ++level) {
        // A level that was not given is left out, while one that was given without values still
        // gets an empty object.
        if (!styles[level].enabled) continue;
        writer.beginObject(ALARM_LEVEL_NAMES[level]);
        styles[level].writeGiven(writer);
        writer.endObject();
    }
}

}  // namespace mv

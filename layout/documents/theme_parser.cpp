// A theme's text: an object of sections, each with style keys and the objects "minor", "major" and
// "critical". What it does not give is as in the default theme, and what is not known is passed over.
#include "json/json_parser.h"
#include "layout/layout_mgr.h"
#include "layout/layout_theme.h"

namespace mv {

namespace {

// Where a named section's values go and which keys it takes. An empty one, as for an unknown name
// or between sections, has no keys, so onPair never reaches its null styles.
struct Section {
    const char* name = "";
    Style* styles = nullptr;   // four if there are level keys, else one
    StyleKeys levelKeys = 0;   // these have a value at each alarm level
    StyleKeys commonKeys = 0;  // and these one for all
};

Section findSection(LayoutTheme& theme, const char* name) {
    constexpr StyleKeys PANEL_KEYS = FRAME_KEYS | styleKeys(KEY_TEXT_COLOUR, KEY_WIN_SHAPE);
    const Section sections[] = {
        {"background"},
        {"video", theme.video.data(), BOX_KEYS, VIDEO_OVERLAY_KEYS},
        {"rect", theme.rect.data(), BOX_KEYS, 0},
        {"analog_clock", &theme.analogClock, 0, styleKeys(KEY_CLOCK_FACE)},
        {"lvl_bar", &theme.levelBar, 0, LEVEL_BAR_KEYS | styleKeys(KEY_BDR_WIDTH)},
        {"sur_sound", &theme.surSound, 0,
         PANEL_KEYS | ZONE_COLOUR_KEYS | styleKeys(KEY_SUB_WUF_COLOUR, KEY_SCALE_COLOUR)},
        {"table", &theme.table, 0, PANEL_KEYS | styleKeys(KEY_FONT_FACE, KEY_HDR_COLOUR, KEY_LINE_WIDTH)},
    };
    for (const Section& section : sections)
        if (std::strcmp(section.name, name) == 0) return section;
    // Names that match no fixed section are tried as label classes; NUM_LABEL_CLASSES is the
    // answer for none of them.
    const u32 n = valueOfName(LABEL_CLASS_NAMES, name, NUM_LABEL_CLASSES);
    if (n == NUM_LABEL_CLASSES) return {};
    return {labelClassName(n), theme.label[n].data(), LABEL_KEYS, styleKeys(KEY_BLINK_TYPE)};
}

class ThemeParser final : public JsonSemantics {
  public:
    explicit ThemeParser(LayoutTheme& theme) : _theme(theme) {}

    void onObjectBegin(const json_context_t* object) override {
        // Depth 1 opens a section and depth 2 an alarm level within it. Sections without level
        // keys have a single style or none, so for them the level stays normal.
        if (depth == 1) _section = findSection(_theme, object->name);
        if (depth != 2 || !_section.levelKeys) return;
        _level = valueOfName(ALARM_LEVEL_NAMES, object->name, LEVEL_NORMAL);
        // The mere presence of a level's object enables its style, even if the object is empty.
        if (_level != LEVEL_NORMAL) _section.styles[_level].enabled = true;
    }

    void onPair(const json_token_t* name, const json_token_t* value, u32) override {
        if (std::strcmp(_section.name, "background") == 0) return readBackground(name->text, value);
        const style_key_t key = findStyleKey(name->text);
        if (_section.levelKeys & styleKeys(key)) _section.styles[_level].read(key, value);
        // A common key lands in the normal style even when it stands inside "critical", since the
        // section keeps one value for all levels.
        if (_section.commonKeys & styleKeys(key)) _section.styles[LEVEL_NORMAL].read(key, value);
        _theme.levelBar.numSegs = min(_theme.levelBar.numSegs, MAX_LEVEL_BAR_SEGMENTS);
    }

    void onObjectEnd(const json_context_t*) override {
        // Keys that follow a level's object in the same section count for the normal level again.
        _level = LEVEL_NORMAL;
        if (depth != 1) return;
        completeSection();
        _section = {};
    }

  private:
    void readBackground(const char* name, const json_token_t* value) {
        BackgroundStyle& background = _theme.background;
        if (std::strcmp(name, "bg_mode") == 0) background.mode = Background::parseMode(value->text);
        if (std::strcmp(name, "bg_colour") == 0) background.colour = readColour(value);
        if (std::strcmp(name, "image") == 0) readDigest(value, background.image);
    }

    // What was not given follows what was.
    void completeSection() {
        // Runs when the section closes, so that normal keys written after a level's object still
        // reach that level. If "critical" gives only a background colour, it takes its other level
        // keys from the normal style. The test of levelKeys keeps the loop off sections that have
        // no styles beyond the first.
        for (u32 level = LEVEL_MINOR; _section.levelKeys && level < NUM_ALARM_LEVELS; ++level) {
            Style& style = _section.styles[level];
            style.take(_section.styles[LEVEL_NORMAL], _section.levelKeys & ~style.given);
        }
        // A table whose text gives a background colour but no header colour gets a header of that
        // same colour, and its lines likewise become as wide as its border.
        if (Style& table = _theme.table; _section.styles == &table) {
            if (!table.has(KEY_HDR_COLOUR)) table.hdrColour = table.bgColour;
            if (!table.has(KEY_LINE_WIDTH)) table.lineWidth = table.bdrWidth;
        }
    }

    LayoutTheme& _theme;
    Section _section;
    u32 _level = LEVEL_NORMAL;
};

}  // namespace

int LayoutTheme::setFromJson(u32 display, u32 length, const char* json, u32 size, char* errors) {
    if (display >= MAX_DISPLAYS) return -1;
    // The parser fills a local copy, so the display's own theme stays as it is until the whole
    // text has been gone through.
    LayoutTheme working = *getLayoutTheme(display);
    working.setDefaults();
    ThemeParser handler(working);
    JsonStringInput input(json, length);
    const int status = JsonParser(&input, &handler, size, errors).parse();
    set(display, working);
    return status;
}

}  // namespace mv

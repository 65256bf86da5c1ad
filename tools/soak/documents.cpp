/*
 * Builds random JSON texts piece by piece. `layout` and the public `window` choose places and hand
 * them to the private `window`, which calls itself for children and fills objects from `props`,
 * `style` and `data`; `data` in turn draws on `trigger`. `_dice` is shared with the caller, so a
 * document depends on the seed and on the draws before it: one draw added or moved changes what
 * follows. `_last_id` runs on through the nesting, which gives the objects of one layout distinct
 * numbers.
 */
#include "tools/soak/documents.h"

#include <map>

#include "layout/drivers/data_driver.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/video/graticules.h"
#include "tools/services.h"

namespace tools {

using namespace mv;
using Words = std::vector<const char*>;

constexpr int WIDTH = 1280, HEIGHT = 720;  // of every layout

// The comma goes before each member but the first, so `json` may be called after any number of
// them. Neither the key nor the value is escaped or checked here: `json` must be finished JSON,
// and a key given twice appears twice.
Members& Members::raw(const std::string& key, const std::string& json) {
    _text += (_text.empty() ? "\"" : ",\"") + key + "\":" + json;
    return *this;
}
Members& Members::text(const std::string& key, const std::string& value) {
    return raw(key, json_string(value));
}

template <class Element>
std::string Documents::array(unsigned count, Element element) {
    // `count` is already lowered when the comma is chosen: of two elements the first sees 1 and
    // gets one, the last sees 0 and gets none. A count of 0 gives "[]".
    std::string list;
    while (count--) list += element() + (count ? "," : "");
    return "[" + list + "]";
}

// ---- Texts and looks

std::string Documents::text() {
    std::string words;
    for (unsigned count = _dice.up_to(12); count > 0; --count) {
        // One UTF-8 character of two bytes, from U+00C0 (C3 80) to U+06BF (DA BF). It is drawn
        // even if the line below doesn't take it.
        const char other[] = {char(_dice.between(0xC3, 0xDA)), char(_dice.between(0x80, 0xBF)), 0};
        words += _dice.one_in(3) ? other  // of any alphabet up to Arabic
                                 : _dice.of({"Camera ", "7", "Studio B", " ", "\n", "Größe", "שלום ",
                                             "مرحبا ", "日本", ":-)", "%s%n", "\"\\", "WWWWWWWWWWWWWWWW"});
    }
    return words;
}

std::string Documents::colour() {
    char digits[9];
    // Below 2^24, so it fills six digits at most; with the two that follow and the final zero,
    // `digits` is exactly full. 0x1A2B with 0x40 gives "001A2B40".
    const unsigned rgb = _dice.below(1 << 24);
    std::snprintf(digits, sizeof digits, "%06X%02X", rgb, _dice.of({0x80, 0x80, 0x80, 0x40, 0, 0xFF}));
    return digits;
}

std::string Documents::style(bool with_levels) {
    static const std::map<std::string, Words> words = {
        {"bdr_shape", {"flat", "angle", "bevel", "curve"}}, {"bdr_elevation", {"none", "sunken", "raised"}},
        {"vidloss_mode", {"none", "colour", "image"}},      {"blink_type", {"none", "on_off", "throb"}},
        {"lvlbar_mode", {"contiguous", "segmented"}},       {"clock_face", {"face_1", "face_2"}},
    };
    Members style;
    // The map is walked in the order of its keys, so the order in which they are written above has
    // no effect on the draws.
    for (const auto& [key, values] : words)
        if (_dice.one_in(3)) style.text(key, _dice.of(values));
    for (const std::string key : {"bg", "bdr", "text"})
        if (_dice.one_in(2)) style.text(key + "_colour", colour());
    for (const std::string key : {"vidloss", "grat_curtain", "grat_line", "highlight", "block", "ok_fg",
                                  "ok_bg", "err_fg", "minor", "sub_wuf", "scale", "hdr"})
        if (_dice.one_in(8)) style.text(key + "_colour", colour());
    // Mostly up to 24, but one in twenty is drawn from up to 40,000.
    for (const char* key :
         {"bdr_width", "radius", "highlight_bdr_width", "num_segs", "line_width", "win_shape"})
        if (_dice.one_in(4)) style.number(key, int(_dice.up_to(_dice.one_in(20) ? 40'000 : 24)));
    // `of` divides by the size of its list, so `_digests` must not be empty.
    for (const char* key : {"font_face", "vidloss_image"})
        if (_dice.one_in(3)) style.text(key, _dice.of(_digests));
    // A level is a style within the style. It is built without levels of its own, which ends the
    // recursion after one step.
    for (const char* level : {"minor", "major", "critical"})
        if (with_levels && _dice.one_in(3)) style.raw(level, this->style(false));
    return style.json();
}

std::string Documents::background() {
    Members background;
    background.text("bg_mode", _dice.of({"colour", "colour", "centered", "tiled", "stretched"}));
    background.text("bg_colour", colour());
    // Written whatever the mode, so a background of mode "colour" names a picture too.
    return background.text("image", _dice.of(_digests)).json();
}

std::string Documents::theme() {
    Members theme;
    if (_dice.one_in(2)) theme.raw("background", background());
    for (const char* section : {"video", "rect", "analog_clock", "lvl_bar", "sur_sound", "table", "label",
                                "umd", "digital_clock", "fault", "tally"})
        if (_dice.one_in(2)) theme.raw(section, style(true));
    return theme.json();
}

// ---- Live data

std::string Documents::trigger() {
    const auto fault = [&] {
        Members fault;
        // Video faults get half of the draws and their share of the other half.
        const uint32_t type = _dice.one_in(2) ? TRIGGER_VIDEO : _dice.below(TRIGGER_NONE);
        fault.text("type", faultTypeName(type));
        // The form of "index" follows the type: a name for video and audio faults, a number for
        // the others.
        if (type == TRIGGER_VIDEO)
            return fault.text("index", faultKeyName(_dice.up_to(NUM_FAULT_KEYS - 1))).json();
        if (type == TRIGGER_AUDIO) return fault.text("index", _dice.of(AUDIO_FAULT_NAMES)).json();
        return fault.number("index", int(_dice.up_to(5000))).json();
    };
    Members trigger;
    trigger.text("trig_mode", _dice.of({"or", "or", "and"}));
    // Usually up to 4 faults, in one of fifty triggers up to 70. The list may also be empty.
    return trigger.raw("faults", array(_dice.up_to(_dice.one_in(50) ? 70 : 4), fault)).json();
}

std::string Documents::data(const std::string& type) {
    static const Words of_labels = {"sys_time", "global_time", "ltc_time", "sntp_time", "umd_data",
                                    "umd_data", "input_name",  "status",   "status",    "trigger"};
    static const std::map<std::string, Words> fitting = {
        {"label", of_labels},
        {"video", {"trigger", "umd_data"}},
        {"rect", {"trigger", "umd_data"}},
        {"gpo", {"trigger"}},
        {"analog_clock", {"sys_time", "global_time", "ltc_time", "sntp_time"}},
        {"lvl_bar", {"lvl_bar_demo", "lvl_bar_plink", "lvl_bar_plink", "lvl_bar_wsr"}},
        {"sur_sound", {"sur_sound"}},
        {"table", {"dolby_metadata"}},
    };
    // One object in ten gets a driver regardless of its type, and so does each type that the map
    // lacks. For the latter this also keeps `fitting.at` below from throwing.
    const bool any = _dice.one_in(10) || !fitting.contains(type);
    const std::string driver = any ? _dice.of(DRIVER_TYPE_NAMES) : _dice.of(fitting.at(type));
    Members data;
    data.text("type", driver);
    // One in twenty of these numbers is drawn from up to 70,000, which is more than 16 bits hold.
    for (const char* key : {"win", "index", "gbl_timer_index", "prot_id", "prot_id_idx", "seg_id",
                            "tally_index", "dynamic", "ahead", "auto_reset"})
        if (_dice.one_in(2)) data.number(key, int(_dice.up_to(_dice.one_in(20) ? 70'000 : 7)));
    for (const char* key : {"minor", "major", "critical"})
        if (_dice.one_in(3)) data.raw(key, trigger());
    // From here on the keys follow the driver that was drawn, not the type of the object.
    if (driver == "sntp_time") {
        data.text("time_mode", _dice.of(TIME_MODE_NAMES));
        for (const char* key : {"time_offset", "start_time", "stop_time"})
            data.text(key, _dice.of({"00:00:00", "00:00:03", "23:59:58", "99:99:99"}));
        for (const char* key : {"start_trig", "stop_trig", "reset_trig"}) data.raw(key, trigger());
    }
    if (driver == "input_name") data.text("name_mode", _dice.of(NAME_MODE_NAMES));
    if (driver == "status") data.text("status_mode", statusModeName(_dice.below(NUM_STATUS_MODES)));
    if (driver == "sur_sound") {
        data.text("data_src", _dice.of(DATA_SRC_NAMES));
        data.text("ss_mode", ssModeName(_dice.below(NUM_SS_MODES)));
    }
    if (driver == "dolby_metadata") {
        const auto field = [&] { return json_string(dolbyFieldName(_dice.below(NUM_DOLBY_FIELDS))); };
        data.raw("dolby_fields", array(_dice.up_to(NUM_DOLBY_FIELDS), field));
    }
    if (driver.starts_with("lvl_bar") || driver == "sur_sound") {
        // "channels" and "labels" draw their lengths separately, so there may be more of one than
        // of the other, or none.
        data.raw("channels", array(_dice.up_to(16), [&] { return std::to_string(_dice.up_to(40)); }));
        if (_dice.one_in(3)) data.raw("labels", array(_dice.up_to(16), [&] { return json_string(text()); }));
    }
    return data.json();
}

// ---- Windows

std::string Documents::props() {
    static const std::map<std::string, NameList> words = {
        {"grat_aspect_ratio", GRAT_ASPECT_NAMES}, {"scroll_mode", SCROLL_MODE_NAMES},
        {"horz_align", HORZ_ALIGN_NAMES},         {"vert_align", VERT_ALIGN_NAMES},
        {"orientation", ORIENTATION_NAMES},       {"bar_dir", BAR_DIR_NAMES},
    };
    // The object's type isn't known here, so any object may get any of these keys.
    Members props;
    for (const auto& [key, values] : words)
        if (_dice.one_in(3)) props.text(key, _dice.of(values));
    // These are either "true" or left out; "false" is never written.
    for (const char* key : {"grat_curtains", "grat_lines", "grat_safe_zone_90", "grat_safe_zone_80",
                            "grat_crosshair", "show_captions", "block_content", "show_scales"})
        if (_dice.one_in(4)) props.raw(key, "true");
    for (const char* key : {"font_size", "gpo", "vgpo"})
        if (_dice.one_in(2)) props.number(key, int(_dice.up_to(40)));
    if (_dice.one_in(3)) props.text("text", text());
    if (_dice.one_in(2)) props.text("image", _dice.of(_digests));
    // The four are drawn independently and may be negative, so they need not describe a part that
    // lies within the picture.
    if (_dice.one_in(6)) props.raw("crop", array(4, [&] { return _dice.number(-500, 10'500); }));
    return props.json();
}

Documents::Place Documents::place_within(int width, int height) {
    // One place in forty ignores its surroundings. Each of its four numbers is negative in a
    // quarter of the draws, width and height included.
    if (_dice.one_in(40)) {
        const auto any = [&] { return int(_dice.up_to(40'000)) * _dice.of({1, 1, 1, -1}); };
        return {any(), any(), any(), any()};
    }
    // For a length of 1280 a start lies between -160 and 1120, and a size between 0 and 1280, 640,
    // 426, 320 or 213. So an object may stick out on either side, or have no size at all.
    const auto along = [&](int length) { return _dice.between(-length / 8, length * 7 / 8); };
    const auto part = [&](int length) { return _dice.between(0, length / _dice.of({1, 2, 3, 4, 6})); };
    // The parent may come from the branch above. With a width of -800 `along` would ask for a
    // number between 100 and -700; the least length of 8 keeps both ranges in order.
    width = std::clamp(width, 8, WIDTH);
    height = std::clamp(height, 8, HEIGHT);
    return {along(width), along(height), part(width), part(height)};
}

// An object `level` deep may have children down to the fourth level, which is one too many.
std::string Documents::window(std::string type, const Place& place, unsigned level) {
    if (type.empty())
        type = _dice.one_in(2) ? _dice.of({"video", "label", "label", "lvl_bar"})
                               : OBJECT_TYPE_NAMES[_dice.between(OBJECT_VIDEO, OBJECT_GPO)];
    Members window;
    window.text("type", type).number("x", place.x).number("y", place.y);
    window.number("width", place.width).number("height", place.height);
    if (type == "video") window.number("src", _dice.between(0, 37));
    if (type == "label") window.text("class", _dice.of(LABEL_CLASS_NAMES));
    // Ends the recursion: the children of an object at level 4 arrive with level 5. `layout`
    // passes 5 itself for a crowd of objects that should stay small.
    if (level > 4)
        return window.raw("data", Members().text("type", _dice.of(DRIVER_TYPE_NAMES)).json()).json();

    for (const char* key : {"z_order", "audio", "source", "highlight", "parent"})
        if (_dice.one_in(5)) window.number(key, int(_dice.up_to(4)));
    if (_dice.one_in(8)) window.raw("aspect_ratio", array(2, [&] { return _dice.number(0, 16); }));
    window.raw("props", props());
    if (_dice.one_in(2)) window.raw("theme", style(true));
    if (!_dice.one_in(5)) window.raw("data", data(type));
    // Videos and rectangles always go on to get "children", though perhaps an empty object. Of the
    // other types one in fifty does.
    if (type != "video" && type != "rect" && !_dice.one_in(50)) return window.json();

    Members children;
    for (unsigned count = _dice.up_to(level ? 2 : 6); count > 0; --count) {
        const Place inside = place_within(place.width, place.height);
        // Taken before the child is built, since that uses up numbers too: if this child is 7 and
        // has two of its own without children, they are 8 and 9, and the next one here is 10.
        const std::string id = std::to_string(++_last_id);
        children.raw(id, this->window("", inside, level + 1));
    }
    return window.raw("children", children.json()).json();
}

std::string Documents::window(const std::string& type) {
    _last_id = int(_dice.up_to(200));  // its children may meet those of others
    return window(type, place_within(WIDTH, HEIGHT), 0);
}

std::string Documents::grid(const std::string& type, int columns, int rows, unsigned level) {
    Members windows;
    // The divisions round down: six columns are 213 wide and leave 2 of the 1280 pixels unused.
    // The narrowest cells, 80 by 40, still keep 72 by 32 with the widest gap.
    const int width = WIDTH / columns, height = HEIGHT / rows, gap = _dice.between(0, 8);
    for (int n = 0; n < columns * rows; ++n) {
        const std::string id = std::to_string(++_last_id);
        // Cells are filled row by row: with 16 columns, number 17 stands in the second column of
        // the second row.
        const Place place = {n % columns * width, n / columns * height, width - gap, height - gap};
        windows.raw(id, window(type, place, level));
    }
    return windows.json();
}

std::string Documents::layout() {
    constexpr unsigned BARE = 5;  // the level of objects without keys and children
    // Each layout counts from 1 again, whatever `window` has left here.
    _last_id = 0;
    Members layout;
    layout.number("width", WIDTH).number("height", HEIGHT).raw("background", background());
    if (_dice.one_in(8)) {  // a crowd of one kind
        const std::string type = OBJECT_TYPE_NAMES[_dice.between(OBJECT_VIDEO, OBJECT_GPO)];
        // From 32 to 288 objects.
        return layout.raw("windows", grid(type, 16, _dice.between(2, 18), BARE)).json();
    }
    if (_dice.one_in(2)) {  // a wall
        const int side = _dice.between(1, 6);
        // `side > 4` serves as the level. Walls of 25 or 36 windows start at level 1, where a
        // window has at most 2 children, and smaller ones at level 0, where it may have 6.
        return layout.raw("windows", grid("video", side, side, side > 4)).json();
    }
    Members windows;
    // Otherwise up to 40 objects anywhere, which may overlap. None at all is possible too.
    for (unsigned count = _dice.up_to(40); count > 0; --count) {
        const std::string id = std::to_string(++_last_id);
        windows.raw(id, window("", place_within(WIDTH, HEIGHT), 0));
    }
    return layout.raw("windows", windows.json()).json();
}

}  // namespace tools

#include "layout/documents/layout_keys.h"

#include "json/json_semantic.h"
#include "layout/drivers/data_driver.h"
#include "lib/util/unicode/utf8.h"

namespace mv {

namespace {

using Value = const json_token_t*;
using Place = const LayoutPlace&;
using Desc = LayoutWindowDesc;

// ---- The forms of values, each for a field of the window

u32 number(Value value) { return JsonSemantics::tokenValue(value); }

template <auto FIELD>
void integer(Place at, Value value) {
    at.window->*FIELD = number(value);
}
template <auto FIELD>
void flag(Place at, Value value) {
    at.window->*FIELD = number(value) != 0;
}
template <auto FIELD>
void length(Place at, Value value) {
    at.window->*FIELD = readLength(value);
}
template <auto FIELD>
void fromOne(Place at, Value value) {
    at.window->*FIELD = number(value) - 1;
}
template <auto FIELD>
void oneToThree(Place at, Value value) {
    at.window->*FIELD = clamp<u32>(number(value), 1, 3) - 1;
}
template <auto FIELD>
void text(Place at, Value value) {
    utf8_copy(at.window->*FIELD, value->text, sizeof(at.window->*FIELD));
}
template <auto FIELD>
void digest(Place at, Value value) {
    readDigest(value, at.window->*FIELD);
}
template <auto FIELD>
void time(Place at, Value value) {
    DataDriverMgr::parseTime(&(at.window->*FIELD), value->text);
}
template <auto FIELD, const auto& NAMES, u32 OTHERWISE = 0>
void word(Place at, Value value) {
    at.window->*FIELD = valueOfName(NAMES, value->text, OTHERWISE);
}
template <auto FIELD, u32 (*LOOK_UP)(const char*)>
void lookUp(Place at, Value value) {
    at.window->*FIELD = LOOK_UP(value->text);
}

// ---- Keys with a form of their own

void designWidth(Place at, Value value) { at.layout->design.w = readLength(value); }
void designHeight(Place at, Value value) { at.layout->design.h = readLength(value); }
void parentId(Place at, Value value) {
    if (at.layout) at.layout->parentId = number(value);
}

void backgroundMode(Place at, Value value) {
    at.layout->bgModeGiven = true;
    at.layout->background.mode = Background::parseMode(value->text);
}
void backgroundColour(Place at, Value value) {
    at.layout->bgColourGiven = true;
    at.layout->background.colour = readColour(value);
}
void backgroundImage(Place at, Value value) {
    at.layout->bgImageGiven = true;
    readDigest(value, at.layout->background.image);
}

void segment(Place at, Value value) {
    at.window->segGiven = true;
    oneToThree<&Desc::segId>(at, value);
}

FaultTrigger::Entry& openFault(Place at) { return at.trigger->entries[at.trigger->count - 1]; }
void faultType(Place at, Value value) { openFault(at).type = faultTypeFromName(value->text); }
void faultIndex(Place at, Value value) {
    openFault(at).index = value->id == JSON_STRING ? faultIndexFromName(value->text) : number(value);
}
void triggerMode(Place at, Value value) {
    at.trigger->mode = valueOfName(TRIGGER_MODE_NAMES, value->text, TRIGGER_OR);
}

// ---- The tables. The keys of themes are those of layout/style.cpp.

constexpr struct {
    place_t place;
    const char* name;
    void (*read)(Place, Value);
} KEYS[] = {
    {IN_LAYOUT, "width", designWidth},
    {IN_LAYOUT, "height", designHeight},
    {IN_BACKGROUND, "bg_mode", backgroundMode},
    {IN_BACKGROUND, "bg_colour", backgroundColour},
    {IN_BACKGROUND, "image", backgroundImage},

    {IN_WINDOW, "type", text<&Desc::type>},
    {IN_WINDOW, "name", text<&Desc::name>},
    {IN_WINDOW, "parent", parentId},
    {IN_WINDOW, "x", length<&Desc::x>},
    {IN_WINDOW, "y", length<&Desc::y>},
    {IN_WINDOW, "width", length<&Desc::w>},
    {IN_WINDOW, "height", length<&Desc::h>},
    {IN_WINDOW, "z_order", integer<&Desc::zOrder>},
    {IN_WINDOW, "src", integer<&Desc::src>},
    {IN_WINDOW, "tavinput", integer<&Desc::src>},
    {IN_WINDOW, "source", integer<&Desc::upstreamSource>},
    {IN_WINDOW, "audio", integer<&Desc::audio>},
    {IN_WINDOW, "highlight", flag<&Desc::highlight>},
    {IN_WINDOW, "class", word<&Desc::labelClass, LABEL_CLASS_NAMES>},

    {IN_PROPS, "grat_curtains", flag<&Desc::curtains>},
    {IN_PROPS, "grat_lines", flag<&Desc::lines>},
    {IN_PROPS, "grat_safe_zone_90", flag<&Desc::safe90>},
    {IN_PROPS, "grat_safe_zone_80", flag<&Desc::safe80>},
    {IN_PROPS, "grat_crosshair", flag<&Desc::crosshair>},
    {IN_PROPS, "grat_aspect_ratio", word<&Desc::aspect, GRAT_ASPECT_NAMES>},
    {IN_PROPS, "show_captions", flag<&Desc::showCaptions>},
    {IN_PROPS, "block_content", flag<&Desc::blockContent>},
    {IN_PROPS, "font_size", integer<&Desc::fontSize>},
    {IN_PROPS, "scroll_mode", word<&Desc::scrollMode, SCROLL_MODE_NAMES>},
    {IN_PROPS, "horz_align", word<&Desc::horzAlign, HORZ_ALIGN_NAMES, ALIGN_CENTRE>},
    {IN_PROPS, "vert_align", word<&Desc::vertAlign, VERT_ALIGN_NAMES, ALIGN_CENTRE>},
    {IN_PROPS, "orientation", word<&Desc::orientation, ORIENTATION_NAMES>},
    {IN_PROPS, "text", text<&Desc::text>},
    {IN_PROPS, "bar_dir", word<&Desc::barDir, BAR_DIR_NAMES>},
    {IN_PROPS, "show_scales", flag<&Desc::showScales>},
    {IN_PROPS, "image", digest<&Desc::image>},
    {IN_PROPS, "gpo", integer<&Desc::gpo>},
    {IN_PROPS, "vgpo", integer<&Desc::vgpo>},

    {IN_DATA, "type", text<&Desc::driver>},
    {IN_DATA, "win", integer<&Desc::win>},
    {IN_DATA, "index", integer<&Desc::index>},
    {IN_DATA, "gbl_timer_index", fromOne<&Desc::timer>},
    {IN_DATA, "time_mode", word<&Desc::timeMode, TIME_MODE_NAMES>},
    {IN_DATA, "time_offset", time<&Desc::timeOffset>},
    {IN_DATA, "ahead", flag<&Desc::ahead>},
    {IN_DATA, "start_time", time<&Desc::startTime>},
    {IN_DATA, "stop_time", time<&Desc::stopTime>},
    {IN_DATA, "auto_reset", flag<&Desc::autoReset>},
    {IN_DATA, "dynamic", flag<&Desc::dynamic>},
    {IN_DATA, "prot_id_idx", oneToThree<&Desc::protIdIdx>},
    {IN_DATA, "prot_id", integer<&Desc::protId>},
    {IN_DATA, "seg_id", segment},
    {IN_DATA, "tally_index", integer<&Desc::tallyIndex>},
    {IN_DATA, "name_mode", word<&Desc::nameMode, NAME_MODE_NAMES>},
    {IN_DATA, "nameset_id", text<&Desc::namesetId>},
    {IN_DATA, "status_mode", lookUp<&Desc::statusMode, statusModeFromName>},
    {IN_DATA, "data_src", word<&Desc::dataSrc, DATA_SRC_NAMES>},
    {IN_DATA, "ss_mode", lookUp<&Desc::ssMode, ssModeFromName>},

    {IN_TRIGGER, "trig_mode", triggerMode},
    {IN_FAULT, "type", faultType},
    {IN_FAULT, "index", faultIndex},
};

constexpr struct {
    place_t outer;
    const char* name;  // null: any
    place_t inner;
} NESTING[] = {
    {IN_LAYOUT, "background", IN_BACKGROUND},
    {IN_BACKGROUND, "background", IN_BACKGROUND},  // as a background is written out
    {IN_LAYOUT, "windows", IN_WINDOWS},
    {IN_WINDOWS, nullptr, IN_WINDOW},
    {IN_WINDOW, "children", IN_WINDOWS},
    {IN_PARENT, "children", IN_WINDOWS},
    {IN_WINDOW, "aspect_ratio", IN_ASPECT_RATIO},
    {IN_WINDOW, "props", IN_PROPS},
    {IN_PROPS, "crop", IN_CROP},
    {IN_WINDOW, "theme", IN_THEME},
    {IN_THEME, "minor", IN_ALARM_THEME},
    {IN_THEME, "major", IN_ALARM_THEME},
    {IN_THEME, "critical", IN_ALARM_THEME},
    {IN_WINDOW, "data", IN_DATA},
    {IN_DATA, "channels", IN_CHANNELS},
    {IN_DATA, "labels", IN_LABELS},
    {IN_DATA, "dolby_fields", IN_DOLBY_FIELDS},
    {IN_DATA, "minor", IN_TRIGGER},
    {IN_DATA, "major", IN_TRIGGER},
    {IN_DATA, "critical", IN_TRIGGER},
    {IN_DATA, "start_trig", IN_TRIGGER},
    {IN_DATA, "stop_trig", IN_TRIGGER},
    {IN_DATA, "reset_trig", IN_TRIGGER},
    {IN_TRIGGER, "faults", IN_FAULTS},
    {IN_FAULTS, nullptr, IN_FAULT},
};

place_t innerPlace(place_t outer, const char* name, bool isArray) {
    for (const auto& row : NESTING) {
        const bool fits = row.outer == outer && isArray == (row.inner >= IN_FAULTS);
        if (fits && (!row.name || std::strcmp(row.name, name) == 0)) return row.inner;
    }
    return IN_UNKNOWN;
}

FaultTrigger* triggerList(Desc& window, const char* name) {
    if (std::strcmp(name, "start_trig") == 0) return &window.startTrig;
    if (std::strcmp(name, "stop_trig") == 0) return &window.stopTrig;
    if (std::strcmp(name, "reset_trig") == 0) return &window.resetTrig;
    return &window.levels[valueOfName(ALARM_LEVEL_NAMES, name) - LEVEL_MINOR];
}

void readCaption(Desc::Caption& caption, const char* text) {
    u_int32 codes[sizeof(json_token_t::text)];
    const int count = utf8_to_utf32(text, std::strlen(text), codes, std::size(codes));
    caption.length = u32_array_copy(caption.text, caption.MAX_LENGTH, codes, count);
}

}  // namespace

LayoutPlace LayoutPlace::enter(const char* name, bool isArray) const {
    LayoutPlace inner = *this;
    switch (inner.kind = innerPlace(kind, name, isArray)) {
        case IN_WINDOWS:
            inner.layout = nullptr;  // only a document's own window has a "parent"
            break;
        case IN_THEME:
        case IN_ALARM_THEME:
            inner.style = &window->styles[valueOfName(ALARM_LEVEL_NAMES, name, LEVEL_NORMAL)];
            inner.style->enabled = true;
            break;
        case IN_TRIGGER:
            inner.trigger = triggerList(*window, name);
            break;
        case IN_FAULT:
            if (trigger->count == FaultTrigger::MAX_ENTRIES) return {};
            ++trigger->count;
            break;
        case IN_CROP:
            window->cropGiven = true;
            break;
        case IN_CHANNELS:
            window->channelCount = 0;
            break;
        case IN_LABELS:
            window->hasLabels = true;
            break;
        default:
            break;
    }
    return inner;
}

void LayoutPlace::readMember(const char* name, const json_token_t* value) const {
    if (kind == IN_THEME || kind == IN_ALARM_THEME) {
        if (const style_key_t key = findStyleKey(name); key != NUM_STYLE_KEYS) style->read(key, value);
        return;
    }
    for (const auto& key : KEYS)
        if (key.place == kind && std::strcmp(key.name, name) == 0) return key.read(*this, value);
}

bool LayoutPlace::readElement(u32 index, const json_token_t* value) const {
    constexpr u32 AspectRatio::*RATIO[] = {&AspectRatio::horizontal, &AspectRatio::vertical};
    constexpr s32 Rect::*CROP[] = {&Rect::x, &Rect::y, &Rect::w, &Rect::h};
    switch (kind) {
        case IN_ASPECT_RATIO:
            if (index < std::size(RATIO)) window->aspectRatio.*RATIO[index] = number(value);
            break;
        case IN_CROP:
            if (index < std::size(CROP)) window->crop.*CROP[index] = number(value);
            break;
        case IN_CHANNELS:
            if (window->channelCount == Desc::MAX_CHANNELS) return false;
            window->channels[window->channelCount++] = number(value);
            break;
        case IN_LABELS:
            if (index >= Desc::MAX_CHANNELS) return false;
            readCaption(window->labels[index], value->text);
            break;
        case IN_DOLBY_FIELDS:
            if (const u32 bit = dolbyFieldFromName(value->text); bit < NUM_DOLBY_FIELDS)
                window->fields |= 1u << bit;
            break;
        default:
            break;
    }
    return true;
}

}  // namespace mv

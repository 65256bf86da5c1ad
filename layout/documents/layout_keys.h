// The language of layouts: where a key counts, which form its value has, and the records that it fills. A key
// in another place, and all that lies inside an object or array of an unknown name, is passed over.
#pragma once
#include "json/json_lexer.h"
#include "layout/drivers/driver_settings.h"
#include "layout/objects/label_obj.h"
#include "layout/objects/video/video_display.h"

namespace mv {

// What a document says outside its windows.
struct LayoutDesc {
    Size design = {};  // the canvas that it was made for
    u32 parentId = 0;
    bool bgModeGiven = false, bgColourGiven = false, bgImageGiven = false;
    BackgroundStyle background = {};
};

// What it says of one window, whatever the type.
struct LayoutWindowDesc : Rect, Graticules, DriverParams {
    static constexpr u32 TYPE_SIZE = 16, TEXT_SIZE = 32;

    u32 id = 0;
    char type[TYPE_SIZE + 1] = {}, driver[TYPE_SIZE + 1] = {};
    char name[NODE_NAME_SIZE + 1] = {};
    s32 zOrder = 0;
    AspectRatio aspectRatio = {};
    Styles styles;
    // Video windows
    s32 src = 0;  // from 1
    u32 upstreamSource = 0, audio = 0;
    bool highlight = false, showCaptions = false, blockContent = false, cropGiven = false;
    Rect crop = VideoDisplay::WHOLE_PICTURE;
    // Labels and level bars
    u32 labelClass = CLASS_LABEL, fontSize = 0, barDir = BAR_NORTH;
    u32 scrollMode = SCROLL_STATIC, horzAlign = ALIGN_CENTRE, vertAlign = ALIGN_CENTRE, orientation = 0;
    bool showScales = false;
    char text[TEXT_SIZE + 1] = {};
    // Pictures and outputs
    u8 image[32] = {};
    u32 gpo = 0, vgpo = 0;  // from 1
};

// What an open object or array of a document is.
enum place_t : u32 {
    IN_UNKNOWN,
    IN_LAYOUT,
    IN_BACKGROUND,
    IN_WINDOWS,  // or "children"
    IN_WINDOW,
    IN_PARENT,  // a window of which only the children count
    IN_PROPS,
    IN_THEME,
    IN_ALARM_THEME,
    IN_DATA,
    IN_TRIGGER,
    IN_FAULT,
    // Arrays
    IN_FAULTS,
    IN_ASPECT_RATIO,
    IN_CROP,
    IN_CHANNELS,
    IN_LABELS,
    IN_DOLBY_FIELDS,
};

// A place, with the records that its keys go to.
struct LayoutPlace {
    place_t kind = IN_UNKNOWN;
    LayoutDesc* layout = nullptr;
    LayoutWindowDesc* window = nullptr;  // whoever enters IN_WINDOW sets it
    Style* style = nullptr;
    FaultTrigger* trigger = nullptr;

    // The place of an object or array that opens here. IN_UNKNOWN, too, for a fault that finds no room.
    LayoutPlace enter(const char* name, bool isArray) const;
    void readMember(const char* name, const json_token_t* value) const;
    bool readElement(u32 index, const json_token_t* value) const;  // false: it finds no room
};

}  // namespace mv

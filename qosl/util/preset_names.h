// The vocabulary of preset scripts. All names share one range of ids.
#pragma once
#include "qosl/token.h"

namespace mv {

enum preset_type : u32 {
    PRESET_MONITOR = 0,
    PRESET_CLOCK = 1,
    PRESET_LABEL_OBJ = 2,
    PRESET_IMAGE_OBJ = 3,
    PRESET_TICKER_OBJ = 4,
    PRESET_AUDIO_OBJ = 5,
    PRESET_STICKY_NOTE_OBJ = 6,
    PRESET_SUBTITLE_MON_OBJ = 7,
    PRESET_TABLE_OBJ = 8,
    PRESET_ROOT = 9,
    PRESET_FAULT = 10,
    PRESET_UMD = 11,
    PRESET_LEVEL_BAR = 12,
    PRESET_PHASE_BAR = 13,
    PRESET_TALLY = 14,
    PRESET_STICKY_NOTE_COMP = 15,
    PRESET_VIDEO = 16,
    PRESET_ACLOCK = 17,
    PRESET_DCLOCK = 18,
    PRESET_LABEL = 19,
    PRESET_AUDIO_LABEL = 20,
    PRESET_AUDIO_FAULT = 21,
    PRESET_SUBTITLE_INFO = 22,
    PRESET_TRIGGER = 76,
    PRESET_AUDIO_TRIGGER = 77,
    PRESET_FONT = 78,
    PRESET_COLOR = 79,
    PRESET_TEXT_FMT = 80,
    PRESET_BORDER = 81,
    PRESET_STREAM = 83,
    PRESET_DEST_FOLLOW = 84,
    PRESET_GENERIC_LABEL = 98,
    PRESET_DOLBY_META = 100,
    PRESET_ASI_SD = 101,
    PRESET_AMOL_DATA = 102,
    PRESET_SUR_SOUND = 103,
    PRESET_GPO = 107,
    PRESET_BACKGROUND = 108,
    PRESET_BG_MODE = 110,
    PRESET_SEVERITY = 132,
};

extern const token_t PRESET_TYPES[40];
extern const token_t PRESET_PROPERTIES[132];
bool preset_property_is_text(u32 id);  // its value stands in quotes

}  // namespace mv

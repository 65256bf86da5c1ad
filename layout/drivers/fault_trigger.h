// A list of conditions (an input's faults, VGPIs) that gives one result each frame, and the names that
// documents and labels have for them. Evaluate on the thread "render": it reads this frame's status records.
#pragma once
#include "layout/name_list.h"
#include "libvisin/faults/fault_set.h"

namespace mv {

class VideoDisplay;

enum trigger_type_t : u32 {
    TRIGGER_VIDEO,         // the index is a row of the fault names
    TRIGGER_VGPI,          // from 1
    TRIGGER_GPI,           // never true
    TRIGGER_TALLY,         // never true
    TRIGGER_DYNAMIC_VGPI,  // the level, from 1, of the input's VGPI ids
    TRIGGER_AUDIO,         // a place in AUDIO_FAULT_NAMES; only level bars know them
    TRIGGER_NONE,
};
enum : u32 { TRIGGER_AND, TRIGGER_OR };
constexpr const char* TRIGGER_MODE_NAMES[] = {"and", "or"};  // any other word is "or"
constexpr const char* AUDIO_FAULT_NAMES[] = {"audioloss", "tooquiet",  "tooloud",  "phaserev",
                                             "mono",      "comprloss", "loudover", "loudlow"};

struct FaultTrigger {
    static constexpr u32 MAX_ENTRIES = 64;
    struct Entry {
        u32 type, index;
    };

    u32 mode = TRIGGER_AND;
    u32 count = 0;
    Entry entries[MAX_ENTRIES] = {};

    std::span<const Entry> inUse() const { return {entries, count}; }
};

struct FaultTriggerState {
    u32 cursor = 0;                                // the entry that a label has shown last
    bool results[FaultTrigger::MAX_ENTRIES] = {};  // of the last evaluation
};

// An empty list is false, and so is all that needs a window when `video` is null.
bool evaluateTrigger(FaultTriggerState& state, const FaultTrigger& trigger, const VideoDisplay* video);
void faultText(char* buffer, u32 size, const FaultTrigger::Entry& entry, const VideoDisplay* video);

// ---- Names (trigger_names.cpp)
constexpr u32 NUM_FAULT_KEYS = 193;
constexpr u32 FAULT_KEY_AUDIO_MONITORED = 160;  // no fault: the window has the display's sound

u32 faultKeyIndex(const char* key);     // NUM_FAULT_KEYS: there is none
const char* faultKeyName(u32 row);      // null past the table
const char* faultDisplayName(u32 row);  // "unknown" past the table
fault_bit_t faultBit(u32 row);          // bit 0 past the table
u32 faultTypeFromName(const char* name);
const char* faultTypeName(u32 type);  // null for TRIGGER_NONE
inline u32 audioFaultIndex(const char* name) { return valueOfName(AUDIO_FAULT_NAMES, name); }
u32 faultIndexFromName(const char* name);  // of an entry: a fault key, else an audio fault, else 0

}  // namespace mv

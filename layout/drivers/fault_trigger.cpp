/*
 * Decides whether a list of fault conditions holds and words a single condition for a label.
 * evaluateTrigger asks isTrue about each entry and combines the answers by the list's mode.
 * Conditions on video faults and dynamic VGPIs go through the window's current source, so their
 * results can change when the window gets another input.
 */
#include "layout/drivers/fault_trigger.h"

#include "layout/objects/video/video_display.h"
#include "lib/util/format.h"
#include "lib/util/text.h"
#include "libmv/protocols/names.h"
#include "libmv/protocols/vgpi_store.h"
#include "mpi/services/input_states.h"

namespace mv {

static bool hasVideoFault(const VideoDisplay& video, u32 row) {
    // This row is no fault bit, so it has to be answered before the status record is looked up.
    if (row == FAULT_KEY_AUDIO_MONITORED) return video.getAudio() != 0;
    const input_status_t* const status = umd_input_state(video.getSource());
    return status && status->hasFault(faultBit(row));
}

// From 1; 0 is none.
static u32 vgpiOfInput(const VideoDisplay* video, u32 level) {
    return video ? names_get_vgpi_id(video->getSource(), level - 1) : 0;
}
static bool isVgpiOn(u32 number) { return vgpi_state_get(number - 1) == 1; }

static bool isTrue(const FaultTrigger::Entry& entry, const VideoDisplay* video) {
    switch (entry.type) {
        case TRIGGER_VIDEO:
            return video && hasVideoFault(*video, entry.index);
        case TRIGGER_VGPI:
            return isVgpiOn(entry.index);
        case TRIGGER_DYNAMIC_VGPI:
            return isVgpiOn(vgpiOfInput(video, entry.index));
        default:
            return false;
    }
}

bool evaluateTrigger(FaultTriggerState& state, const FaultTrigger& trigger, const VideoDisplay* video) {
    u32 met = 0;
    // There is no early exit, because every entry's result is kept in the state. With two of three
    // entries met, "or" is true and "and" is false. An empty list would satisfy met == count,
    // hence the test for met > 0.
    for (u32 k = 0; k < trigger.count; ++k) met += state.results[k] = isTrue(trigger.entries[k], video);
    return met > 0 && (trigger.mode != TRIGGER_AND || met == trigger.count);
}

void faultText(char* buffer, u32 size, const FaultTrigger::Entry& entry, const VideoDisplay* video) {
    switch (entry.type) {
        case TRIGGER_VIDEO:
            strrcpy(buffer, faultDisplayName(entry.index), size);
            break;
        case TRIGGER_VGPI:
        case TRIGGER_GPI:
            ksnprintf(buffer, size, "VGPI %d", entry.index);
            break;
        case TRIGGER_TALLY:
            ksnprintf(buffer, size, "Tally %d", entry.index);
            break;
        case TRIGGER_DYNAMIC_VGPI:
            // The number is looked up anew on each call; without a window the text is "VGPI 0".
            ksnprintf(buffer, size, "VGPI %d", vgpiOfInput(video, entry.index));
            break;
        default:
            strrcpy(buffer, "unknown", size);
    }
}

}  // namespace mv

// Names and tallies on labels: "umd_data" from the under-monitor displays, "input_name" from the inputs.
#include "layout/drivers/pooled_driver.h"
#include "layout/objects/label_obj.h"
#include "lib/util/unicode/ustr.h"
#include "libmv/protocols/names.h"
#include "libmv/protocols/umd_store.h"

namespace mv {

namespace {

// `lit` is a level that stands whatever the lists say.
void showAlarms(LabelObj& label, const AlarmKeys& alarms, const VideoDisplay* video, u32 lit = LEVEL_NORMAL) {
    // The evaluation needs somewhere to put its results, but nothing here reads them, so one state
    // does for all levels. Each level is set on every call, to false as well, which is what ends
    // an alarm. A lit level skips its list.
    FaultTriggerState unused;
    for (u32 level = 0; level < NUM_TRIGGER_LEVELS; ++level)
        label.setAlarm(level,
                       lit == LEVEL_MINOR + level || evaluateTrigger(unused, alarms.levels[level], video));
}

// The caller gives the width of its own caption column, so that these lines align with the rest of
// its dump.
void dumpAlarms(const AlarmKeys& alarms, s32 columns) {
    constexpr const char* CAPTIONS[NUM_TRIGGER_LEVELS] = {"minor trig:", "major trig:", "crit trig:"};
    for (u32 level = 0; level < NUM_TRIGGER_LEVELS; ++level)
        kprintf("%-*s%d faults\n", columns, CAPTIONS[level], alarms.levels[level].count);
}

struct UmdDataBinding final : Binding<DRIVER_UMD_DATA, UmdDataSettings> {
    // A fixed protId needs no window. Such a label still shows its text, while alarm conditions
    // that depend on a window stay false.
    bool needsVideo() const { return settings.dynamic; }

    // False: there never is one. A window's input may have none: that is an empty text and a dark lamp.
    bool readRecord(UmdRecord& record) const {
        // A return value of 0 means that the record was found.
        if (!settings.dynamic) return umd_record_get(settings.protId, &record, true) == 0;
        if (!video) return false;
        const u32 source = u32(video->getSource());
        // The test for NO_SOURCE comes first, so no UMD id is looked up for a window without an
        // input.
        const bool known = video->getSource() != VideoDisplay::NO_SOURCE &&
                           umd_record_get(names_get_umd_id(source, settings.protIdIdx), &record, true) == 0;
        // The empty record still counts as read, so the label is cleared instead of keeping the
        // text of the previous input.
        if (!known) record = {};
        return true;
    }

    u32 tallyLevel(const UmdRecord& record) const {
        constexpr u32 TALLY_OFF = 1;  // the three values after it are the alarm levels
        // A tallyIndex of 0 wraps to the largest u32, so the one comparison below rejects both 0
        // and numbers past the last tally.
        const u32 index = settings.tallyIndex - 1;
        // A tally of 2 gives 1, the first alarm level. A tally of 0, as in a cleared record, wraps
        // round and matches no level, so the lamp stays dark.
        return index < UMD_TALLIES ? record.tally[index] - TALLY_OFF : LEVEL_NORMAL;
    }

    void showSegment(LabelObj& label, const UmdRecord& record) const {
        constexpr Colour TEXT_TALLIES[] = {Colour(0, 0, 0, 0), Colour(255, 0, 0, A_MAX),
                                           Colour(0, 255, 0, A_MAX), Colour(255, 255, 0, A_MAX)};
        // The stored segment is not range-checked, so a number that is too large shows the last
        // line.
        const u32 segment = min(settings.segId, UMD_LINES - 1);
        const u32* text = record.line(segment);
        u32 trimmed[UMD_LINE_CELLS];
        // When the protocol sets the alignment, the text keeps its surrounding blanks. For the
        // label's own alignment they are trimmed, since they would shift the text.
        if (label.getHorzAlign() == ALIGN_PROTOCOL) {
            const u32 justification = record.justification[segment];  // TSL 5.0 gives none of the three
            label.setProtocolAlign(justification <= ALIGN_END ? justification : u32(ALIGN_CENTRE));
        } else {
            // The text pointer refers to this buffer from here on, so the buffer has to live until
            // the label has been given its text.
            ustr_trim_copy(trimmed, text, UMD_LINE_CELLS);
            text = trimmed;
        }
        label.setTextUtf32(text, u32_array_length(text, UMD_LINE_CELLS));
        // Bits 2 and 3 hold the text tally: a colour value of 8 gives 2, which is green. With 0
        // the override is switched off, and the first table entry only fills its place.
        const u32 tally = record.color[segment] >> 2 & 3;
        label.setColourOverride(tally != 0, TEXT_TALLIES[tally]);
    }

    void step() {
        LabelObj* const label = objectAs<LabelObj>(node);
        if (!label) return;
        u32 lit = LEVEL_NORMAL;
        // If no record can be read, the text stays as it was, but the alarms are still evaluated
        // below.
        if (UmdRecord record; readRecord(record)) {
            if (label->getClass() == CLASS_TALLY)
                lit = tallyLevel(record);
            else
                showSegment(*label, record);
        }
        showAlarms(*label, settings, video, lit);
    }

    void dump() const {
        constexpr u32 TALLY_MODE = 6;  // no layout sets another
        const LabelObj* const label = objectAs<LabelObj>(node);
        kprintf("object:      %d\n", node->id);
        // The object may be missing or of another kind, in which case the class is printed as 0.
        kprintf("class:       %d\n", label ? label->getClass() : 0);
        kprintf("dynamic:     %s\n", settings.dynamic ? "yes" : "no");
        kprintf("video:       %d\n", video ? video->id : 0);
        kprintf("prot id idx: %d\n", settings.protIdIdx);
        kprintf("protocol id: %d\n", settings.protId);
        kprintf("segment id:  %d\n", settings.segId);
        kprintf("tally index: %d\n", settings.tallyIndex);
        kprintf("tally mode:  %d\n", TALLY_MODE);
        dumpAlarms(settings, 13);
    }
};

struct InputNameBinding final : Binding<DRIVER_INPUT_NAME, InputNameSettings> {
    void step() {
        LabelObj* const label = objectAs<LabelObj>(node);
        // Without a window neither the text nor the alarms are touched, so the label keeps its
        // last state.
        if (!label || !video) return;
        // Only the input mode writes a text here, and not over an override. The alarms below are
        // updated in every mode.
        if (settings.nameMode == NAME_INPUT && !label->getTextOverride()) {
            u32 length = 0, name[NAME_LENGTH];
            input_name_get(video->getSource(), &length, name);  // no input: no name
            label->setTextUtf32(name, length);
        }
        showAlarms(*label, settings, video);
    }

    void dump() const {
        kprintf("object:     %d\n", node->id);
        // This prints the window number from the settings, not the input that the window shows.
        kprintf("source:     %d\n", settings.win);
        dumpAlarms(settings, 12);
    }
};

// Each pool is bound to its binding type at compile time, so step() and dump() work on that type's
// own settings.
constinit PooledDriver<UmdDataBinding, 400> umdData;
constinit PooledDriver<InputNameBinding, 256> inputName;

}  // namespace

DataDriver* const umdDataDriver = &umdData;
DataDriver* const inputNameDriver = &inputName;

}  // namespace mv

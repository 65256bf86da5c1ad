/*
 * Writes the settings of layout drivers as JSON keys and translates between stored numbers and the
 * words used in documents. DriverSettings calls the write() of each of its groups in turn, so a
 * group adds keys to an object that the caller has already opened. Trigger lists share beginList,
 * beginFault and endList, whether they come from full entries or from the bit masks of
 * AudioAlarmKeys. Several numbers are kept from 0 but written from 1, so a reader has to subtract
 * what is added here.
 */
#include "layout/drivers/driver_settings.h"

#include "layout/style.h"
#include "lib/util/format.h"
#include "lib/util/metadata/dolby_text.h"

namespace mv {

// ---- Words

// clang-format off
static constexpr const char* SS_MODE_NAMES[NUM_SS_MODES] = {
    "5.1+2", "5.1+1+1", "4+4", "4+2+2", "4+2+1+1", "4+1+1+1+1", "2+2+2+2", "2+2+2+1+1", "2+2+1+1+1+1",
    "2+1+1+1+1+1+1", "1+1+1+1+1+1+1+1", "5.1", "4+2", "4+1+1", "2+2+2", "2+2+1+1", "2+1+1+1+1", "1+1+1+1+1+1",
    "4", "2+2", "2+1+1", "1+1+1+1", "7.1", "7.1screen", "2mono", "2mono+LFE", "C", "C+LFE", "L+R", "L+R+LFE",
    "L+C+R", "L+C+R+LFE", "L+R+S", "L+R+S+LFE", "L+C+R+S+LFE", "L+R+Ls+Rs", "L+R+Ls+Rs+LFE", "L+C+R+Ls+Rs",
    "L+C+R+Ls+Rs+BSL+BSR", "none"};
// clang-format on

u32 ssModeFromName(const char* name) { return valueOfName(SS_MODE_NAMES, name, NUM_SS_MODES); }
const char* ssModeName(u32 mode) { return mode < NUM_SS_MODES ? SS_MODE_NAMES[mode] : nullptr; }

// The loops below run to NUM_DOLBY_FIELDS and index dolby_fields with it, so the two sizes must
// agree.
static_assert(std::size(dolby_fields) == NUM_DOLBY_FIELDS);

// The result is a bit number, and 12 stands for an unknown key. A caller has to rule that out
// before it sets a bit in DolbyKeys::fields.
u32 dolbyFieldFromName(const char* name) {
    u32 bit = 0;
    while (bit < NUM_DOLBY_FIELDS && std::strcmp(dolby_fields[bit].key, name) != 0) ++bit;
    return bit;
}
const char* dolbyFieldName(u32 bit) { return bit < NUM_DOLBY_FIELDS ? dolby_fields[bit].key : nullptr; }

const char* alarmLevelName(u32 level) { return nameOfValue(ALARM_LEVEL_NAMES, LEVEL_MINOR + level); }

// ---- Alarms

void WindowKeys::write(JsonWriter& writer) const {
    if (win != 0) writer.writeUInt("win", win);
}

// Opens an object and an array inside it, which endList must close in the reverse order. A mode
// other than TRIGGER_AND is written as "or", so an odd value cannot index past the two names.
static void beginList(JsonWriter& writer, const char* name, u32 mode) {
    writer.beginObject(name);
    writer.writeString("trig_mode", TRIGGER_MODE_NAMES[mode == TRIGGER_AND ? TRIGGER_AND : TRIGGER_OR]);
    writer.beginArray("faults");
}

static void beginFault(JsonWriter& writer, u32 type) {
    writer.beginObject();
    writer.writeString("type", faultTypeName(type));
}

static void endList(JsonWriter& writer) {
    writer.endArray();
    writer.endObject();
}

void writeTriggerJson(JsonWriter& writer, const char* name, const FaultTrigger& trigger) {
    // A terse writer drops an empty list entirely; otherwise it is written with its mode and an
    // empty array.
    if (writer.terse && trigger.count == 0) return;
    beginList(writer, name, trigger.mode);
    for (const auto& [type, index] : trigger.inUse()) {
        beginFault(writer, type);
        // Only a video fault with a known row is written by its key. A row past the table has a
        // null name and falls through to the plain number, as do the indexes of all other types.
        if (const char* const name = type == TRIGGER_VIDEO ? faultKeyName(index) : nullptr)
            writer.writeString("index", name);
        else
            writer.writeUInt("index", index);
        writer.endObject();
    }
    endList(writer);
}

void AlarmKeys::write(JsonWriter& writer) const {
    for (u32 level = 0; level < NUM_TRIGGER_LEVELS; ++level)
        writeTriggerJson(writer, alarmLevelName(level), levels[level]);
}

AudioAlarmKeys::AudioAlarmKeys(const AlarmKeys& alarms) {
    for (u32 level = 0; level < NUM_TRIGGER_LEVELS; ++level) {
        modes[level] = alarms.levels[level].mode;
        // Bit n stands for AUDIO_FAULT_NAMES[n], so index 3 sets the value 8 and a repeated entry
        // changes nothing. The remainder keeps the shift below the 64 bits of its operand, since a
        // list may hold any index.
        for (const auto& [type, index] : alarms.levels[level].inUse())
            if (type == TRIGGER_AUDIO) masks[level] |= u32(u64(1) << index % 64);
    }
}

void AudioAlarmKeys::write(JsonWriter& writer) const {
    for (u32 level = 0; level < NUM_TRIGGER_LEVELS; ++level) {
        // Unlike AlarmKeys, this leaves out an empty level even when the writer is not terse.
        // Entries come out in the order of their bits, not in that of the original list.
        if (masks[level] == 0) continue;
        beginList(writer, alarmLevelName(level), modes[level]);
        for (u32 fault = 0; fault < std::size(AUDIO_FAULT_NAMES); ++fault) {
            if (!(masks[level] >> fault & 1)) continue;
            beginFault(writer, TRIGGER_AUDIO);
            writer.writeString("index", AUDIO_FAULT_NAMES[fault]);
            writer.endObject();
        }
        endList(writer);
    }
}

// ---- Times

void IndexKeys::write(JsonWriter& writer) const { writer.writeUInt("index", index); }

void LtcKeys::write(JsonWriter& writer) const {
    writer.writeUInt("ltc", index);  // no reader takes it, but the management may look for it
    // The base's write() has to be named, because the one declared here hides it.
    IndexKeys::write(writer);
}

void GlobalTimerKeys::write(JsonWriter& writer) const { writer.writeUInt("gbl_timer_index", timer + 1); }

TimeText::TimeText(const TimeHms& time) {
    // The frames are left out. The size limit matters because the numbers are not range-checked:
    // three s32 values with their colons can take 35 characters, more than the buffer holds.
    ksnprintf(text, sizeof text, "%02d:%02d:%02d", time.hours, time.minutes, time.seconds);
}

void SntpKeys::write(JsonWriter& writer) const {
    writer.writeString("time_mode", nameOfValue(TIME_MODE_NAMES, timeMode));
    // Clocks and timers have separate keys. Clock modes write just the offset and its direction;
    // counting modes write the times, the three triggers and the reset flag instead.
    if (!isTimer()) {
        writer.writeString("time_offset", TimeText(timeOffset).text);
        writer.writeBool("ahead", ahead);
        return;
    }
    writer.writeString("start_time", TimeText(startTime).text);
    writer.writeString("stop_time", TimeText(stopTime).text);
    writeTriggerJson(writer, "start_trig", startTrig);
    writeTriggerJson(writer, "stop_trig", stopTrig);
    writeTriggerJson(writer, "reset_trig", resetTrig);
    writer.writeBool("auto_reset", autoReset);
}

// ---- Texts

void UmdKeys::write(JsonWriter& writer) const {
    writer.writeBool("dynamic", dynamic);
    writer.writeUInt("prot_id", protId);
    // This index and the segment are kept from 0 and written from 1, whereas protId and tallyIndex
    // are written as they are stored.
    writer.writeUInt("prot_id_idx", protIdIdx + 1);
    // Without segGiven the default segment 0 would appear as a "seg_id" of 1 that the document
    // never had.
    if (segGiven) writer.writeUInt("seg_id", segId + 1);
    writer.writeUInt("tally_index", tallyIndex);
}

void NameKeys::write(JsonWriter& writer) const {
    writer.writeString("name_mode", nameOfValue(NAME_MODE_NAMES, nameMode));
    if (namesetId[0]) writer.writeString("nameset_id", namesetId);
}

void StatusKeys::write(JsonWriter& writer) const {
    writer.writeString("status_mode", statusModeName(statusMode));
}

// ---- Sound

void ChannelKeys::write(JsonWriter& writer) const {
    writer.beginArray("channels");
    for (u32 i = 0; i < channelCount; ++i) writer.writeArrayUInt(channels[i]);
    writer.endArray();
}

void LabelledChannelKeys::write(JsonWriter& writer) const {
    ChannelKeys::write(writer);
    if (!hasLabels) return;
    writer.beginArray("labels");
    // Labels pair with channels by position, so there is one for each channel, even if its length
    // is 0.
    for (u32 i = 0; i < channelCount; ++i) writer.writeArrayWideString(labels[i].length, labels[i].text);
    writer.endArray();
}

void SurSoundKeys::write(JsonWriter& writer) const {
    writer.writeString("data_src", nameOfValue(DATA_SRC_NAMES, dataSrc));
    writer.writeString("ss_mode", ssModeName(ssMode));
}

void DolbyKeys::write(JsonWriter& writer) const {
    // No selected field means no key at all, rather than an empty array.
    if (fields == 0) return;
    writer.beginArray("dolby_fields");
    for (u32 bit = 0; bit < NUM_DOLBY_FIELDS; ++bit)
        if (fields >> bit & 1) writer.writeArrayString(dolbyFieldName(bit));
    writer.endArray();
}

}  // namespace mv

// What the member "data" of a window says. It comes in groups of keys that several drivers share: a reader
// fills all of them, as DriverParams, and a driver keeps those that its record names. A list's count never
// exceeds its storage; any other value is allowed. Each group writes its own keys.
#pragma once
#include "json/json_writer.h"
#include "layout/drivers/fault_trigger.h"

namespace mv {

// ---- Words. One that is not listed reads as 0, unless something else is said.

enum : u32 { TIME_24_HOUR, TIME_12_HOUR, TIME_COUNT_UP, TIME_COUNT_DOWN };
constexpr const char* TIME_MODE_NAMES[] = {"24hour", "12hour", "count_up", "count_down"};
enum : u32 { NAME_INPUT, NAME_SOURCE, NAME_DESTINATION };
constexpr const char* NAME_MODE_NAMES[] = {"input", "source", "destination"};
enum : u32 { DATA_SRC_CHANNELS, DATA_SRC_DOLBY1, DATA_SRC_DOLBY2 };
constexpr const char* DATA_SRC_NAMES[] = {"channels", "dolby1", "dolby2"};

// These three answer with their number of names for a word that is not listed, and with null for that number.
constexpr u32 NUM_STATUS_MODES = 69, NUM_SS_MODES = 40, NUM_DOLBY_FIELDS = 12;
u32 statusModeFromName(const char* name);
const char* statusModeName(u32 mode);
u32 ssModeFromName(const char* name);
const char* ssModeName(u32 mode);
u32 dolbyFieldFromName(const char* name);
const char* dolbyFieldName(u32 bit);

// ---- Groups of keys

struct TimeHms {
    s32 hours = 0, minutes = 0, seconds = 0, frames = 0;
    bool operator==(const TimeHms&) const = default;
};

struct TimeText {
    char text[32];
    explicit TimeText(const TimeHms& time);  // "hh:mm:ss"
};

struct WindowKeys {
    u32 win = 0;  // the video window whose input is followed; without one, that in which the object lies
    void write(JsonWriter& writer) const;
};

constexpr u32 NUM_TRIGGER_LEVELS = 3;
const char* alarmLevelName(u32 level);  // 0: "minor"

void writeTriggerJson(JsonWriter& writer, const char* name, const FaultTrigger& trigger);

struct AlarmKeys {
    FaultTrigger levels[NUM_TRIGGER_LEVELS];  // minor, major, critical
    void write(JsonWriter& writer) const;
};

struct IndexKeys {
    u32 index = 0;  // an LTC reader or a WSR source
    void write(JsonWriter& writer) const;
};

struct GlobalTimerKeys {
    u32 timer = 0;  // "gbl_timer_index" - 1
    void write(JsonWriter& writer) const;
};

struct SntpKeys {
    u32 timeMode = TIME_24_HOUR;
    TimeHms timeOffset, startTime, stopTime;
    bool ahead = false, autoReset = false;
    FaultTrigger startTrig, stopTrig, resetTrig;

    bool isTimer() const { return timeMode == TIME_COUNT_UP || timeMode == TIME_COUNT_DOWN; }
    void write(JsonWriter& writer) const;
};

struct UmdKeys {
    bool dynamic = false;  // the record is that of the window's input at the level protIdIdx, else protId
    u32 protIdIdx = 0;     // "prot_id_idx" - 1: 0 to 2
    u32 protId = 0;
    bool segGiven = false;
    u32 segId = 0;       // "seg_id" - 1: 0 to 2
    u32 tallyIndex = 0;  // from 1
    void write(JsonWriter& writer) const;
};

struct NameKeys {
    u32 nameMode = NAME_INPUT;
    char namesetId[64 + 1] = {};
    void write(JsonWriter& writer) const;
};

struct StatusKeys {
    u32 statusMode = 0;
    void write(JsonWriter& writer) const;
};

struct ChannelKeys {
    static constexpr u32 MAX_CHANNELS = 16;

    u32 channelCount = 0;
    u16 channels[MAX_CHANNELS] = {};
    void write(JsonWriter& writer) const;
};

struct LabelledChannelKeys : ChannelKeys {
    struct Caption {
        static constexpr u32 MAX_LENGTH = 8;
        u32 length, text[MAX_LENGTH];
    };

    bool hasLabels = false;
    Caption labels[MAX_CHANNELS] = {};
    void write(JsonWriter& writer) const;
};

struct SurSoundKeys {
    u32 dataSrc = DATA_SRC_CHANNELS;
    u32 ssMode = 0;
    void write(JsonWriter& writer) const;
};

struct DolbyKeys {
    u32 fields = 0;  // a bit for each
    void write(JsonWriter& writer) const;
};

// clang-format off
struct DriverParams : WindowKeys, AlarmKeys, IndexKeys, GlobalTimerKeys, SntpKeys, UmdKeys, NameKeys,
                      StatusKeys, LabelledChannelKeys, SurSoundKeys, DolbyKeys {};
// clang-format on

// ---- What the drivers keep

// Of the alarm lists, the audio faults: a bit for each.
struct AudioAlarmKeys {
    u32 modes[NUM_TRIGGER_LEVELS] = {}, masks[NUM_TRIGGER_LEVELS] = {};

    AudioAlarmKeys() = default;
    explicit AudioAlarmKeys(const AlarmKeys& alarms);
    void write(JsonWriter& writer) const;
};

struct LtcKeys : IndexKeys {
    LtcKeys() = default;
    explicit LtcKeys(const IndexKeys& keys) : IndexKeys(keys) {}
    void write(JsonWriter& writer) const;
};

template <class... Keys>
struct DriverSettings : Keys... {
    DriverSettings() = default;
    explicit DriverSettings([[maybe_unused]] const DriverParams& params) : Keys(params)... {}
    void write([[maybe_unused]] JsonWriter& writer) const { (Keys::write(writer), ...); }
};

using SysTimeSettings = DriverSettings<>;
using GlobalTimeSettings = DriverSettings<GlobalTimerKeys>;
using LtcTimeSettings = DriverSettings<LtcKeys>;
using SntpTimeSettings = DriverSettings<SntpKeys>;
using UmdDataSettings = DriverSettings<WindowKeys, UmdKeys, AlarmKeys>;
using InputNameSettings = DriverSettings<WindowKeys, NameKeys, AlarmKeys>;
using TriggerSettings = DriverSettings<WindowKeys, AlarmKeys>;
using StatusSettings = DriverSettings<WindowKeys, StatusKeys>;
using LevelBarDemoSettings = DriverSettings<ChannelKeys>;
using LevelBarPlinkSettings = DriverSettings<WindowKeys, AudioAlarmKeys, LabelledChannelKeys>;
using LevelBarWsrSettings = DriverSettings<IndexKeys, LabelledChannelKeys>;
using SurSoundSettings = DriverSettings<WindowKeys, SurSoundKeys, ChannelKeys>;
using DolbyMetadataSettings = DriverSettings<WindowKeys, DolbyKeys>;

}  // namespace mv

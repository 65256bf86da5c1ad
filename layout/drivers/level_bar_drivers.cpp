// What moves level bars: a pattern for demonstrations, the sound of an input, or the monitoring data server.
#include "layout/drivers/audio_levels.h"
#include "layout/drivers/pooled_driver.h"
#include "layout/objects/meters/level_bar.h"
#include "lib/util/geometry/anim_curve.h"
#include "lib/util/text.h"
#include "libmv/protocols/wsr_data.h"

namespace mv {

namespace {

// The demo arrays have this size so that step() can index them with any bar that a meter may have.
constexpr u32 MAX_BARS = LevelBar::MAX_CHANNELS;

// Sets up the bars whenever it gets settings. They are numbered by their channels, or else by their places.
template <driver_type_t DRIVER, class Settings>
struct BarBinding : Binding<DRIVER, Settings> {
    // The result can be null, so callers test it before they touch a bar.
    LevelBar* bars() const { return objectAs<LevelBar>(this->node); }

    void change(const Settings&) { start(); }
    void start() {
        if (!bars()) return;
        bars()->setChannels(this->settings.channelCount);
        for (u32 i = 0; i < this->settings.channelCount; ++i) nameBar(i, this->settings);
    }

    // The type of the settings picks the overload. Settings with LabelledChannelKeys match the one
    // below more closely, so only the demo bars, which have plain ChannelKeys, are numbered by
    // place.
    void nameBar(u32 i, const ChannelKeys&) { bars()->setChannelName(i, number_text(i + 1)); }
    void nameBar(u32 i, const LabelledChannelKeys& keys) {
        // Given labels replace the numbers. Otherwise channel 4, counted from 0, is shown as "5".
        if (keys.hasLabels)
            bars()->setChannelNameUtf32(i, keys.labels[i].text, keys.labels[i].length);
        else
            bars()->setChannelName(i, number_text(keys.channels[i] + 1));
    }
};

struct LevelBarDemoBinding final : BarBinding<DRIVER_LVL_BAR_DEMO, LevelBarDemoSettings> {
    // These statics are shared by all demo bindings, so bar i moves alike in every meter. Only
    // beginPass changes them after initDriver; step() just reads them.
    static inline u32 lastTick;
    static inline float demoLevels[MAX_BARS];
    static inline bool rising[MAX_BARS];

    static void initDriver() {
        lastTick = u32(timebase_ms());
        for (u32 i = 0; i < MAX_BARS; ++i) {
            // The start levels repeat 0, 0.2, 0.4, 0.6 and 0.8, so neighbouring bars are out of
            // step.
            demoLevels[i] = 0.2f * float(i % 5);
            rising[i] = true;
        }
    }

    static void advance() {
        for (u32 i = 0; i < MAX_BARS; ++i) {
            demoLevels[i] += rising[i] ? 0.02f : -0.02f;
            // Turning at about 0.9 leaves room for the peak, which step() draws 0.1 higher. A
            // sweep from 0 takes some 45 ticks of 35 ms, about 1.6 seconds.
            if (demoLevels[i] >= 0.9f) rising[i] = false;
            if (demoLevels[i] <= 0) rising[i] = true;
        }
    }

    static void beginPass(u32) {
        constexpr u32 TICK_MS = 35;
        // The speed depends on elapsed time, not on the number of passes. After 80 ms there are
        // two ticks, and lastTick moves by 70, so the remaining 10 ms count towards the next one.
        // The unsigned difference stays right when the millisecond counter wraps.
        const u32 ticks = (u32(timebase_ms()) - lastTick) / TICK_MS;
        lastTick += ticks * TICK_MS;
        for (u32 n = 0; n < ticks; ++n) advance();
    }

    void step() {
        LevelBar* const meter = bars();
        for (u32 i = 0; meter && i < meter->getChannels(); ++i)
            meter->setLevel(i, demoLevels[i], demoLevels[i] + 0.1f);
    }

    void dump() const { kprintf("object: %d\n", node->id); }
};

struct LevelBarPlinkBinding final : BarBinding<DRIVER_LVL_BAR_PLINK, LevelBarPlinkSettings> {
    // Any fault of a list will do, whatever its mode.
    u32 stateOf(u32 faults) const {
        // The search runs from critical down to minor, so a fault listed in several levels gives
        // the most severe one.
        for (u32 level = NUM_TRIGGER_LEVELS; level-- > 0;)
            if (faults & settings.masks[level]) return level;
        return LevelBar::STATE_NONE;
    }

    void step() {
        LevelBar* const meter = bars();
        const input_status_t* const status = inputStatus();
        for (u32 i = 0; meter && i < settings.channelCount; ++i) {
            // The bar's place i and the channel it shows are different numbers: bar 0 may show
            // channel 6.
            const u32 channel = settings.channels[i];
            // Without a status record the bar gets default values and no alarm state, so it does
            // not keep the last sound it had.
            const MeterValues sound = status ? embeddedLevels(*status, channel) : MeterValues();
            meter->setLevel(i, sound.level, sound.peak);
            meter->setThresholds(i, sound.warn, sound.err);
            meter->setChannelState(i, status ? stateOf(audioFaults(*status, channel)) : LevelBar::STATE_NONE);
        }
    }

    void dump() const {
        kprintf("object:       %d\n", node->id);
        kprintf("source:       %d\n", settings.win);
        kprintf("num channels: %d\n", settings.channelCount);
    }
};

// No layout can ask for the fields' flags, so these bars have no alarms.
struct LevelBarWsrBinding final : BarBinding<DRIVER_LVL_BAR_WSR, LevelBarWsrSettings> {
    // One copy serves all WSR bars of a pass, so they show the same set of values. It is not
    // refreshed while there are no bindings.
    static inline WsrTable values;

    static void beginPass(u32 bindings) {
        if (bindings > 0) wsr_data_copy(values);
    }

    void step() {
        // The values count downwards from full level: an attenuation of 0 gives height 1, and
        // WSR_SILENCE gives 0.
        const auto height = [](u8 attenuation) { return float(WSR_SILENCE - attenuation) / WSR_SILENCE; };
        LevelBar* const meter = bars();
        for (u32 i = 0; meter && i < settings.channelCount; ++i) {
            // Both numbers come from the layout and may be anything, so they are checked before
            // they form a key into the table.
            const u32 source = settings.index, field = settings.channels[i];
            const WsrValue value = source < WSR_MAX_SOURCES && field < WSR_CHANNELS
                                       ? values[wsr_field_key(source, field)]
                                       : WsrValue();
            meter->setLevel(i, height(value.rms), height(value.peak));
            meter->setChannelState(i, LevelBar::STATE_NONE);
        }
    }

    void dump() const { kprintf("object:    %d\nnum chans: %d\n", node->id, settings.channelCount); }
};

// With constinit, a pool that needed code to run at start-up would not compile.
constinit PooledDriver<LevelBarDemoBinding, 64> demo("level_bar");
constinit PooledDriver<LevelBarPlinkBinding, 256> plink("level_bar_plink");
constinit PooledDriver<LevelBarWsrBinding, 128> wsr("level_bar_wsr");

}  // namespace

// The bindings and pools are local to this file; other code reaches them through these DataDriver
// pointers.
DataDriver* const levelBarDemoDriver = &demo;
DataDriver* const levelBarPlinkDriver = &plink;
DataDriver* const levelBarWsrDriver = &wsr;

}  // namespace mv

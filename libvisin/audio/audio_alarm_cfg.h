// What the FPGA's audio monitor watches an input for, and what it has found. `init` comes first; the
// management then changes the settings, and the audio meter thread alone polls. A channel or pair out of
// range is ignored.
#pragma once
#include <optional>

#include "libvisin/audio/audio_meters.h"

namespace mv {

struct audmon_setting;

class AudioAlarmCfg {
  public:
    void init(u32 input);

    // Only what changes is written to the monitor. Durations are in its own units, phases in degrees.
    void setSilenceThreshold(u32 channel, s32 dB);
    void setOverThreshold(u32 channel, s32 dB);
    void setSilenceDuration(u32 channel, u32 duration);
    void setSamePhaseThreshold(u32 pair, float phase);
    void setSamePhaseDuration(u32 pair, u32 duration);
    void setInvertedPhaseThreshold(u32 pair, float phase);
    void setInvertedPhaseDuration(u32 pair, u32 duration);
    void ignoredSettingA(u32, s32) {}
    void ignoredSettingB(u32, s32) {}

    void pollMeters();     // bars and flags; nothing changes when the monitor can't be read
    bool updateMeters();   // the bars alone, of the selected input; false: not read
    void resetChannels();  // no bars and no flags, for an input without video
    void clearFlags() { _flags = {}; }

    bool channelFlagA(u32 channel) const { return channel < AUDIO_CHANNELS && _flags.tooLoud[channel]; }
    bool channelFlagB(u32 channel) const { return channel < AUDIO_CHANNELS && _flags.tooQuiet[channel]; }
    bool pairFlagA(u32 pair) const { return pair < AUDIO_PAIRS && _flags.pairA[pair]; }  // nothing sets these
    bool pairFlagB(u32 pair) const { return pair < AUDIO_PAIRS && _flags.pairB[pair]; }

  private:
    struct Flags {
        bool tooLoud[AUDIO_CHANNELS], tooQuiet[AUDIO_CHANNELS];
        bool pairA[AUDIO_PAIRS], pairB[AUDIO_PAIRS];
    };

    template <class T, u32 N>
    void set(std::optional<T> (&stored)[N], u32 n, T value, const audmon_setting& setting, u32 converted);

    // Empty until written.
    std::optional<s32> _silenceThreshold[AUDIO_CHANNELS], _overThreshold[AUDIO_CHANNELS];
    std::optional<u32> _silenceDuration[AUDIO_CHANNELS];
    std::optional<float> _samePhaseThreshold[AUDIO_PAIRS], _invertedPhaseThreshold[AUDIO_PAIRS];
    std::optional<u32> _samePhaseDuration[AUDIO_PAIRS], _invertedPhaseDuration[AUDIO_PAIRS];
    Flags _flags = {};
    u32 _input = 0;
};

AudioAlarmCfg* audio_alarm_cfg_for_input(u32 input);  // null when the card doesn't have it

// The level of an energy, which is finite for silence too, and its bar: -60 dB is the bottom, 0 dB the top.
double audmon_db(double energy);
u16 audmon_bar_position(s32 dB);

}  // namespace mv

// The sound of one monitored input: its settings, the values that the polls feed in, and its part of the
// status packet. `init` comes first. Any thread may then set and read single values; an index out of range
// changes nothing and reads 0.
#pragma once
#include "libvisin/audio/audio_hw.h"
#include "libvisin/audio/level_bars.h"

namespace mv::visin {

// The initialisers are the defaults that loadDefaults restores by assigning an empty object.
struct AudioSettings {
    u32 sourceType = AUDIO_EMBEDDED;
    u32 embGroup[AUDIO_GROUPS] = {0, 1, 2, 3};
    s32 channelTableA[8] = {}, channelTableB[8] = {0, -1, -1, -1, -1, -1, -1, -1};
    u32 procGroups = 1;
    s32 dolbyEPair = -1;            // the pair that carries Dolby E, if any
    s32 dolbyEGroup[2] = {-1, -1};  // groups whose bars show the decoded channels
    AudioDisplay digital = {.warnRegion = -20, .errorRegion = -6, .ppmType = PPM_DIGITAL};
    AudioDisplay analog = {.warnRegion = 4, .errorRegion = 16, .ppmType = PPM_ANALOG};
    // Four bits, as its setter masks with 15; the default sets only bit 2.
    u32 loudnessGroupSel = 4;
    s32 loudnessAudType[2] = {26, 26};
    s32 loudnessIntWinLen = 5;
    s32 loudnessParam[2] = {8, 8};
};

// Base of the monitored inputs; a subclass supplies at least isAudioPresent. Settings and live
// values are stored through change, which also raises _settingsChanged, or through put, which
// doesn't. The detector calls store nothing and go straight to the hardware object, so they need
// init first.
class AudioInput {
  public:
    static constexpr u32 NON_PCM_DOLBY_E = 12;  // see audio_data_type_text
    static constexpr s32 NO_LOUDNESS = -99;

    virtual void init(u32 input, IAudioHw* hw);
    void loadDefaults();
    // Where this is false, the alarm polling empties the channel's bars and drops its flags.
    virtual bool isAudioPresent(u32 channel) const = 0;

    void updateStatusPkt(input_status_t* pkt) const;
    void updateStatusPktDolby(input_status_t* pkt) const;  // a part of the former

    u32 getInputNumber() const { return _input; }
    const AudioSettings& settings() const { return _settings; }
    bool isSettingsChanged() const { return _settingsChanged; }
    // Lets a caller raise the mark without changing a setting.
    void setSettingsChanged() { _settingsChanged = true; }

    // ---- Where the sound comes from
    void setSourceType(u32 type);
    virtual void setEmbGroup(u32 n, u32 group);
    int setProcGroups(u32 count);  // returns 1
    // Both tables are stored with put, so writing them does not raise _settingsChanged.
    void setChannelTableA(u32 n, s32 value) { put(_settings.channelTableA, n, value); }
    void setChannelTableB(u32 n, s32 value) { put(_settings.channelTableB, n, value); }
    virtual void setDolbyEMap();
    virtual void setDolbyEPair(s32 pair);
    // n is 0 or 1, and other values are ignored. A group of -1 means none. Choosing a different
    // group first clears the decoded values left in it.
    void setDolbyEChannelOverride(u32 n, s32 group);
    void setDolbyEProgramConfig(u32 config);

    // ---- How it is shown. Analog sources have settings of their own.
    void setWarnRegion(s32 dB, u32 sourceType);
    // Only the settings that sourceType selects are changed. Unlike the warning level, this one is
    // not passed to the hardware object.
    void setErrorRegion(s32 dB, u32 sourceType) { change(display(sourceType).errorRegion, dB); }
    void setLevelBarParam(s32 value, u32 sourceType) { change(display(sourceType).levelBarParam, value); }
    void setLevelBarType(u32 type, u32 sourceType) { change(display(sourceType).levelBarType, type); }
    void setPpmType(u32 type, u32 sourceType) { change(display(sourceType).ppmType, type); }
    void setPhaseBarType(u32 type, u32 sourceType) { change(display(sourceType).phaseBarType, type); }
    s32 getWarnRegion(u32 sourceType) const { return display(sourceType).warnRegion; }
    s32 getErrorRegion(u32 sourceType) const { return display(sourceType).errorRegion; }
    s32 getLevelBarParam(u32 sourceType) const { return display(sourceType).levelBarParam; }
    u32 getLevelBarType(u32 sourceType) const { return display(sourceType).levelBarType; }
    u32 getPpmType(u32 sourceType) const { return display(sourceType).ppmType; }
    u32 getPhaseBarType(u32 sourceType) const { return display(sourceType).phaseBarType; }

    // ---- Bar positions. In spite of the names the first is shown as the level, the second as the peak.
    void setChannelPeak(u16 value, u32 channel) { change(_live.channelBarA, channel, value); }
    // Positions run from 0 to 65535, as audmon_bar_position gives them. Each write raises
    // _settingsChanged, even when the bar hasn't moved.
    void setChannelRms(u16 value, u32 channel) { change(_live.channelBarB, channel, value); }
    u16 getChannelPeak(u32 channel) const { return get(_live.channelBarA, channel); }
    u16 getChannelRms(u32 channel) const { return get(_live.channelBarB, channel); }

    // ---- Loudness. There are two meters and 16 programmes.
    virtual void setLoudnessGroupSel(u32 groups) { change(_settings.loudnessGroupSel, groups & 15); }
    // Short for meter 0; the other meter is reached through setAudioGroupType.
    void setLoudnessAudType(s32 type) { setAudioGroupType(type, 0); }
    void setAudioGroupType(s32 type, u32 meter);
    void setLoudnessIntWinLen(s32 length);
    // Raises _settingsChanged but not loudnessChanged, unlike the window length and the group
    // type.
    void setLoudnessParam(s32 value, u32 which) { change(_settings.loudnessParam, which, value); }
    // Goes through change, so clearing the mark also raises _settingsChanged.
    void setLoudnessChanged(bool changed) { change(_live.loudnessChanged, changed); }
    // A measured value stored with put, so it doesn't count as a changed setting.
    void setLoudnessEnergy(u32 channel, s32 energy) { put(_loudnessEnergy, channel, energy); }
    void setProgramOver(u32 n, bool over) { change(_live.programOver, n, over); }
    void setProgramSilent(u32 n, bool silent) { change(_live.programSilent, n, silent); }
    u32 getLoudnessGroupSel() const { return _settings.loudnessGroupSel; }
    s32 getLoudnessAudType() const { return getAudioGroupType(0); }
    s32 getAudioGroupType(u32 meter) const { return get(_settings.loudnessAudType, meter); }
    s32 getLoudnessIntWinLen() const { return _settings.loudnessIntWinLen; }
    s32 getLoudnessParam(u32 which) const { return get(_settings.loudnessParam, which); }
    bool isLoudnessChanged() const { return _live.loudnessChanged; }
    s32 getLoudnessEnergy(u32 channel) const { return get(_loudnessEnergy, channel); }
    bool isProgramOver(u32 n) const { return get(_live.programOver, n); }
    bool isProgramSilent(u32 n) const { return get(_live.programSilent, n); }

    // ---- Coded sound in a pair
    void setNonPcmStatus(u32 pair, bool present, u32 type);
    // A pair out of range reads as type 0, not present and not changed, because get returns an
    // empty status.
    u32 getNonPcmType(u32 pair) const { return get(_nonPcm, pair).type; }
    bool isNonPcmPresent(u32 pair) const { return get(_nonPcm, pair).present; }
    bool isNonPcmChanged(u32 pair) const { return get(_nonPcm, pair).changed; }
    // The only way to drop the mark short of init, as setNonPcmStatus carries it over.
    void clearNonPcmChanged(u32 pair);

    // ---- The detectors of the audio hardware object
    void setLevelDuration(u32 channel, u32 ms) { _hw->setLevelDuration(_input, channel, ms); }
    // The detector setters test no range and keep no copy. A hardware object that doesn't override
    // the call ignores it.
    void setLowLevel(u32 channel, s32 dB) { _hw->setLowLevel(_input, channel, dB); }
    void setHighLevel(u32 channel, s32 dB) { _hw->setHighLevel(_input, channel, dB); }
    void setOverDuration(u32 channel, u32 ms) { _hw->setOverDuration(_input, channel, ms); }
    void setOverHold(u32 channel, u32 ms) { _hw->setOverHold(_input, channel, ms); }
    void setOverLevel(u32 channel, s32 dB) { _hw->setOverLevel(_input, channel, dB); }
    void setOverRatio(u32 channel, u32 percent) { _hw->setOverRatio(_input, channel, percent); }
    // Asks the hardware object, whose default answer is 0, so what was set need not be read back.
    u32 getOverRatio(u32 channel) const { return _hw->getOverRatio(_input, channel); }
    void setPairDurationA(u32 pair, u32 ms) { _hw->setPairDurationA(_input, pair, ms); }
    void setPairRatioA(u32 pair, u32 percent) { _hw->setPairRatioA(_input, pair, percent); }
    void setPairDurationB(u32 pair, u32 ms) { _hw->setPairDurationB(_input, pair, ms); }
    void setPairRatioB(u32 pair, u32 percent) { _hw->setPairRatioB(_input, pair, percent); }
    // The hardware object answers with an int, and anything but 0 reads as true.
    bool isLevelLow(u32 channel) const { return _hw->isLevelLow(_input, channel); }
    bool isChannelOver(u32 channel) const { return _hw->isChannelOver(_input, channel); }
    bool isPairFaultA(u32 pair) const { return _hw->isPairFaultA(_input, pair); }
    bool isPairFaultB(u32 pair) const { return _hw->isPairFaultB(_input, pair); }

  protected:
    // Protected and not virtual, so an input can't be deleted through a pointer to this class.
    ~AudioInput() = default;

  private:
    // Reset together with the settings by loadDefaults. The program arrays have one entry per
    // programme, which are as many as the channels.
    struct LiveValues {
        u16 channelBarA[AUDIO_CHANNELS] = {}, channelBarB[AUDIO_CHANNELS] = {};
        bool programSilent[AUDIO_CHANNELS] = {}, programOver[AUDIO_CHANNELS] = {};
        bool loudnessChanged = false;  // the loudness poll has yet to see the settings
    };
    // Held outside LiveValues, so loading the defaults doesn't forget what a pair carries.
    struct NonPcmStatus {
        u32 type;
        bool present, changed;
    };

    // Returns a copy, or a zero value when n is out of range, so callers needn't test the index.
    template <class T, u32 N>
    static T get(const T (&values)[N], u32 n) {
        return n < N ? values[n] : T{};
    }
    // For values that are not to raise _settingsChanged. An index out of range is ignored.
    template <class T, u32 N>
    static void put(T (&values)[N], u32 n, T value) {
        if (n < N) values[n] = value;
    }
    // Raises the mark even when the value is the same as before.
    template <class T>
    void change(T& place, T value) {
        place = value;
        _settingsChanged = true;
    }
    // An index out of range leaves both the array and the mark alone.
    template <class T, u32 N>
    void change(T (&values)[N], u32 n, T value) {
        if (n < N) change(values[n], value);
    }

    // Every type but AUDIO_ANALOG shares the digital settings.
    AudioDisplay& display(u32 type) { return type == AUDIO_ANALOG ? _settings.analog : _settings.digital; }
    // Casting const away changes nothing here, as the other overload only picks a member.
    const AudioDisplay& display(u32 type) const { return const_cast<AudioInput*>(this)->display(type); }
    LevelBarStyle barStyle() const { return {_settings.sourceType, display(_settings.sourceType)}; }
    void clearGroup(u32 group);
    void updatePairStatus(u32 pair, audio_meter_status_t& meter, audio_phase_status_t& phase) const;

    bool _initialized = false, _settingsChanged = false;
    u32 _input = 0;
    // Null until init, and not owned: nothing here deletes it.
    IAudioHw* _hw = nullptr;
    // Set up by init and held while loadDefaults replaces the settings and live values.
    kmutex_t _lock = {};
    AudioSettings _settings;
    LiveValues _live;
    s32 _loudnessEnergy[AUDIO_CHANNELS] = {};
    NonPcmStatus _nonPcm[AUDIO_PAIRS] = {};
};

}  // namespace mv::visin

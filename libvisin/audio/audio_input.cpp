/*
 * Stores an input's settings, marks them as changed and passes those that concern the hardware on
 * to the IAudioHw object from init. That object must be set before such a setter is called.
 * Coded-sound status is kept apart from the settings, with a change mark that lasts until it is
 * cleared.
 */
#include "libvisin/audio/audio_input.h"

#include "zyk/kprintf.h"

namespace mv::visin {

void AudioInput::init(u32 input, IAudioHw* hw) {
    _input = input;
    _hw = hw;
    // Needed before loadDefaults, which takes this lock.
    mutex_init(&_lock);
    loadDefaults();
    for (NonPcmStatus& pair : _nonPcm) pair = {};
    for (s32& energy : _loudnessEnergy) energy = 0;
    _initialized = true;
}

// Only the stored values are reset; the hardware object is not told. Coded-sound status and
// loudness energies stay.
void AudioInput::loadDefaults() {
    mutex_guard guard(&_lock);
    _settings = {};
    _live = {};
    _settingsChanged = true;
}

void AudioInput::setSourceType(u32 type) {
    change(_settings.sourceType, type);
    _hw->setSourceType(_input, type);
}

void AudioInput::setEmbGroup(u32 n, u32 group) {
    change(_settings.embGroup, n, group);
    _hw->setEmbGroup(_input, n, group);
}

int AudioInput::setProcGroups(u32 count) {
    change(_settings.procGroups, count);
    _hw->setProcGroups(_input, count);
    return 1;
}

void AudioInput::setDolbyEMap() { puts("AudioInput::setDolbyEMap deprecated, call in subclass "); }

void AudioInput::setDolbyEPair(s32 pair) {
    change(_settings.dolbyEPair, pair);
    _hw->setDolbyEPair(_input, pair);
}

void AudioInput::setDolbyEChannelOverride(u32 n, s32 group) {
    if (n > 1) return;
    // Compared before the new group is stored. A group of -1 becomes a huge u32, which clearGroup
    // ignores.
    if (group != _settings.dolbyEGroup[n]) clearGroup(u32(group));
    change(_settings.dolbyEGroup[n], group);
    _hw->setDolbyEGroup(_input, n, group);
}

// It still has what was decoded when it was last chosen.
void AudioInput::clearGroup(u32 group) {
    if (group >= AUDIO_GROUPS) return;
    // Group 2 covers channels 8 to 11. The remainder picks the channel's half of its pair meter.
    for (const u32 channel : {0, 1, 2, 3}) {
        AudioPairMeter& meter = *_hw->channelMeter(_input, 4 * group + channel);
        const mutex_guard guard(&meter.lock);
        clear_decoded(meter, channel % 2);
    }
}

void AudioInput::setDolbyEProgramConfig(u32 config) {
    for (u32 pair = 0; pair < DOLBY_E_PAIRS; ++pair)
        if (DolbyEDecoderLevels* levels = dolby_e_decoder_levels(_input, pair))
            levels->programConfig = config;
}

void AudioInput::setWarnRegion(s32 dB, u32 sourceType) {
    const bool analog = has_analog_reference(sourceType);
    change((analog ? _settings.analog : _settings.digital).warnRegion, dB);
    // Only an analog warning level also serves the hardware, as its reference.
    if (analog) _hw->setAnalogReference(_input, AUDIO_ANALOG, dB);
}

void AudioInput::setAudioGroupType(s32 type, u32 meter) {
    if (meter > 1) return;
    _settings.loudnessAudType[meter] = type;
    setLoudnessChanged(true);
}

void AudioInput::setLoudnessIntWinLen(s32 length) {
    _settings.loudnessIntWinLen = length;
    setLoudnessChanged(true);
}

void AudioInput::setNonPcmStatus(u32 pair, bool present, u32 type) {
    constexpr u32 PCM = 1;  // types above it are coded, and only they count as a change
    const u32 before = getNonPcmType(pair);
    if (type == before && present == isNonPcmPresent(pair)) return;
    // An earlier mark is carried over. Going from type 0 to 1 sets none, while 1 to 12 and 12 to 1
    // both do.
    const bool changed = isNonPcmChanged(pair) || type > PCM || before > PCM;
    put(_nonPcm, pair, {.type = type, .present = present, .changed = changed});
}

void AudioInput::clearNonPcmChanged(u32 pair) {
    if (pair < AUDIO_PAIRS) _nonPcm[pair].changed = false;
}

}  // namespace mv::visin

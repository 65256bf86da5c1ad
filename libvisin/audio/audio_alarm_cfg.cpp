/*
 * Keeps one input's alarm settings in step with the audio monitor and turns the monitor's readings
 * into bars and flags. The setters convert decibels and degrees to register values and write them
 * through a common helper. Polling selects the input, passes its bars to the AudioInput and keeps
 * the flags here.
 */
#include "libvisin/audio/audio_alarm_cfg.h"

#include <cmath>

#include "lib/util/number.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/input_objects.h"
#include "sw/sdi/audio_hardware.h"
#include "sw/sdi/visin_counts.h"

namespace mv {

// The objects are static, so the pointer stays valid and the caller doesn't own it. They still
// need init.
AudioAlarmCfg* audio_alarm_cfg_for_input(u32 input) {
    static constinit AudioAlarmCfg configurations[MAX_VID_INPUTS];
    return input < visinit_num_video_inputs() ? &configurations[input] : nullptr;
}

// ---- Settings

// Just below the level, so that a tone of exactly that level is over, and is not silent.
static u32 level_register(s32 dB) { return to_integer<u16>(std::pow(10, (dB - 0.02) / 20) * 32767); }
// 27 degrees are 64 units, so 180 degrees are about 426.7.
static double phase_units(double degrees) { return degrees * 64 / 27; }

// The range is tested before stored[n] is read. An empty optional equals no value, so the first
// write reaches the monitor whatever the value is.
template <class T, u32 N>
void AudioAlarmCfg::set(std::optional<T> (&stored)[N], u32 n, T value, const audmon_setting& setting,
                        u32 converted) {
    if (n >= N || stored[n] == value) return;
    stored[n] = value;
    setting(_input, n, converted);
}

// -60 dB gives about 32.7 of 32767. At -100 dB the result is 0.33, which becomes 0 and is raised
// to 1.
void AudioAlarmCfg::setSilenceThreshold(u32 channel, s32 dB) {
    set(_silenceThreshold, channel, dB, hw_set_audmon_silence_threshold,
        max(level_register(dB), 1u));  // no sample is below 0
}
void AudioAlarmCfg::setOverThreshold(u32 channel, s32 dB) {
    set(_overThreshold, channel, dB, hw_set_audmon_over_threshold, level_register(dB));
}
void AudioAlarmCfg::setSilenceDuration(u32 channel, u32 duration) {
    set(_silenceDuration, channel, duration, hw_set_audmon_silence_duration, duration);
}
// Counted down from 256: 0.9 degrees is 2.13 units, leaving 253.87 before conversion.
void AudioAlarmCfg::setSamePhaseThreshold(u32 pair, float phase) {
    set(_samePhaseThreshold, pair, phase, hw_set_audmon_samephase_threshold,
        to_integer<u32>(256 - phase_units(phase)));
}
void AudioAlarmCfg::setSamePhaseDuration(u32 pair, u32 duration) {
    set(_samePhaseDuration, pair, duration, hw_set_audmon_samephase_duration, duration);
}
void AudioAlarmCfg::setInvertedPhaseThreshold(u32 pair, float phase) {
    set(_invertedPhaseThreshold, pair, phase, hw_set_audmon_invertedphase_threshold,
        to_integer<u32>(phase_units(180 - phase)));
}
void AudioAlarmCfg::setInvertedPhaseDuration(u32 pair, u32 duration) {
    set(_invertedPhaseDuration, pair, duration, hw_set_audmon_invertedphase_duration, duration);
}

void AudioAlarmCfg::init(u32 input) {
    constexpr u32 COMMON = 12'000, DURATION = 10;
    // Set before the setters run, as each passes it to the monitor.
    _input = input;
    hw_set_audmon_common(COMMON);
    for (u32 channel = 0; channel < AUDIO_CHANNELS; ++channel) {
        setSilenceThreshold(channel, -60);
        setSilenceDuration(channel, DURATION);
        setOverThreshold(channel, 0);
    }
    for (u32 pair = 0; pair < AUDIO_PAIRS; ++pair) {
        setSamePhaseThreshold(pair, 0.9f);
        setSamePhaseDuration(pair, DURATION);
        setInvertedPhaseThreshold(pair, 0.1f);
        setInvertedPhaseDuration(pair, DURATION);
    }
}

// ---- Readings

double audmon_db(double energy) { return 10 * std::log10(energy + 1.4e-10) - 0.691; }

u16 audmon_bar_position(s32 dB) {
    constexpr s32 RANGE = 60;
    // Multiplied before dividing to keep the precision: -30 dB gives 30 * 65535 / 60 = 32767. The
    // largest product, 60 * 65535, still fits an s32.
    return u16((clamp(dB, -RANGE, 0) + RANGE) * 65535 / RANGE);
}

bool AudioAlarmCfg::updateMeters() {
    const auto bar = [](double energy) { return audmon_bar_position(s32(audmon_db(energy) + 0.5)); };
    visin::AudioInput& audio = audio_input_of(_input);
    audmon_values peak, rms;
    if (!hw_get_audmon_peak_rms_data(_input, peak, rms)) return false;
    // Crosswise: the packet's first bar is the level, its second the peak.
    for (u32 c = 0; c < AUDIO_CHANNELS; ++c) {
        const bool present = audio.isAudioPresent(c);
        // A raw level of 2^29 scales to energy 1, which is -0.69 dB, rounds to 0 and fills the
        // bar. The peak needs 2^30 for the same.
        audio.setChannelPeak(present ? bar(rms[c] * 0x1p-29) : 0, c);
        audio.setChannelRms(present ? bar(peak[c] * 0x1p-30) : 0, c);
    }
    return true;
}

void AudioAlarmCfg::pollMeters() {
    constexpr u32 SILENT = 1, SAMPLES = 1920, PERCENT_OVER = 10;
    // The input has to be selected before the status and meters are read.
    hw_set_audmon_src_addr(_input);
    audmon_values status, samplesOver;
    if (!hw_get_audmon_aud_status(_input, status, samplesOver) || !updateMeters()) return;
    const visin::AudioInput& audio = audio_input_of(_input);
    for (u32 c = 0; c < AUDIO_CHANNELS; ++c) {
        const bool present = audio.isAudioPresent(c);
        _flags.tooQuiet[c] = present && (status[c] & SILENT);
        // The division drops the fraction, so the flag needs more than a plain 10 percent: 211
        // samples give 10 and don't set it, 212 give 11 and do.
        _flags.tooLoud[c] = present && samplesOver[c] * 100 / SAMPLES > PERCENT_OVER;
    }
}

void AudioAlarmCfg::resetChannels() {
    visin::AudioInput& audio = audio_input_of(_input);
    for (u32 c = 0; c < AUDIO_CHANNELS; ++c) {
        audio.setChannelPeak(0, c);
        audio.setChannelRms(0, c);
    }
    clearFlags();
}

}  // namespace mv

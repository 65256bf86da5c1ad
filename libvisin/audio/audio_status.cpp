// An audio input's part of the status packet.
#include <assert.h>

#include "libvisin/audio/audio_input.h"

namespace mv::visin {

// The source type takes the lowest three bits and the bar type the next three, so both must stay
// below 8. PPM type 1, bar type 2 and source type 3 give 64 + 16 + 3 = 83.
static u16 mode_word(const LevelBarStyle& style) {
    return u16(style.display.ppmType << 6 | style.display.levelBarType << 3 | style.sourceType);
}

// The audio monitor's scale. Decoded bars and all marks lie on that too, whatever the PPM type.
static LevelBarStyle on_digital_scale(LevelBarStyle style) {
    if (style.sourceType != AUDIO_ANALOG) style.display.ppmType = PPM_DIGITAL;
    return style;
}

// Bars that the audio monitor has measured take the place of the meter's.
static void show_monitored(u32 levelBarType, u16 level, u16 peak, LevelBars& bars) {
    // The choice of bars mirrors computeLevelBars: A is the average unless peaks alone are shown,
    // and B is used for "both" alone. Other types leave the bars as they were.
    if (levelBarType == LEVEL_BAR_PEAK) bars.barA = peak;
    if (levelBarType == LEVEL_BAR_AVERAGE || levelBarType == LEVEL_BAR_BOTH) bars.barA = level;
    if (levelBarType == LEVEL_BAR_BOTH) bars.barB = peak;
}

void AudioInput::updatePairStatus(u32 pair, audio_meter_status_t& meter, audio_phase_status_t& phase) const {
    AudioPairMeter* record = _hw->pairMeter(_input, pair);
    // One copy under the meter's lock serves both channels and the phase bars, so they belong to
    // the same moment. Without a meter, all levels are zero.
    const AudioPairLevels levels = record ? record->copy() : AudioPairLevels{};
    // Two pairs make a group: pairs 2 and 3 belong to group 1.
    const s32 group = s32(pair / 2);
    const bool decoded = group == _settings.dolbyEGroup[0] || group == _settings.dolbyEGroup[1];

    const LevelBarStyle style = on_digital_scale(barStyle());

    // The mode word reports the style as set, while marks and bars below use the adjusted one.
    meter.mode = mode_word(barStyle());
    getScaleMarks(style, meter.scale);
    // The marks start from what the packet already holds, because computeLevelBars leaves them
    // alone when the style shows no bars.
    LevelBars bars = {0, 0, meter.errorMark, meter.warnMark};
    for (u32 k = 0; k < 2; ++k) {
        const u32 channel = 2 * pair + k;
        computeLevelBars(style, meter.scale, levels.rms[k].value, levels.peak[k], bars);
        // For a decoded group the meter's own bars stay; for the others the monitor's replace
        // them, after computeLevelBars has set the marks.
        if (!decoded)
            show_monitored(style.display.levelBarType, _live.channelBarA[channel], _live.channelBarB[channel],
                           bars);
        meter.barA[k] = bars.barA;
        meter.barB[k] = bars.barB;
    }
    meter.errorMark = bars.errorMark;
    meter.warnMark = bars.warnMark;

    phase.mode = u8(style.display.phaseBarType);
    computePhaseBars(style.display.phaseBarType, levels.phaseRatio, levels.level[0], levels.level[1],
                     phase.value);
}

void AudioInput::updateStatusPkt(input_status_t* pkt) const {
    assert(_initialized);
    for (u32 pair = 0; pair < AUDIO_PAIRS; ++pair) {
        updatePairStatus(pair, pkt->meters[pair], pkt->phases[pair]);
        pkt->nonPcmType[pair] = u8(_nonPcm[pair].type);
    }
    updateStatusPktDolby(pkt);
    const DolbyEDecoderLevels* decoder = dolby_e_decoder_levels(_input, 0);
    pkt->dolbyProgramConfig[0] = u8(decoder ? decoder->programConfig : NO_PROGRAM_CONFIG);
    // The sixteen values are split in two halves: entry 3 goes to loudness12[3] and entry 11 to
    // loudness34[3].
    for (u32 c = 0; c < 8; ++c) {
        pkt->loudness12[c] = s16(_loudnessEnergy[c]);
        pkt->loudness34[c] = s16(_loudnessEnergy[8 + c]);
    }
}

// Where a decoded channel is shown.
static u32 dolby_e_place(u32 programConfig, u32 channel) {
    // Indexed by decoded channel, giving the place: with configuration 0, channel 0 is shown at
    // place 4. Each table holds every place from 0 to 7 once, so with one configuration for all
    // pairs no bar is written twice or left out.
    static constexpr u8 five_one[8] = {4, 1, 0, 5, 3, 2, 6, 7}, seven_one[8] = {6, 1, 0, 7, 5, 2, 4, 3};
    if (programConfig == 0 || programConfig == 1 || programConfig == 11) return five_one[channel];
    if (programConfig == 22 || programConfig == 23) return seven_one[channel];
    return channel;
}

void AudioInput::updateStatusPktDolby(input_status_t* pkt) const {
    assert(_initialized);
    const LevelBarStyle style = on_digital_scale(barStyle());
    const bool active = getNonPcmType(u32(_settings.dolbyEPair)) == NON_PCM_DOLBY_E;
    dolby_meter_status_t& meter = pkt->dolbyMeters[0];
    meter.mode = mode_word(barStyle());
    meter.scale = DIGITAL_SCALE;

    // This meter keeps its marks in 8 bits, the shared structure in 16. Shifting up here and down
    // at the end returns a mark unchanged if no bars are shown: 0x5A becomes 0x5A00 and 0x5A
    // again.
    LevelBars bars = {0, 0, u16(meter.errorMark << 8), u16(meter.warnMark << 8)};
    for (u32 pair = 0; pair < DOLBY_E_PAIRS; ++pair) {
        DolbyEDecoderLevels* decoder = active ? dolby_e_decoder_levels(_input, pair) : nullptr;
        const DolbyELevels levels = decoder ? decoder->copy() : DolbyELevels{};
        for (u32 k = 0; k < 2; ++k) {
            // Computed even without a decoder, since the marks come from here too. The default
            // configuration then leaves the places in order, and all eight bars are set to zero.
            computeLevelBars(style, meter.scale, levels.rms[k].value, levels.peak[k], bars);
            const u32 place = dolby_e_place(levels.programConfig, 2 * pair + k);
            meter.barA[place] = decoder ? u8(bars.barA >> 8) : 0;
            meter.barB[place] = decoder ? u8(bars.barB >> 8) : 0;
        }
    }
    meter.errorMark = u8(bars.errorMark >> 8);
    meter.warnMark = u8(bars.warnMark >> 8);
}

}  // namespace mv::visin

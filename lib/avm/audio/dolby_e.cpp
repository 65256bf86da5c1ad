#include "lib/avm/audio/dolby_e.h"

#include <cmath>

#include "lib/util/number.h"
#include "libvisin/audio/audio_input.h"
#include "libvisin/audio/card_audio_hw.h"
#include "libvisin/input_objects.h"
#include "sw/sdi/visin/audio.h"

namespace mv {
namespace {

using namespace visin;

enum Word : u32 { PROGRAM_CONFIG = 0, PEAKS = 1, RMS_VALUES = 9 };

u32 linear_level(u32 word) {
    constexpr u32 FULL_SCALE = 960;
    constexpr double DB_A_STEP = 0.094;
    return u32(0xFFFF * std::pow(10, (double(min(word, FULL_SCALE)) - FULL_SCALE) * DB_A_STEP / 20));
}

// Calls `use(meter, channel of the meter, decoded channel)` wherever a decoded channel is shown.
template <class Use>
void for_each_meter(u32 input, Use use) {
    const auto both_channels = [&](auto* meter, u32 pair) {
        const mutex_guard guard(&meter->lock);
        for (const u32 k : {0, 1}) use(*meter, k, 2 * pair + k);
    };
    for (u32 pair = 0; pair < DOLBY_E_PAIRS; ++pair) {
        both_channels(dolby_e_decoder_levels(input, pair), pair);
        const u32 group = u32(audio_input_of(input).settings().dolbyEGroup[pair / 2]);
        if (group < AUDIO_GROUPS)
            both_channels(audio_hw_instance()->pairMeterOf(input, group, pair % 2), pair);
    }
}

void show_levels(u32 input, const u32* words) {
    audio_input_of(input).setDolbyEProgramConfig(min(words[PROGRAM_CONFIG], NO_PROGRAM_CONFIG));
    for_each_meter(input, [words](auto& meter, u32 k, u32 channel) {
        const u32 peak = linear_level(words[PEAKS + channel]);
        meter.peakHold[k].current = peak << 16;
        meter.peakHold[k].update();
        meter.peak[k] = max(peak, meter.peakHold[k].level);
        meter.rms[k].integrate(linear_level(words[RMS_VALUES + channel]));
    });
}

void clear_levels(u32 input) {
    audio_input_of(input).setDolbyEProgramConfig(NO_PROGRAM_CONFIG);
    for_each_meter(input, [](auto& meter, u32 k, u32) { clear_decoded(meter, k); });
}

}  // namespace

void dolby_e_state_init(dolby_e_state_t* state, u32 input) { *state = {input, Presence()}; }

void dolby_e_metadata_poll(dolby_e_state_t* state) {
    if (hw_is_dolby_avail(state->input)) {
        u32 words[DOLBY_METADATA_WORDS];
        if (hw_get_dolby_data(state->input, words)) {
            show_levels(state->input, words);
            state->metadata.seen();
        }
        hw_dolby_rd_done(state->input, false);
    }
    if (state->metadata.lapsed()) clear_levels(state->input);
}

void avm_audio_empty_init(dolby_e_state_t* state) {
    if (state->metadata.present()) clear_levels(state->input);
    state->metadata.forget();
}

}  // namespace mv

#include "lib/avm/audio/smpte337.h"

#include "libvisin/audio/audio_input.h"
#include "libvisin/input_objects.h"
#include "sw/sdi/visin/audio.h"
#include "sw/sdi/visin_counts.h"

namespace mv {
namespace {

using namespace visin;

// Types as audio_data_type_text counts them.
constexpr u32 NOTHING = 0, PCM = 1, RESERVED = 5;

u32 type_of_burst(u32 header) {
    static constexpr u8 known[][2] = {{0, 2},  {1, 3},   {2, 4},   {4, 6},   {5, 7},   {6, 8},  {8, 9},
                                      {9, 10}, {16, 15}, {27, 11}, {28, 12}, {29, 13}, {30, 14}};
    for (const auto& [sent, type] : known)
        if ((header & 31) == sent) return type;
    return RESERVED;
}

u32 selected_group[MAX_VID_INPUTS];

void select(u32 input, u32 group) { hw_set_aud_smpte337(input, selected_group[input] = group); }

}  // namespace

void smpte337_reset_all() {
    for (u32 input = 0; input < visinit_num_video_inputs(); ++input) smpte337_clear(input);
}

void smpte337_clear(u32 input) {
    for (u32 pair = 0; pair < AUDIO_PAIRS; ++pair)
        audio_input_of(input).setNonPcmStatus(pair, false, NOTHING);
    select(input, 0);
    hw_reset_aud_smpte337(input);
}

void smpte337_poll(u32 input) {
    AudioInput& audio = audio_input_of(input);
    const u32 group = selected_group[input];
    for (u32 n = 0; n < AUDIO_NUM_PAIRS_PER_GROUP; ++n) {
        const u32 pair = group * AUDIO_NUM_PAIRS_PER_GROUP + n;
        if (hw_is_aud_smpte337_pres(input, n)) {
            audio.setNonPcmStatus(pair, true, type_of_burst(hw_get_aud_smpte337_header(input, n)));
        } else {
            const bool sound = audio.isAudioPresent(2 * pair) || audio.isAudioPresent(2 * pair + 1);
            audio.setNonPcmStatus(pair, false, sound ? PCM : NOTHING);
        }
    }
    select(input, (group + 1) % AUDIO_GROUPS);
}

}  // namespace mv

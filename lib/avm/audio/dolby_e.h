// The levels of the eight channels in an input's Dolby E pair, which its receiver takes from the metadata.
// "ivisr_lp" polls them into the DolbyEDecoderLevels and into the meters of the groups that show them.
#pragma once
#include "lib/avm/presence.h"

namespace mv {

struct dolby_e_state_t {  // one for each input
    u32 input = 0;
    Presence metadata;
};

void dolby_e_state_init(dolby_e_state_t* state, u32 input);
void dolby_e_metadata_poll(dolby_e_state_t* state);  // the levels go after a second without metadata
void avm_audio_empty_init(dolby_e_state_t* state);   // they go now

}  // namespace mv

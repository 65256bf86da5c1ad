// The sound in an input's receiver: which channels are there, Dolby metadata, bursts of coded sound, and a
// port for loudness. Levels are in sw/sdi/audio_hardware.h. One thread at a time works on an input.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 AUDIO_NUM_GROUPS_SUPPORTED = 4, AUDIO_MAX_GROUPS_SELECT_PER_INPUT = 4;
constexpr u32 AUDIO_NUM_CHANS_PER_GROUP = 4, AUDIO_NUM_PAIRS_PER_GROUP = 2;
using visin_audgrp_t = u32;
using visin_audchan_t = u32;  // within its group

namespace visin {

bool hw_is_aud_pres(u32 src, visin_audgrp_t group, visin_audchan_t chan);
void hw_set_aud_deemb_grp(u32 src, u32 embedder, u32 grp);  // only checks: every group is always taken out

// ---- Dolby metadata: when it is available, get it, then hw_dolby_rd_done(src, false)
constexpr u32 DOLBY_METADATA_WORDS = 143;
void hw_set_dolby_e_pair(u32 src, u32 pair);
void hw_dolby_rd_enable(u32 src, bool enable);
bool hw_is_dolby_avail(u32 src);
[[nodiscard]] bool hw_get_dolby_data(u32 src, u32 (&words)[DOLBY_METADATA_WORDS]);  // false: nothing was read
void hw_dolby_rd_done(u32 src, bool done);

// ---- SMPTE 337 bursts, on the two pairs of one group
void hw_set_aud_smpte337(u32 src, u32 grp);
void hw_reset_aud_smpte337(u32 src);
bool hw_aud_smpte337_enable(u32 src);  // asks whether the detector is enabled
bool hw_is_aud_smpte337_pres(u32 src, u32 pair);
u32 hw_get_aud_smpte337_header(u32 src, u32 pair);

// ---- Loudness
u32 hw_get_amon_energy(u32 src, u32 chan);
void hw_set_amon_loudness(u32 src, u32 chan, u32 a, u32 b, u32 c);
void hw_set_amon_progam(u32 src, u32 chan, u32 value);

}  // namespace visin
}  // namespace mv

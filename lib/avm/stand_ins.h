// Stands in for the decoders of ancillary data, which the card doesn't have yet: nothing is ever seen.
// Whoever builds them deletes this.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct dolby_e_state_t {};  // one for each input

// ---- At the start
constexpr void avm_init() {}
constexpr void avm_video_detect_init() {}
constexpr void avm_macroblock_init() {}
constexpr void smpte337_reset_all() {}
constexpr void dolby_e_state_init(dolby_e_state_t*, u32 /*input*/) {}

// ---- From an input's interrupt
constexpr void wst_decoder_reset(u32 /*input*/) {}

// ---- From "ivisr_lp"
constexpr void avm_process_frame(u32 /*input*/, s32) {}
constexpr void avm_macroblock_detect(u32 /*input*/) {}
constexpr void smpte337_poll(u32 /*input*/) {}
constexpr void smpte337_clear(u32 /*input*/) {}
constexpr void dolby_e_metadata_poll(dolby_e_state_t*) {}

// ---- From "aud_meter"
constexpr void avm_loudness_init() {}
constexpr void avm_loudness_poll(u32 /*input*/) {}
constexpr void avm_loudness_reset_energy(u32 /*input*/) {}

// ---- From "fault_status": since it last asked
constexpr bool avm_afd_present(u32 /*input*/) { return false; }
constexpr bool avm_afd_changed(u32 /*input*/) { return false; }
constexpr bool avm_wst_seen(u32 /*input*/) { return false; }

}  // namespace mv

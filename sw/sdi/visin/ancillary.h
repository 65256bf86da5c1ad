// What an input carries outside its picture: captions, time code and teletext of SD signals, and the filter
// for ancillary packets, which hw_get_prog_anc_data reads. One thread sets the filter, and one reads a queue.
#pragma once
#include "lib/util/types.h"

namespace mv {

void hw_set_input_reg22(u32 src, u32 value);  // the teletext page

namespace visin {

bool hw_is_cc_present(u32 src);  // on line 21
bool hw_is_vitc_present(u32 src);
constexpr bool hw_input_hook_alias(u32 /*src*/) { return false; }  // wide-screen signalling is never found

[[nodiscard]] bool hw_dma_read_ancillary_sd(u32 src, u32* words, u32 count);  // false: nothing was read

constexpr u32 VBI_FIFO_EMPTY = 1 << 16;
u32 hw_read_vbi_fifo(u32 src);  // takes the next word out

constexpr u32 ANC_FILTER_SLOTS = 8;
void hw_set_anc_did_filter(s32 did, s32 sdid, u32 slot);  // of every input; 0 and 0 free the slot

}  // namespace visin
}  // namespace mv

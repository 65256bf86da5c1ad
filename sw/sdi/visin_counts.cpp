#include "sw/sdi/visin_counts.h"

#include "lib/util/number.h"
#include "sw/cardinfo.h"

namespace mv {

struct input_counts {
    u32 banks, inputs, scalers;
};
static input_counts frozen;  // no banks: not yet

static input_counts counts() {
    if (frozen.banks) return frozen;
    return {cardinfo_num_banks(), cardinfo_num_video_inputs(), cardinfo_num_scalers()};
}
void visinit_freeze_counts() { frozen = counts(); }

u32 visinit_num_banks() { return counts().banks; }
u32 visinit_num_video_inputs() { return counts().inputs; }
u32 visinit_num_inputs() { return counts().inputs; }
u32 visinit_num_scalers() { return counts().scalers; }
u32 visinit_inputs_per_bank() { return counts().inputs / counts().banks; }
u32 visinit_scaler_inputs_per_bank() { return visinit_inputs_per_bank(); }
u32 visinit_scalers_per_bank() { return counts().scalers / counts().banks; }

// A card without inputs or scalers has none to ask for, but a division must not fail.
u32 visinit_input_to_bank(u32 input) { return input / max(visinit_inputs_per_bank(), 1u); }
u32 visinit_input_in_bank(u32 input) { return input % max(visinit_inputs_per_bank(), 1u); }
u32 visinit_scaler_to_bank(u32 scaler) { return scaler / max(visinit_scalers_per_bank(), 1u); }
u32 visinit_bank_first_scaler(u32 bank) { return bank * visinit_scalers_per_bank(); }
u32 visinit_bank_scaler_end(u32 bank) { return visinit_bank_first_scaler(bank + 1); }

static visinit_range& fill(visinit_range& range, u32 count) { return range = {0, 0, count}; }
visinit_range& visinit_bank_range(visinit_range& range) { return fill(range, visinit_num_banks()); }
visinit_range& visinit_input_range(visinit_range& range) { return fill(range, visinit_num_video_inputs()); }
visinit_range& visinit_inputs_per_bank_range(visinit_range& range) {
    return fill(range, visinit_inputs_per_bank());
}
visinit_range& visinit_scaler_range(visinit_range& range) { return fill(range, visinit_num_scalers()); }

}  // namespace mv

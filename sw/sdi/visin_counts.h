// How many inputs, banks and scalers the input side works with. Its start-up freezes them: what the card
// information says later changes nothing here.
#pragma once
#include "lib/util/types.h"

namespace mv {

void visinit_freeze_counts();

u32 visinit_num_video_inputs();
u32 visinit_num_inputs();  // the same: every input has video
u32 visinit_num_banks();
u32 visinit_inputs_per_bank();
u32 visinit_scaler_inputs_per_bank();
u32 visinit_num_scalers();
u32 visinit_scalers_per_bank();

u32 visinit_input_to_bank(u32 input);
u32 visinit_input_in_bank(u32 input);
u32 visinit_scaler_to_bank(u32 scaler);
u32 visinit_bank_first_scaler(u32 bank);
u32 visinit_bank_scaler_end(u32 bank);

struct visinit_range {
    u32 first, second, count;
};
visinit_range& visinit_bank_range(visinit_range& range);
visinit_range& visinit_input_range(visinit_range& range);
visinit_range& visinit_inputs_per_bank_range(visinit_range& range);
visinit_range& visinit_scaler_range(visinit_range& range);

}  // namespace mv

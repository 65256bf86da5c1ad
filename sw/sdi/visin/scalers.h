// The interrupts of the scalers, which come on their bank's line for the inputs, and the writes of the simple
// scaler model. Enable the interrupts before they are attached: then an acknowledgement needs no lock.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 MAX_SCALERS = 16;
enum : u32 { SCALER_REGS = 0x18000, SCALER_SHIFT = 11 };  // a bank's first slot, and the size of one

namespace visin {

void hw_enable_scaler_interrupts(u32 bank);
bool hw_get_scaler_interrupt(u32 scaler);
void hw_ack_scaler_interrupt(u32 scaler);

// `reg` is the model's number for a register; one that this card lacks is ignored.
void hw_simp_intsc_write(u32 input, u32 reg, u32 value);  // to the input's own scaler
void hw_intsc_write(u32 scaler, u32 reg, u32 value);
constexpr u32 hw_null_query(u32 /*scaler*/, u32 /*reg*/) { return 0; }  // none can be read

// Lets the scaler write to the frame-buffer area of a stream; does nothing when the stream has none.
void hw_scaler_start(u32 scaler, u32 a, u32, u32, u32, u32, u32 lsid, bool skip_asid, bool);

}  // namespace visin
}  // namespace mv

// Where a card with its own reference clock hardware steps into the genlock, by functions of the same names.
// This card has none: its hooks do nothing, and there is never a sample or a time.
#pragma once
#include "lib/util/types.h"

namespace mv {

void hw_genlock_hook_a(u32 source);  // the source was selected

// ---- The selected reference
void hw_genlock_hook_b(u32 pid);
void hw_genlock_hook_l(u32 value);  // its byte parameter
void hw_genlock_hook_n();           // it is another one now
void hw_genlock_hook_f(u32 present);

// ---- The PLL
void hw_genlock_hook_h();        // starts
void hw_genlock_hook_c(u32 on);  // capture
u32 hw_genlock_hook_e(u32& local_base, u16& local_extension, u32& reference_base, u16& reference_extension,
                      u8& holdover);          // a sample; 0: there is none
void hw_genlock_hook_d(u32 on, u32 control);  // steers
void hw_genlock_hook_m();                     // resynchronises

// ---- The time of day that comes with a reference
u64 hw_genlock_hook_j();
void hw_genlock_hook_g(u32 present);
void hw_genlock_hook_k(u64 time);  // it has changed
void hw_genlock_hook_i();          // take it over

}  // namespace mv

// Where a card with its own reference clock hardware steps into the genlock. This card has none: its hooks do
// nothing, and there is never a sample or a time.
#pragma once
#include "lib/util/types.h"

namespace mv {

inline void hw_genlock_hook_a(u32) {}                                    // the source was selected
inline void hw_genlock_hook_b(u32) {}                                    // the reference's PID
inline void hw_genlock_hook_c(u32) {}                                    // capture: 1 on, 0 off
inline void hw_genlock_hook_d(u32, u32) {}                               // 1 and the control value
inline u32 hw_genlock_hook_e(u32&, u16&, u32&, u16&, u8&) { return 0; }  // sample: local, reference, holdover
inline void hw_genlock_hook_f(u32) {}                                    // whether there is a reference
inline void hw_genlock_hook_g(u32) {}                                    // whether there is a time
inline void hw_genlock_hook_h() {}
inline void hw_genlock_hook_i() {}
inline u64 hw_genlock_hook_j() { return 0; }  // the time
inline void hw_genlock_hook_k(u64) {}         // a new time
inline void hw_genlock_hook_l(u32) {}         // the reference's byte parameter
inline void hw_genlock_hook_m() {}
inline void hw_genlock_hook_n() {}

}  // namespace mv

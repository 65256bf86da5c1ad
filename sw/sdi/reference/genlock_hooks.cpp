#include "sw/sdi/reference/genlock_hooks.h"

namespace mv {

[[gnu::weak]] void hw_genlock_hook_a(u32) {}
[[gnu::weak]] void hw_genlock_hook_b(u32) {}
[[gnu::weak]] void hw_genlock_hook_c(u32) {}
[[gnu::weak]] void hw_genlock_hook_d(u32, u32) {}
[[gnu::weak]] u32 hw_genlock_hook_e(u32&, u16&, u32&, u16&, u8&) { return 0; }
[[gnu::weak]] void hw_genlock_hook_f(u32) {}
[[gnu::weak]] void hw_genlock_hook_g(u32) {}
[[gnu::weak]] void hw_genlock_hook_h() {}
[[gnu::weak]] void hw_genlock_hook_i() {}
[[gnu::weak]] u64 hw_genlock_hook_j() { return 0; }
[[gnu::weak]] void hw_genlock_hook_k(u64) {}
[[gnu::weak]] void hw_genlock_hook_l(u32) {}
[[gnu::weak]] void hw_genlock_hook_m() {}
[[gnu::weak]] void hw_genlock_hook_n() {}

}  // namespace mv

// For the bench: test points whose level is remembered, and a byte shifted out on two of them.
#pragma once
#include "lib/util/types.h"

namespace mv {

void qb204_set_spartan_tp(u32 tp);
void qb204_clr_spartan_tp(u32 tp);
void qb204_toggle_spartan_tp(u32 tp);
void qb204_tp_send_byte(u32 channel, u32 byte);  // test point 1 is the data, 0 the clock; channel 0 only
void qb204_tp_double_toggle(u32 channel);

void qb204_irq_save();  // a pair, not nested
void qb204_irq_restore();

constexpr void qb204_hook_a() {}
constexpr void qb204_hook_b() {}
constexpr void qb204_hook_c() {}

}  // namespace mv

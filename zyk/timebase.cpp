#include "zyk/timebase.h"

#include "board/door.h"

namespace mv {

// Ticks per unit; 1 until the frequency is known, so that nobody divides by zero.
static s32 per_us = 1;
static s32 per_ms = 1;

u64 tb_now() {
    u32 upper, lower;
    do {
        upper = spr_read(SPR_TBU);
        lower = spr_read(SPR_TBL);
    } while (upper != spr_read(SPR_TBU));
    return u64(upper) << 32 | lower;
}

void tb_set_frequency(u32 hz) {
    per_us = s32(hz + 500'000) / 1'000'000;
    per_ms = s32(hz + 500) / 1000;
}

void tb_init() {}

u64 tb_now_us() { return tb_now() / u64(per_us); }
u64 tb_now_ms() { return tb_now() / u64(per_ms); }
u32 tb_now_ms32() { return u32(tb_now_ms()); }

u64 tb_elapsed(u64 start) { return tb_now() - start; }
s64 tb_elapsed_us(u64 start) { return s64(tb_elapsed(start)) / per_us; }
s64 tb_elapsed_ms(u64 start) { return s64(tb_elapsed(start)) / per_ms; }

s64 tb_remaining(u64 deadline) { return s64(deadline - tb_now()); }
s64 tb_remaining_us(u64 deadline) { return tb_remaining(deadline) / per_us; }
s64 tb_remaining_ms(u64 deadline) { return tb_remaining(deadline) / per_ms; }

void delay_us(u32 us) {
    for (const u64 start = tb_now(); tb_elapsed_us(start) < s64(us);) cpu_relax();
}

void delay_iterations(u32 rounds) {
    constexpr u32 ROUNDS_PER_US = 800;
    for (u64 us = (u64(rounds) + ROUNDS_PER_US - 1) / ROUNDS_PER_US; us; --us) cpu_relax();
}

}  // namespace mv

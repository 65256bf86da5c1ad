// The processor's 64-bit time base and what it means in microseconds and milliseconds.
#pragma once
#include "lib/util/types.h"

namespace mv {

u64 tb_now();
void tb_set_frequency(u32 hz);
void tb_init();
u64 tb_now_us();
u64 tb_now_ms();
u32 tb_now_ms32();
u64 tb_elapsed(u64 start);  // ticks
s64 tb_elapsed_us(u64 start);
s64 tb_elapsed_ms(u64 start);
s64 tb_remaining(u64 deadline);  // negative once the deadline has passed
s64 tb_remaining_us(u64 deadline);
s64 tb_remaining_ms(u64 deadline);

void delay_us(u32 us);  // without giving the processor away

// The time that a counting loop of so many rounds takes on the card (10,000,000 are 12.5 ms).
void delay_iterations(u32 rounds);

}  // namespace mv

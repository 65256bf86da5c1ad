#include "zyk/kernel.h"

#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kthread.h"
#include "zyk/memory/atomic.h"
#include "zyk/memory/mm.h"

namespace mv {

void kernel_init_range(u32 timebase_hz, u32 base, u32 size, u32 page_memory_end) {
    mm_init(base, size, page_memory_end);
    atomic_init();
    clock_init(timebase_hz);
    runq_init();
    mpic_reset();
}

void kernel_init_size(u32 timebase_hz, u32 size, u32 page_memory_end) {
    kernel_init_range(timebase_hz, 0, size, page_memory_end);
}

void kernel_init(u32 timebase_hz, u32 memory_bytes) {
    kernel_init_size(timebase_hz, memory_bytes, memory_bytes - 0x10000);
}

void kernel_start() { kthread_switch(SWITCH_BLOCKED); }

}  // namespace mv

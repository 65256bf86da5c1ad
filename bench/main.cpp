// The benchmarks run in a kernel thread on a card of their own: benchmark and firmware share that thread's
// stack.
#include <benchmark/benchmark.h>

#include "board/card.h"
#include "bsp/console.h"
#include "sw/board_support.h"
#include "zyk/exception.h"
#include "zyk/kernel.h"
#include "zyk/kthread.h"

namespace mv {

static u32 run_benchmarks(void*) {
    benchmark::RunSpecifiedBenchmarks();
    board::card_end(board::End::FINISHED);
}

static void boot(void*) {
    exception_vectors_install();
    bus_frequency = 400'000'000;
    console_uart_init();
    kernel_init(bus_frequency / 4, 0x80000000);
    static kthread_t thread;
    kthread_create_init(&thread, "bench", 21, run_benchmarks, nullptr, 0x100000);
    kernel_start();
}

}  // namespace mv

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    board::CardOptions card;
    card.time_limit = 0;
    return board::card_run(card, mv::boot, nullptr) != board::End::FINISHED;
}

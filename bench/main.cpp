// The benchmarks run in a kernel thread on a card of their
// own: benchmark and firmware share that thread's stack.
#include <benchmark/benchmark.h>

#include "tests/support/kernel_on_card.h"

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
    board::CardOptions card;
    card.time_limit = 0;
    const board::End end = mv::run_on_kernel(card, [] { benchmark::RunSpecifiedBenchmarks(); });
    return end != board::End::FINISHED;
}

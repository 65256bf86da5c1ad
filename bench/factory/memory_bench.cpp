/*
 * Runs the FPGA memory test once and judges it by what it prints on serial port 0, as the test's
 * call gives no result here.
 */
#include <benchmark/benchmark.h>

#include <string>

#include "bench/fpgas.h"
#include "board/chips/duart.h"
#include "board/fpga/test_design.h"
#include "sw/factory/tav_fpga_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// It fills a gigabyte of the host's memory.
void memory_test_of_both_banks(benchmark::State& state) {
    // Static, so that the callback can reach it without a capture and it outlives this function.
    static std::string console;
    start_fpgas();
    board::fpga_load_test_design();
    board::duart_output(0, [](char c) { console += c; });
    const u64 start = uptime_ms();
    for (auto _ : state) fpga_test_memory();
    state.counters["card_seconds"] = double(uptime_ms() - start) / 1000;
    // A failure shows the whole console text as the message.
    if (console.find("FPGA[2] memory test.....DONE") == std::string::npos ||
        console.find("ERROR") != std::string::npos)
        state.SkipWithError(console.c_str());
}
BENCHMARK(memory_test_of_both_banks)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
}  // namespace mv

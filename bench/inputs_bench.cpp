// What the virtual card's inputs cost the host: 10 ms are a hundredth of a core.
#include <benchmark/benchmark.h>

#include "bench/fpgas.h"
#include "board/fpga/inputs/input_signal.h"
#include "sw/sdi/input_hardware.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"

namespace mv {
namespace {

void acknowledge(void* bank) { hw_ack_input_interrupt(hw_get_input_interrupt_src(*static_cast<u32*>(bank))); }

void second_of_36_inputs_interrupting_at_60_hz(benchmark::State& state) {
    static u32 banks[] = {0, 1};
    start_fpgas();
    board::input_signal_set("all on 525i59.94");  // the rate that receivers are set to at first
    for (u32 input = 0; input < MAX_VID_INPUTS; ++input) hw_enable_input_interrupt(input);
    int vectors[2];
    for (u32& bank : banks) intr_enable(vectors[bank] = intr_establish(14 - bank, 7, acknowledge, &bank));
    for (auto _ : state) sleep_ms(1000);
    for (const int vector : vectors) intr_disestablish(vector);
    board::input_signal_set("all off");
}
BENCHMARK(second_of_36_inputs_interrupting_at_60_hz)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace mv

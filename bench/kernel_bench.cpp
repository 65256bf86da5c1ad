/*
 * Times four basic paths of the kernel: a critical section, a switch to another thread and back, a
 * timeout among others, and an interrupt. The last two with a partner, the thread and the handler,
 * check afterwards that it kept up.
 */
#include <benchmark/benchmark.h>

#include "board/chips/mpic.h"
#include "zyk/clock.h"
#include "zyk/critical.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kthread.h"

namespace mv {
namespace {

void critical_section_entered_and_left(benchmark::State& state) {
    for (auto _ : state) critical_section guard;
}
BENCHMARK(critical_section_entered_and_left);

procure_object request;

u32 serve(void*) {
    for (;;) procure_one(&request);
}

void signal_switches_to_a_waiter_and_back(benchmark::State& state) {
    static kthread_t server;
    // The benchmark function may be called several times; the thread is to be created once.
    if (!server.id) {
        procure_object_init(&request, 0);
        kthread_create(&server, "server", 10, serve, nullptr);
    }
    for (auto _ : state) procure_signal_one(&request);
    // -1 stands for one waiter: the server has taken every signal and waits again.
    if (request.count != -1) state.SkipWithError("the server does not wait");
}
BENCHMARK(signal_switches_to_a_waiter_and_back);

void timeout_armed_and_cancelled_among_100(benchmark::State& state) {
    static timeout_t others[100], limit;
    // Due after 1,000,000 to 1,000,099 s, so none runs out meanwhile and the one measured falls in
    // the middle.
    for (u32 i = 0; i < 100; ++i) timeout_in_s(&others[i], 1'000'000 + i);
    for (auto _ : state) {
        timeout_in_s(&limit, 1'000'050);
        timeout_cancel(&limit);
    }
    for (timeout_t& t : others) timeout_cancel(&t);
}
BENCHMARK(timeout_armed_and_cancelled_among_100);

int handled;

void interrupt_to_its_handler_and_back(benchmark::State& state) {
    constexpr unsigned SOURCE = 8;
    static const int vector = intr_establish(
        SOURCE, 10, [](void*) { ++handled; }, nullptr);
    intr_enable(vector);
    // The handler stays established between calls, so its count has to start again.
    handled = 0;
    for (auto _ : state) {
        board::mpic_pulse(SOURCE);
        msr_write(msr_read());  // interrupts are taken at the end of a door call
    }
    if (handled != int(state.iterations())) state.SkipWithError("interrupts were lost");
}
BENCHMARK(interrupt_to_its_handler_and_back);

}  // namespace
}  // namespace mv

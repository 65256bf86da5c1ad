// What the processor's source files share. Nobody else includes this.
#pragma once
#include "board/door.h"
#include "board/processor/clock.h"

namespace board {

enum : uint32_t { ATTENTION_EXTERNAL = 1, ATTENTION_DECREMENTER = 2 };
constexpr uint64_t ACCESS_TICKS = 5;  // a register access or a time-base read: 50 ns

extern uint32_t cpu_attention;  // exceptions that wait for MSR[EE]
extern uint32_t cpu_spr[1024];

// While an event runs or a device answers, interrupts wait: what the card does is one step of the processor's.
extern uint32_t cpu_card_acts;
class CardAct {
  public:
    CardAct() { ++cpu_card_acts; }
    ~CardAct() { --cpu_card_acts; }
    CardAct(const CardAct&) = delete;
};

inline bool cpu_interrupted() { return cpu_attention && (door::msr & door::MSR_EE) && !cpu_card_acts; }
void cpu_take_interrupts();

// Why an access failed, in DSISR.
constexpr uint32_t DSISR_NO_TRANSLATION = 0x40000000, DSISR_PROTECTION = 0x08000000, DSISR_STORE = 0x02000000,
                   DSISR_WATCH = 0x00400000;
void cpu_storage_exception(uint32_t address, uint32_t cause, door::exception_frame& frame);

// Time passes; due events run and pending interrupts are taken. The last step of a door call.
inline void cpu_pass(uint64_t ticks) {
    clock_now += ticks;
    if (clock_now >= clock_next_event) [[unlikely]]
        clock_run_due();
    if (cpu_interrupted()) [[unlikely]]
        cpu_take_interrupts();
}

}  // namespace board

// Registers, exceptions and interrupts of the processor.
// Translation and device accesses: board/processor/translation.cpp.
#include "board/processor/cpu.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "board/card.h"
#include "board/host/pace.h"
#include "board/processor/clock.h"
#include "board/processor/cpu_state.h"

namespace door {

uint32_t msr = 0;

}  // namespace door

namespace board {

using namespace door;

uint32_t cpu_attention = 0;
uint32_t cpu_spr[1024] = {};

static exception_handler handlers[0x20];  // vectors 0x100 to 0x1400 by their upper digits
static exception_handler altivec_unavailable;

static exception_handler& handler_of(uint32_t vector) {
    // 0xF20 would share slot 0xF with any other 0xFxx vector, hence its own variable; 0x500 goes
    // to slot 5, 0x1400 to 0x14.
    return vector == 0xF20 ? altivec_unavailable : handlers[vector >> 8 & 0x1F];
}

constexpr uint32_t SRR1_CAUSE = 0x78000000;  // why an instruction could not be fetched

void cpu_raise(uint32_t vector, exception_frame& frame) {
    if (msr & MSR_IP) card_end(End::LEFT);  // the vectors of the boot monitor
    frame.srr1 = msr | (frame.srr1 & SRR1_CAUSE);
    const uint32_t kept = msr & ~(MSR_EE | MSR_POW | MSR_FP | MSR_VEC | MSR_IR | MSR_DR);
    const bool storage = vector == 0x300 || vector == 0x400;
    // Handlers start with interrupts and the floating-point and vector units off. Storage
    // exceptions also start with translation off, the others with it on.
    msr = kept | MSR_ME | MSR_RI | (storage ? 0 : MSR_IR | MSR_DR);
    exception_handler handler = handler_of(vector);
    if (!handler) handler = handler_of(0x700);
    if (!handler) {
        std::fprintf(stderr, "exception %x before the firmware installed its vectors\n", vector);
        std::abort();
    }
    handler(&frame);
    // What the handler leaves in SRR1 becomes the MSR, so it can switch on a unit for the code it
    // returns to.
    msr = frame.srr1 & ~SRR1_CAUSE;
}

// An exception between two instructions.
static void raise_here(uint32_t vector) {
    exception_frame frame{};
    frame.back_chain = uint32_t(uintptr_t(__builtin_frame_address(0)));
    frame.srr0 = uint32_t(uintptr_t(__builtin_return_address(0)));
    cpu_raise(vector, frame);
}

void cpu_take_interrupts() {
    while (cpu_interrupted()) {
        // The external line stays up until cpu_external_interrupt lowers it, so the handler must
        // quiet its source or it is entered again. The decrementer's request is used up by being
        // taken.
        if (cpu_attention & ATTENTION_EXTERNAL) {
            raise_here(0x500);
        } else {
            cpu_attention &= ~ATTENTION_DECREMENTER;
            raise_here(0x900);
        }
    }
}

void cpu_external_interrupt(bool pending) {
    cpu_attention = pending ? cpu_attention | ATTENTION_EXTERNAL : cpu_attention & ~ATTENTION_EXTERNAL;
}

static void (*before_idle)();
void cpu_before_idle(void (*look)()) { before_idle = look; }

uint32_t cpu_card_acts = 0;

static BranchPause (*on_branch)(uint32_t left);
static uint32_t branches = 1;  // until it is asked
static uint32_t put_off = 0;   // that a system call has cut short
void cpu_on_branch(BranchPause (*ask)(uint32_t left)) {
    on_branch = ask;
    branches = 1;
    put_off = 0;
}

static BranchPause ask_for_pause() {
    const CardAct act;  // what is asked may itself run firmware's functions
    return on_branch(std::exchange(put_off, 0));
}

[[gnu::noinline]] static void pause_at_branch() {
    constexpr uint64_t STEP = 50 * TICKS_PER_US;  // an interrupt waits no longer
    // Also the retry: with interrupts off or the card acting, the count stays at 1 and the next
    // branch comes here again.
    branches = 1;
    if (!(msr & MSR_EE) || cpu_card_acts) return;
    const BranchPause pause = ask_for_pause();
    branches = pause.branches;
    // A pause of 12000 ticks passes in steps of 5000, 5000 and 2000; time that other threads let
    // pass counts towards it, as the end is fixed.
    const uint64_t end = clock_now + pause.ticks;
    while (clock_now < end && (!pause.goes_on || pause.goes_on())) cpu_pass(std::min(STEP, end - clock_now));
}

// The compiler calls this at each branch.
extern "C" [[gnu::no_sanitize("address", "undefined")]] void __sanitizer_cov_trace_pc() {
    if (on_branch && !--branches) [[unlikely]]
        pause_at_branch();
}

// The decrementer asks for an exception one tick after it has counted down to 0.
static uint64_t decrementer_zero = 0;
static void decrementer_passed();
static Event& decrementer_event() {
    static auto* event = new Event(decrementer_passed);
    return *event;
}
static void decrementer_passed() {
    cpu_attention |= ATTENTION_DECREMENTER;
    // The counter wraps and passes 0 again after 2^32 ticks, about 43 seconds.
    decrementer_event().in(uint64_t(1) << 32);
}

// Modulo 2^32: one tick after zero this reads 0xFFFFFFFF, which is -1.
static uint32_t decrementer_read() { return uint32_t(decrementer_zero - clock_now); }

static void decrementer_write(uint32_t value) {
    // Reads the old count, so it must come before decrementer_zero changes. Writing a negative
    // value over one that is not negative asks for the exception at once.
    const bool turned_negative = int32_t(value) < 0 && int32_t(decrementer_read()) >= 0;
    if (turned_negative) cpu_attention |= ATTENTION_DECREMENTER;
    decrementer_zero = clock_now + value;
    decrementer_event().at(decrementer_zero + 1);
}

}  // namespace board

namespace door {

using namespace board;

void vectors_install(const exception_vector* table, uint32_t count) {
    for (uint32_t i = 0; i < count; ++i) handler_of(table[i].vector) = table[i].handler;
}

uint32_t system_call(uint32_t number) {
    exception_frame frame{};
    frame.back_chain = uint32_t(uintptr_t(__builtin_frame_address(0)));
    frame.srr0 = uint32_t(uintptr_t(__builtin_return_address(0)));
    frame.gpr[0] = number;
    cpu_raise(0xC00, frame);
    cpu_take_interrupts();
    // With 40 branches left, the count becomes 1 and put_off 40, so the next branch asks and
    // passes the 40 on as `left`.
    if (on_branch && branches > 1 && msr & MSR_EE) put_off = std::exchange(branches, 1);
    return frame.gpr[3];
}

void msr_write(uint32_t value) {
    msr = value;
    cpu_take_interrupts();
}

uint32_t spr_read(uint32_t number) {
    switch (number) {
        case SPR_DEC:
            return decrementer_read();
        case SPR_TBU:
            return uint32_t(clock_now >> 32);
        case SPR_TBL: {
            const uint32_t value = uint32_t(clock_now);
            // Passing time here lets a loop that polls the time base come to its end.
            cpu_pass(ACCESS_TICKS);
            return value;
        }
        case SPR_PIR:
            return card_options().core;
        default:
            return cpu_spr[number & 1023];
    }
}

void spr_write(uint32_t number, uint32_t value) {
    uint32_t& spr = cpu_spr[number & 1023];
    const bool changed = spr != value;
    spr = value;
    if (number == SPR_DEC) {
        decrementer_write(value);
        cpu_take_interrupts();
    }
    // Cached pages may rest on the old block registers or page table, so a real change drops them;
    // writing the same value again keeps them.
    const bool block = number >= SPR_DBAT0U && number < SPR_DBAT0U + 40;
    if (changed && (block || number == SPR_SDR1 || number == SPR_HID0)) cpu_forget_windows();
}

void cpu_relax() { cpu_pass(TICKS_PER_US); }

void cpu_nap() {
    if (before_idle) before_idle();
    // Tested anew after each step, so that an interrupt raised in between is taken without time
    // jumping ahead to the next event.
    if (!cpu_interrupted()) pace_idle();
    if (!cpu_interrupted()) {
        if (clock_next_event == UINT64_MAX) card_end(End::TIME_UP);  // nothing will ever happen again
        if (clock_next_event > clock_now) clock_now = clock_next_event;
        clock_run_due();
    }
    cpu_take_interrupts();
}

// The handler of 0x800 has to set MSR_FP in the frame's SRR1; until it does, the exception is
// raised again.
float_registers& float_unit() {
    static float_registers registers;
    while (!(msr & MSR_FP)) raise_here(0x800);
    return registers;
}

vector_registers& vector_unit() {
    static vector_registers registers;
    while (!(msr & MSR_VEC)) raise_here(0xF20);
    return registers;
}

}  // namespace door

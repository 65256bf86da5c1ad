#include "zyk/interrupts/exception.h"

#include "bsp/board_support.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/interrupts/lazy_units.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/panic.h"
#include "zyk/program.h"

namespace mv {

static void print_registers(const char* label, const u32* r) {
    kprintf("%s: %08x %08x %08x %08x %08x %08x %08x %08x\n", label, r[0], r[1], r[2], r[3], r[4], r[5], r[6],
            r[7]);
}

void register_dump(const exception_frame* frame) {
    const u32* r = frame->gpr;
    const u32 first[] = {r[0], frame->back_chain, r[2], r[3], r[4], r[5], r[6], r[7]};
    print_registers("R00", first);
    print_registers("R08", r + 8);
    print_registers("R16", r + 16);
    print_registers("R24", r + 24);
    kprintf("CTR: %08x XER: %08x CR: %08x\n", frame->ctr, frame->xer, frame->cr);
    if (const kthread_t* self = kthread_self()) kprintf("[%.16s, %08x]\n", self->name, self->stack);
    for (stack_frame f{0, frame->back_chain, 0}; frame_next(&f);)
        kprintf("%08x: BC=%08x LR=%08x\n", f.address, f.back_chain, f.return_address);
}

// The memory around an address. It is read before anything is printed: printing changes memory.
void memory_dump(u32 address) {
    enum : u32 { LINE = 32 };
    const u32 start = (address & ~(LINE - 1)) - LINE;
    const u32 end = ((address + LINE - 1) & ~(LINE - 1)) + LINE;
    const u32 count = (end - start) / 4;
    u32 words[3 * LINE / 4];
    for (u32 i = 0; i < count; ++i) words[i] = io_read32(start + 4 * i);
    for (u32 i = 0; i < count; ++i) kprintf("%08x: %08x\n", start + 4 * i, words[i]);
}

// ---- Fatal exceptions

static void machine_check(exception_frame* frame) {
    kprintf("MACHINE CHECK: SRR0=%08x SRR1=%08x\n", frame->srr0, frame->srr1);
    register_dump(frame);
    memory_dump(frame->srr0);
    machine_check_dump();
    if (this_program.after_machine_check) this_program.after_machine_check();
    panic("machine check exception");
}

static void alignment(exception_frame* frame) {
    kprintf("ALIGNMENT: SRR0=%08x SRR1=%08x DSISR=%08x DAR=%08x\n", frame->srr0, frame->srr1,
            spr_read(SPR_DSISR), spr_read(SPR_DAR));
    register_dump(frame);
    memory_dump(frame->srr0);
    panic("alignment");
}

static void program(exception_frame* frame) {
    kprintf("PROGRAM: SRR0=%08x SRR1=%08x\n", frame->srr0, frame->srr1);
    register_dump(frame);
    memory_dump(frame->srr0);
    panic("program");
}

// ---- The others

// The calls behind a critical section: 0 enters and returns whether interrupts were on, 1 leaves.
static void system_call_entry(exception_frame* frame) {
    switch (frame->gpr[0]) {
        case 0:
            frame->gpr[3] = frame->srr1 & MSR_EE;
            frame->gpr[4] = 0;
            frame->srr1 &= ~MSR_EE;
            break;
        case 1:
            frame->srr1 |= MSR_EE;
            break;
        default:
            register_dump(frame);
            panic("system call");
    }
}

static void trace(exception_frame* frame) {
    kprintf("nia=%08x msr=%08x ctr=%08x r0=%08x\n", frame->srr0, frame->srr1, frame->ctr, frame->gpr[0]);
}

// clang-format off
static constexpr exception_vector vectors[] = {
    {0x0100, [](exception_frame*) { panic("system reset exception"); }},
    {0x0200, machine_check},
    {0x0300, data_storage_exception},
    {0x0400, instruction_storage_exception},
    {0x0500, external_interrupt_entry},
    {0x0600, alignment},
    {0x0700, program},
    {0x0800, float_unavailable},
    {0x0900, decrementer_entry},
    {0x0C00, system_call_entry},
    {0x0D00, trace},
    {0x0F20, vector_unavailable},
    {0x1000, instruction_tlb_miss},
    {0x1100, data_load_tlb_miss},
    {0x1200, data_store_tlb_miss},
    {0x1300, [](exception_frame*) { panic("iabrkpt"); }},
    {0x1400, [](exception_frame*) { panic("smi"); }},
};
// clang-format on

void exception_vectors_install() { vectors_install(vectors, sizeof vectors / sizeof vectors[0]); }

}  // namespace mv

#include "zyk/interrupts/extintr_pic.h"

#include <assert.h>

#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/kthread.h"
#include "zyk/program.h"

namespace mv {

constexpr u32 MPIC = 0xE0040000;
constexpr u32 CTPR = 0x80, IACK = 0xA0, EOI = 0xB0, GCR = 0x1020, SVR = 0x10E0;   // registers
constexpr u32 MASKED = 0x80000000, ACTIVE_HIGH = 0x00800000, LEVEL = 0x00400000;  // bits of a source's VPR
constexpr u32 IPI0_VPR = 0x10A0, DESTINATION = 0x10;  // a source's destination follows its VPR
constexpr u32 RESET = 0x80000000, MIXED_MODE = 0x20000000;
constexpr u32 SPURIOUS = 0xFFFF;
constexpr u32 STACK = 0x20000;

static u32 mpic_read(u32 reg) { return io_read32(MPIC + reg); }
static void mpic_write(u32 reg, u32 value) { io_write32(MPIC + reg, value); }

// ---- Sources

struct source_range {
    u8 first, last;
    u32 vpr, step;  // of the first source, and from one to the next
    u32 sense;
};
// clang-format off
static constexpr source_range ranges[] = {
    { 0,  3, 0x01120, 0x40, 0},            // global timers A
    { 4,  7, 0x02120, 0x40, 0},            // global timers B
    { 8, 19, 0x10000, 0x20, 0},            // external
    {20, 67, 0x10200, 0x20, ACTIVE_HIGH},  // internal
    {68, 71, 0x11600, 0x20, 0},            // message registers
    {72, 79, 0x11C00, 0x20, 0},            // shared message signalled interrupts
};
static constexpr const char* names[N_IRQ] = {
    "gtca0", "gtca1", "gtca2", "gtca3", "gtcb0", "gtcb1", "gtcb2", "gtcb3",
    "PCIe1-INTA", "PCIe1-INTB", "PCIe1-INTC", "PCIe1-INTD", "PCIe2-INTA", "PCIe2-INTB", "PCIe2-INTC", "PCIe2-INTD",
    "IRQ8", "IRQ9", "IRQ10", "IRQ11",
    "int0", "MCM", "DDRC", "LBC", "DMA1", "DMA2", "DMA3", "DMA4", "PCIe1", "PCIe2", "int10", "int11",
    "UART2", "eTSEC1-tx", "eTSEC1-rx", "eTSEC3-tx", "eTSEC3-rx", "eTSEC3-err", "eTSEC1-err", "eTSEC2-tx",
    "eTSEC2-rx", "eTSEC4-tx", "eTSEC4-rx", "eTSEC4-err", "eTSEC2-err", "int25", "UART1", "I2C", "PM",
    "int29", "int30", "int31", "SRIO-err", "SRIO-od", "SRIO-id", "int35", "int36",
    "SRIO1-omu", "SRIO1-imu", "SRIO2-omu", "SRIO2-imu", "int41", "int42", "int43", "int44", "int45", "int46", "int47",
    "msg0", "msg1", "msg2", "msg3", "msi0", "msi1", "msi2", "msi3", "msi4", "msi5", "msi6", "msi7",
};
// clang-format on

static const source_range& range_of(int irq) {
    const source_range* r = ranges;
    while (irq > r->last) ++r;
    return *r;
}
static bool is_ipi(int irq) { return irq == 17 && this_program.has_ipi; }
static const char* name_of(int irq) { return is_ipi(irq) ? "IPI0" : names[irq]; }
static u32 vpr_of(int irq) {
    if (is_ipi(irq)) return IPI0_VPR;
    const source_range& r = range_of(irq);
    return r.vpr + r.step * (irq - r.first);
}

static u32 sense_of(int irq, int mode) {
    switch (mode) {
        case 1:
            return LEVEL;
        case 2:
            return ACTIVE_HIGH | LEVEL;
        case 3:
            return 0;
        case 4:
            return ACTIVE_HIGH;
        default:
            return range_of(irq).sense;
    }
}

static void mask(int irq) { mpic_write(vpr_of(irq), mpic_read(vpr_of(irq)) | MASKED); }
static void unmask(int irq) { mpic_write(vpr_of(irq), mpic_read(vpr_of(irq)) & ~MASKED); }

// ---- Vectors

struct intr_vector {
    int vector;
    int irq;
    int prio;
    intr_handler_t handler;  // null while the vector is free
    void* arg;
    kthread_t thread;
    bool enabled;     // the driver wants the source unmasked
    bool in_service;  // masked because its thread has not finished
};
static intr_vector vectors[N_VECTORS];
static int vector_cursor;

// A handler may outlive its vector's disestablishment; until it has returned its thread is taken.
static bool is_free(const intr_vector& v) { return !v.handler && !v.in_service; }

// Kernel priorities count down to the most urgent, the controller's count up.
static u32 mpic_priority(int p) { return p <= 14 ? 15 - p : 0; }

void set_task_priority(int p) { mpic_write(CTPR, mpic_priority(p)); }

void mpic_reset() {
    mpic_write(CTPR, 15);
    mpic_write(GCR, MIXED_MODE);
    mpic_write(SVR, SPURIOUS);
    mpic_write(CTPR, 0);
}

void mpic_reset_sources() {
    mpic_write(CTPR, 15);
    mpic_write(GCR, RESET | MIXED_MODE);
    mpic_write(GCR, MIXED_MODE);
    mpic_write(SVR, SPURIOUS);
    for (int irq = 0; irq < N_IRQ; ++irq) {
        mpic_write(vpr_of(irq), range_of(irq).sense | MASKED | LEVEL | SPURIOUS);
        mpic_write(vpr_of(irq) + DESTINATION, 1);
    }
}

static intr_vector* take_vector(int irq, int prio, intr_handler_t handler, void* arg) {
    critical_section guard;
    int tried = 0;
    while (!is_free(vectors[vector_cursor])) {
        vector_cursor = (vector_cursor + 1) % N_VECTORS;
        if (++tried == N_VECTORS) panic("intr_establish: no free vector");
    }
    intr_vector* v = &vectors[vector_cursor];
    v->vector = vector_cursor;
    vector_cursor = (vector_cursor + 1) % N_VECTORS;
    kprintf("interrupt %d priority %d mapped to vector %d\n", irq, prio, v->vector);
    if (v->thread.stack) {
        kthread_rename(&v->thread, names[irq]);  // a vector used again keeps its thread
    } else if (!this_program.lacks_threads) {
        kthread_allocate(&v->thread, names[irq], STACK);
    }
    v->irq = irq;
    v->prio = prio;
    v->handler = handler;
    v->arg = arg;
    v->enabled = v->in_service = false;
    return v;
}

int intr_establish_mode(int irq, int prio, int mode, intr_handler_t handler, void* arg) {
    if (irq < 0) irq = N_IRQ;
    assert(irq < N_IRQ);
    kprintf("\n%s: irq[%d:%s],pri[%d]\n", "intr_establish_mode", irq, name_of(irq), prio);
    const intr_vector* v = take_vector(irq, prio, handler, arg);
    mpic_write(vpr_of(irq), MASKED | LEVEL | mpic_priority(prio) << 16 | sense_of(irq, mode) | v->vector);
    const u32 this_core = 1;
    kprintf("Set irq destination: irq[%d], dr[%d]\n", irq, this_core);
    mpic_write(vpr_of(irq) + DESTINATION, this_core);
    return v->vector;
}

int intr_establish(int irq, int prio, intr_handler_t handler, void* arg) {
    return intr_establish_mode(irq, prio, 0, handler, arg);
}

void intr_disestablish(int vector) {
    critical_section guard;
    intr_disable(vector);
    vectors[vector].handler = nullptr;
}

void intr_enable(int vector) {
    critical_section guard;
    vectors[vector].enabled = true;
    if (!vectors[vector].in_service) unmask(vectors[vector].irq);
}

void intr_disable(int vector) {
    critical_section guard;
    vectors[vector].enabled = false;
    mask(vectors[vector].irq);
}

// ---- Taking an interrupt

static u32 interrupt_body(void* arg) {
    auto* v = static_cast<intr_vector*>(arg);
    if (v->handler) v->handler(v->arg);
    kernel_critical_enter();  // left by the next thread: this one ends here
    v->in_service = false;
    if (v->enabled) unmask(v->irq);
    return 0;
}

void external_interrupt_entry(exception_frame* frame) {
    frame->srr1 &= ~(MSR_FP | MSR_VEC);
    for (;;) {
        const u32 vector = mpic_read(IACK) & 0xFFFF;
        if (vector == SPURIOUS) return;
        intr_vector* v = &vectors[vector % N_VECTORS];
        if (this_program.lacks_threads) {
            if (v->handler) v->handler(v->arg);
            mpic_write(EOI, 0);
            continue;
        }
        v->in_service = true;
        mask(v->irq);
        mpic_write(EOI, 0);
        // More urgent than the interrupted thread, so it runs at once; this loop goes on when that thread
        // does. A killed thread leaves its source masked.
        if (v->thread.state != KTHREAD_KILLED) kthread_restart(&v->thread, v->prio, interrupt_body, v);
    }
}

}  // namespace mv

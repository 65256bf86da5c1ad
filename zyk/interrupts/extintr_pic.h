// The interrupt controller and one interrupt thread a source. Handlers run
// as ordinary threads at the source's priority; the source stays masked
// until its handler has returned. Priorities of 15 and more never interrupt.
#pragma once
#include "board/door.h"
#include "lib/util/types.h"

namespace mv {

enum { N_IRQ = 80, N_VECTORS = 256 };
using intr_handler_t = void (*)(void* arg);

void mpic_reset();
void mpic_reset_sources();  // masks them all; nothing interrupts before set_task_priority
// Binds a handler to a source and returns its vector; the source stays masked until intr_enable (vector).
int intr_establish(int irq, int prio, intr_handler_t handler, void* arg);
int intr_establish_mode(int irq, int prio, int mode, intr_handler_t handler, void* arg);
void intr_disestablish(int vector);
void intr_enable(int vector);
void intr_disable(int vector);
void set_task_priority(int p);
void external_interrupt_entry(exception_frame* frame);  // vector 0x500

}  // namespace mv

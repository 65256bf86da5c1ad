/*
 * Swaps the floating-point and vector registers between threads on demand. The exception of a
 * disabled unit saves the registers to the area of their owner, loads those of the current thread
 * and enables the unit for the interrupted code. An owner pointer tells in whose area the unit's
 * present values belong.
 */
#include "zyk/lazy_units.h"

#include "zyk/kthread.h"

namespace mv {

static float_registers* float_owner;
static vector_registers* vector_owner;

template <class Registers>
static void save(Registers* owner, const Registers& unit) {
    if (!owner) return;
    cache_zero(owner, sizeof *owner);  // spares the cache reading what is overwritten
    *owner = unit;
}

// Without a thread there is no area to load: the unit is used as found, and nobody owns its values.
template <class Registers>
static void restore(Registers*& owner, Registers* area, Registers& unit) {
    if (area) unit = *area;
    owner = area;
}

void float_save() { save(float_owner, float_unit()); }
void float_restore(float_registers* area) { restore(float_owner, area, float_unit()); }
void vector_save() { save(vector_owner, vector_unit()); }
void vector_restore(vector_registers* area) { restore(vector_owner, area, vector_unit()); }

void float_unavailable(exception_frame* frame) {
    kthread_t* self = kthread_self();
    float_registers* area = self ? &self->fp : nullptr;
    // A thread whose values are still in the unit needs no copying.
    if (area != float_owner) {
        const u32 before = msr_read();
        // The copying uses the unit too, so the handler enables it for itself meanwhile.
        msr_write(before | MSR_FP);
        float_save();
        float_restore(area);
        msr_write(before);
    }
    // The return from the exception loads the MSR from srr1, and the trapped instruction runs
    // again with the unit on.
    frame->srr1 |= MSR_FP;
}

void vector_unavailable(exception_frame* frame) {
    kthread_t* self = kthread_self();
    vector_registers* area = self ? &self->vec : nullptr;
    if (area != vector_owner) {
        const u32 before = msr_read();
        msr_write(before | MSR_VEC);
        vector_save();
        vector_restore(area);
        msr_write(before);
    }
    frame->srr1 |= MSR_VEC;
}

}  // namespace mv

#include "zyk/interrupts/lazy_units.h"

#include "zyk/kthread.h"

namespace mv {
namespace {

template <class Registers>
struct lazy_unit {
    u32 enable;  // the MSR bit that switches it on
    Registers& (*registers)();
    Registers* owner;

    void save() {
        if (!owner) return;
        cache_zero(owner, sizeof *owner);  // spares the cache reading what is overwritten
        *owner = registers();
    }

    // Without a thread there is no area to load: the unit is used as found, and nobody owns its values.
    void restore(Registers* area) {
        if (area) registers() = *area;
        owner = area;
    }

    void unavailable(exception_frame* frame, Registers* area) {
        if (area != owner) {
            const u32 before = msr_read();
            msr_write(before | enable);
            save();
            restore(area);
            msr_write(before);
        }
        frame->srr1 |= enable;
    }
};

lazy_unit<float_registers> floating_point = {MSR_FP, float_unit, nullptr};
lazy_unit<vector_registers> altivec = {MSR_VEC, vector_unit, nullptr};

}  // namespace

void float_save() { floating_point.save(); }
void float_restore(float_registers* area) { floating_point.restore(area); }
void vector_save() { altivec.save(); }
void vector_restore(vector_registers* area) { altivec.restore(area); }

void float_unavailable(exception_frame* frame) {
    kthread_t* self = kthread_self();
    floating_point.unavailable(frame, self ? &self->fp : nullptr);
}

void vector_unavailable(exception_frame* frame) {
    kthread_t* self = kthread_self();
    altivec.unavailable(frame, self ? &self->vec : nullptr);
}

}  // namespace mv

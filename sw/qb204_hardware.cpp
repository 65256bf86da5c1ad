/*
 * Drives four test points and keeps an interrupt state between a save and its restore. Each change
 * of a point goes through set_level, which remembers the level as it drives it; toggling depends
 * on that, because it inverts the remembered level.
 */
#include "sw/qb204_hardware.h"

#include <assert.h>

#include "sw/sdi/spartan_words.h"
#include "zyk/critical.h"

namespace mv {

// ---- Test points

static u32 levels[4];

static void set_level(u32 tp, u32 level) {
    levels[tp] = level;
    level ? hw_set_spartan_tp(tp) : hw_clr_spartan_tp(tp);
}
void qb204_set_spartan_tp(u32 tp) {
    assert(tp < 4);
    set_level(tp, 1);
}
void qb204_clr_spartan_tp(u32 tp) {
    assert(tp < 4);
    set_level(tp, 0);
}
void qb204_toggle_spartan_tp(u32 tp) {
    assert(tp < 4);
    set_level(tp, !levels[tp]);
}

void qb204_tp_send_byte(u32 channel, u32 byte) {
    if (channel != 0) return;
    for (u32 bit = 0x80; bit; bit >>= 1) {
        // The data is set before the clock rises and holds until it has fallen, highest bit first:
        // 0xA0 goes out as 1, 0, 1 and five zeros.
        set_level(1, (byte & bit) != 0);
        set_level(0, 1);
        set_level(0, 0);
    }
}
void qb204_tp_double_toggle(u32 channel) {
    if (channel != 0) return;
    qb204_toggle_spartan_tp(1);
    qb204_toggle_spartan_tp(1);
}

// ---- Interrupts

static u32 irq_state;

void qb204_irq_save() { irq_state = kernel_critical_enter(); }
void qb204_irq_restore() { kernel_critical_leave(irq_state); }

}  // namespace mv

#include "board/fpga/fpga_interrupts.h"

#include "board/chips/mpic.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_rules.h"
#include "board/fpga/missed_fields.h"

namespace board {

// Written to one of these, bit 32 + n enables unit n, and bit n acknowledges it. What is pending is read from
// the next register.
enum : uint32_t { SCALERS = 2, INPUTS = 3 };

static uint64_t enabled(RuleRegisters& bank, uint32_t control) { return bank.written(control) >> 32; }
static uint64_t pending(RuleRegisters& bank, uint32_t control) { return bank.shown(control + 1); }

static void set_pending(RuleRegisters& bank, uint32_t control, uint64_t units) {
    constexpr unsigned SOURCES[] = {14, 13};
    bank.show(control + 1, units);
    const auto interrupts = [&](uint32_t c) { return (enabled(bank, c) & pending(bank, c)) != 0; };
    mpic_set_line(SOURCES[bank.number], interrupts(INPUTS) || interrupts(SCALERS));
}

void (*on_missed_field)(FieldUnit, unsigned, unsigned, uint64_t);

void fpga_input_interrupt(RuleRegisters& bank, unsigned input) {
    if (!(enabled(bank, INPUTS) >> input & 1)) return;
    static MissedFields missed[2][32];
    missed[bank.number][input].interrupt(FieldUnit::INPUT, bank.number * fpga_design().inputs + input,
                                         pending(bank, INPUTS) >> input & 1);
    set_pending(bank, INPUTS, pending(bank, INPUTS) | 1u << input);
}
void fpga_scaler_interrupt(RuleRegisters& bank, unsigned scaler) {
    set_pending(bank, SCALERS, pending(bank, SCALERS) | 1u << scaler);
}

static void acknowledge(RuleRegisters& bank, uint32_t control, uint64_t value) {
    set_pending(bank, control, pending(bank, control) & ~(value & 0xFFFFFFFF));
}

void fpga_interrupts(RuleRegisters& bank) {
    bank.add({{SCALERS, 0, acknowledge}, {INPUTS, 0, acknowledge}, {INPUTS + 1, 0}});
}

}  // namespace board

/*
 * Looks registers up by index, creates them on first use and runs the functions of their rules
 * around reads and writes. The order in a write matters: the listener runs first, then the value
 * is stored, and the effect comes last, so that it finds the new value through written().
 */
#include "board/fpga/rule_registers.h"

namespace board {

void (*on_register_write)(const RuleRegisters&, uint32_t, uint64_t);

void RuleRegisters::add(const std::vector<Rule>& rules, unsigned units, uint32_t stride) {
    for (unsigned unit = 0; unit < units; ++unit)
        for (const Rule& rule : rules)
            _registers[rule.index + unit * stride] = {rule.shown, 0, true, rule.effect, rule.on_read};
}

RuleRegisters::Register& RuleRegisters::at(uint32_t index) {
    const auto [found, is_new] = _registers.try_emplace(index);
    // Ranges are consulted only when a register is created; a range added later does not reach it.
    // Where ranges overlap, the last one added holds. An index below a range wraps to a large
    // number and fails the comparison.
    if (is_new)
        for (const auto& [first, count] : _ranges)
            if (index - first.index < count)
                found->second = {first.shown, 0, true, first.effect, first.on_read};
    return found->second;
}

uint64_t RuleRegisters::load(uint32_t index) {
    Register& r = at(index);
    if (r.on_read) r.on_read(*this, index);
    // This is read after on_read, which may have just changed it through show().
    return r.shown;
}

void RuleRegisters::store(uint32_t index, uint64_t value) {
    if (on_register_write) on_register_write(*this, index, value);
    Register& r = at(index);
    r.written = value;
    if (!r.two_sides) r.shown = value;
    if (r.effect) r.effect(*this, index, value);
}

uint64_t RuleRegisters::read(uint64_t offset, unsigned size) {
    return size == _width ? load(uint32_t(offset / _width)) : UINT64_MAX;
}
void RuleRegisters::write(uint64_t offset, unsigned size, uint64_t value) {
    if (size == _width) store(uint32_t(offset / _width), value);
}

}  // namespace board

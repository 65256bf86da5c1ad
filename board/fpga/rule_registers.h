// Registers whose behaviour is a table, for the FPGAs. One without a rule remembers the last write. A rule
// gives a register two sides, as in the chip: what reads find, and what was written, which has the effect
// that the rule's function gives it. Tests look at either side.
//     {1, BUILD, acknowledge},  // reads BUILD; a write calls acknowledge(registers, 1, value)
//     {279, 0xFACE0105},        // reads that until somebody calls show()
#pragma once
#include <unordered_map>
#include <vector>

#include "board/processor/device.h"

namespace board {

class RuleRegisters : public Device {
  public:
    using Effect = void (*)(RuleRegisters& registers, uint32_t index, uint64_t value);
    using ReadEffect = void (*)(RuleRegisters& registers, uint32_t index);  // before the value is taken
    struct Rule {
        uint32_t index;
        uint64_t shown;  // at power-up
        Effect effect = nullptr;
        ReadEffect on_read = nullptr;
    };

    // `number` tells it from its like; `width` is the size of a register in bytes.
    RuleRegisters(unsigned number, unsigned width) : number(number), _width(width) {}
    // Several units of one kind have the same rules, and their registers lie `stride` apart.
    void add(const std::vector<Rule>& rules, unsigned units = 1, uint32_t stride = 0);
    // One rule for `count` registers in a row. They cost nothing until they are used.
    void add_range(const Rule& first, uint32_t count) { _ranges.push_back({first, count}); }

    void show(uint32_t index, uint64_t value) { at(index).shown = value; }
    uint64_t shown(uint32_t index) { return at(index).shown; }
    uint64_t written(uint32_t index) { return at(index).written; }
    uint64_t load(uint32_t index);  // as the processor reads and writes, with their effects
    void store(uint32_t index, uint64_t value);

    // Other widths than a whole register's find nobody.
    uint64_t read(uint64_t offset, unsigned size) override;
    void write(uint64_t offset, unsigned size, uint64_t value) override;

    const unsigned number;

  private:
    struct Register {
        uint64_t shown = 0, written = 0;
        bool two_sides = false;
        Effect effect = nullptr;
        ReadEffect on_read = nullptr;
    };
    Register& at(uint32_t index);

    const unsigned _width;
    std::vector<std::pair<Rule, uint32_t>> _ranges;
    std::unordered_map<uint32_t, Register> _registers;
};

// The writes to all such registers, while a test listens: called before a write takes effect.
extern void (*on_register_write)(const RuleRegisters& registers, uint32_t index, uint64_t value);

}  // namespace board

#include "board/fpga/fpga.h"
#include "board/fpga/fpga_rules.h"

namespace board {

enum : uint32_t { RESULT = 13, BUSY = 14, DATA = 29, COMMAND = 30 };

static void execute(RuleRegisters& bank, uint32_t, uint64_t command) {
    constexpr uint64_t READ = uint64_t(1) << 63, WRITE = uint64_t(1) << 62;
    RuleRegisters& modules = fpga_modules(bank.number);
    const auto index = uint32_t(command);
    if (command & WRITE) modules.store(index, uint32_t(bank.written(DATA)));
    if (command & READ) bank.show(RESULT, modules.load(index));
}

void fpga_indirect_port(RuleRegisters& bank) {
    bank.add({{RESULT, 0}, {BUSY, 0}, {DATA, 0}, {COMMAND, 0, execute}});
}

}  // namespace board

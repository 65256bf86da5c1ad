// The two controllers that reconfigure a bank's transceivers: sub-modules 0 and 1. Each block of features
// keeps a value for every channel and offset, and is done at once.
#include <map>
#include <tuple>

#include "board/fpga/fpga_rules.h"

namespace board {

enum : uint32_t { CHANNEL = 0, CONTROL = 2, OFFSET = 3, DATA = 4 };  // words of a block

static void execute(RuleRegisters& modules, uint32_t index, uint64_t command) {
    static auto* const fields = new std::map<std::tuple<unsigned, uint32_t, uint64_t, uint64_t>, uint64_t>;
    const uint32_t block = index - CONTROL;
    uint64_t& field =
        (*fields)[{modules.number, block, modules.written(block + CHANNEL), modules.written(block + OFFSET)}];
    constexpr uint64_t WRITE = 1, READ = 2;
    if (command & WRITE) field = modules.written(block + DATA);
    if (command & READ) modules.show(block + DATA, field);
}

void fpga_reconfiguration(RuleRegisters& modules) {
    for (const uint32_t block : {8, 16, 48, 56})  // analog, eye monitor, PLL, streamer
        modules.add({{block + CONTROL, 0, execute}, {block + DATA, 0}}, 2, 0x10000);
}

}  // namespace board

// A bank writes one of its outputs into its memory, frame after frame. Nobody can tell before the address
// moves on, so the picture is put there just then.
#include <algorithm>

#include "board/fpga/bt709.h"
#include "board/fpga/fpga.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/fpga_rules.h"
#include "board/fpga/outputs/output_picture.h"

namespace board {

enum : uint32_t { SOURCE = 122, ADDRESS = 123, LAST_BLOCK = 124, ENABLE = 125, DONE = 285 };
constexpr uint64_t LINE_BYTES = 16 << 10, BLOCK_BYTES = 64, BLOCK_PIXELS = 20;

static void encode(uint8_t* to, Rgb p) {
    to[0] = bt709::luma(p);
    to[1] = bt709::cb(p, p);
    to[2] = bt709::cr(p, p);
}

static void write_frame(RuleRegisters& bank, uint64_t address) {
    const Picture picture = output_picture(unsigned(bank.written(SOURCE)) * fpga_banks() + bank.number);
    const auto width = unsigned(
        std::min<uint64_t>(picture.width, (bank.written(LAST_BLOCK) / BLOCK_BYTES + 1) * BLOCK_PIXELS));
    uint8_t* const memory = fpga_memory(bank.number).memory();
    for (unsigned y = 0; y < picture.height && address + LINE_BYTES <= FPGA_MEMORY_BYTES;
         ++y, address += LINE_BYTES) {
        const Rgb* const line = &picture.at(0, y);
        for (unsigned x = 0; x < width; ++x)
            encode(memory + address + x / BLOCK_PIXELS * BLOCK_BYTES + x % BLOCK_PIXELS * 3, line[x]);
    }
}

// Until it is given an address it writes nowhere.
static void move_on(RuleRegisters& bank, uint32_t, uint64_t address) {
    const uint64_t left = bank.shown(ADDRESS);
    bank.show(ADDRESS, address);
    if (left && left != address && bank.written(ENABLE) & 1) write_frame(bank, left);
}

// After every second field.
static void show_done(RuleRegisters& bank, uint32_t) {
    constexpr uint32_t FIELD = 0x8003;
    bank.show(DONE, bank.shown(FIELD) & 1 ? (1u << fpga_design().outputs) - 1 : 0);
}

void fpga_output_capture(RuleRegisters& bank) {
    bank.add({{ADDRESS, 0, move_on}, {DONE, 0, nullptr, show_done}});
}

}  // namespace board

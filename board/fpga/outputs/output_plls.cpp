/*
 * Takes register writes for a bank's PLLs and works out the frequency of counter 0. The data
 * register has to be written before the command, which picks PLL, register and direction and runs
 * at once. Counter values are only collected until a write to START turns them into the frequency.
 */
#include "board/fpga/outputs/output_plls.h"

#include "board/fpga/fpga_rules.h"

namespace board {

enum : uint32_t { DATA = 126, COMMAND = 127, RESULT = 282, BUSY = 283 };  // of the bank
enum : uint32_t {
    STATUS = 1,
    START = 2,
    N = 3,
    M = 4,
    C = 5,
    K = 7,
    READ_BACK = 10,
    COUNTERS = 18
};  // of a PLL
constexpr unsigned BANKS = 2, PLLS = 4, REGISTERS = 64;

static struct Pll {
    uint32_t registers[REGISTERS], counter_0;
    double hz;
} plls[BANKS][PLLS];

double output_pll_hz(unsigned bank, unsigned pll) { return plls[bank][pll].hz; }

// The counts of the high and the low half, unless the counter is bypassed.
static unsigned divider(uint32_t counter) {
    return counter >> 16 & 1 ? 1 : (counter >> 8 & 0xFF) + (counter & 0xFF);
}

static void write(Pll& pll, uint32_t reg, uint32_t value) {
    constexpr double REFERENCE_HZ = 148'500'000;
    pll.registers[reg] = value;
    // Bits 18 to 22 name the counter that is meant. Counter 0 is kept apart because a write for
    // another one replaces registers[C].
    if (reg == C && (value >> 18 & 0x1F) == 0) pll.counter_0 = value;
    if (reg != START) return;
    const unsigned down = divider(pll.registers[N]) * divider(pll.counter_0);
    // K is a fraction of 2^32 added to M. With N bypassed and 0x0404 in both M and counter 0, this
    // is 148.5 MHz * 8 / 8; a divisor of 0 leaves the PLL stopped.
    pll.hz = down ? REFERENCE_HZ * (divider(pll.registers[M]) + pll.registers[K] / 0x1p32) / down : 0;
    pll.registers[STATUS] = 1;
}

static void execute(RuleRegisters& bank, uint32_t, uint64_t command) {
    constexpr uint64_t WRITE = 1u << 30, READ = 1u << 31;
    Pll& pll = plls[bank.number][command / REGISTERS % PLLS];
    const uint32_t reg = command % REGISTERS;
    if (command & WRITE) write(pll, reg, uint32_t(bank.written(DATA)));
    // The subtraction is unsigned, so registers below READ_BACK wrap to large numbers and one
    // comparison selects 10 to 27.
    if (command & READ) bank.show(RESULT, reg - READ_BACK < COUNTERS ? 1 : pll.registers[reg]);
}

void fpga_output_plls(RuleRegisters& bank) {
    bank.add({{DATA, 0}, {COMMAND, 0, execute}, {RESULT, 0}, {BUSY, 0}});
}

}  // namespace board

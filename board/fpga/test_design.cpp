/*
 * Gives the registers of each bank the behaviour of a design that tests memories, interrupts and
 * data ports. Loading lists the registers together with the functions that answer a write or a
 * read, and these then work on state found by the bank's number. Faults are looked up at each
 * access and not copied at loading, so a test can put them in at any time after it.
 */
#include "board/fpga/test_design.h"

#include "board/chips/mpic.h"
#include "board/fpga/fpga.h"
#include "board/fpga/fpga_design.h"
#include "board/fpga/spartan.h"
#include "board/processor/clock.h"

namespace board {

constexpr unsigned BANKS = 2;

TestDesignFaults& test_design_faults(unsigned bank) {
    static TestDesignFaults faults[BANKS];
    return faults[bank];
}

// ---- Interrupts

static void raise_interrupts(RuleRegisters& bank, uint32_t, uint64_t lowered) {
    // A 0 bit raises its line. A silent interrupt has its bit forced to 1, so its line stays down:
    // without faults, writing 5 to bank 0 raises source 14 and lowers 11 and 9. A fault put in
    // later shows from the next write on.
    constexpr unsigned SOURCES[BANKS][3] = {{11, 14, 9}, {10, 13, 12}};
    lowered |= test_design_faults(bank.number).silent_interrupts;
    for (unsigned i = 0; i < 3; ++i) mpic_set_line(SOURCES[bank.number][i], !(lowered >> i & 1));
}

// ---- Memories. These are the registers of the first; the others' follow.

enum : uint32_t { MEMORY_STATUS = 3, READ_DATA = 7, WRITE_ADDRESS = 8, READ_ADDRESS = 12, WRITE_DATA = 16 };
constexpr unsigned MEMORIES = 4;
constexpr uint64_t MEMORY_WORDS = 1 << 28;

static struct Memory {
    Device* words;
    uint64_t next_write, next_read;
} memories[BANKS][MEMORIES];

static void set_write_address(RuleRegisters& bank, uint32_t index, uint64_t address) {
    memories[bank.number][index - WRITE_ADDRESS].next_write = address;
}
static void set_read_address(RuleRegisters& bank, uint32_t index, uint64_t address) {
    memories[bank.number][index - READ_ADDRESS].next_read = address;
}
// Lines that stay low make addresses share a word: with address_lines 4, address 6 reaches word 2.
// Addresses past the end begin again at word 0.
static uint64_t word_at(uint64_t address, const MemoryFaults& faults) {
    return (address & ~faults.address_lines) % MEMORY_WORDS;
}
// The address counts up before faults are applied, so it never sticks itself. Stuck bits are put
// in here and not on reading, so words already stored keep their value. High wins over low: low 1
// and high 8 turn 3 into 10.
static void write_word(RuleRegisters& bank, uint32_t index, uint64_t value) {
    Memory& memory = memories[bank.number][index - WRITE_DATA];
    const MemoryFaults& faults = test_design_faults(bank.number).memories[index - WRITE_DATA];
    const uint64_t word = word_at(memory.next_write++, faults);
    memory.words->write(8 * word, 8, word == faults.word ? (value & ~faults.low) | faults.high : value);
}
static void read_word(RuleRegisters& bank, uint32_t index) {
    Memory& memory = memories[bank.number][index - READ_DATA];
    const MemoryFaults& faults = test_design_faults(bank.number).memories[index - READ_DATA];
    bank.show(index, memory.words->read(8 * word_at(memory.next_read++, faults), 8));
}

// Their registers' other sides stay what they are: the indirect port's answers, the interlinks' alignment.
static void add_memories(RuleRegisters& bank) {
    for (Memory& memory : memories[bank.number]) memory.words = &plain_memory(8 * MEMORY_WORDS);
    bank.add({{MEMORY_STATUS, 0}});
    // Registers 8 to 10 serve two memories at once: writing 8 sets the write address of memory 0,
    // reading it fetches from memory 1. That is why the reader is chosen by index, whatever the
    // write effect is.
    const auto add = [&](uint32_t index, RuleRegisters::Effect effect) {
        bank.add({{index, bank.shown(index), effect, index - READ_DATA < MEMORIES ? read_word : nullptr}});
    };
    add(READ_DATA, nullptr);
    for (unsigned i = 0; i < MEMORIES; ++i) {
        add(WRITE_ADDRESS + i, set_write_address);
        add(READ_ADDRESS + i, set_read_address);
        add(WRITE_DATA + i, write_word);
    }
}

// ---- Data ports. The sub-modules of all their generators are followed by those of their checkers.

enum : uint32_t { LINK = 0x200, LINK_ERRORS = 0x201, CLEAR_ERRORS = 0x206, PORT_STRIDE = 32 };
constexpr uint32_t MODULE_STRIDE = 0x10000, FIRST_GENERATOR = 0x33 * MODULE_STRIDE;
enum : uint32_t { CONTROL = 0, COMMAND = 2, WORDS = 3, BAD_WORDS = 5 };  // the counts have two registers
constexpr uint64_t LOCKED = 2;

// Leads from a port's generator to its checker: with 4 data ports, from 0x330000 to 0x370000.
static uint32_t generator_to_checker() { return fpga_design().data_ports * MODULE_STRIDE; }

// Keeps the port's offset: a write to 0x226 clears 0x221, both of port 1.
static void clear_link_errors(RuleRegisters& bank, uint32_t index, uint64_t) {
    bank.show(index - CLEAR_ERRORS + LINK_ERRORS, 0);
}
static void run_generator(RuleRegisters& modules, uint32_t index, uint64_t on) {
    modules.show(index + generator_to_checker(), on ? LOCKED : 0);
}
// Nothing counts in between: a latch works out the words from the ticks since the last clear, and
// shows 0 if the generator is off at that moment. Bad words change here only when cleared, so a
// count put in with `show` outlasts a latch. The table has room for modules below 256, which
// allows 102 ports.
static void command_checker(RuleRegisters& modules, uint32_t index, uint64_t command) {
    constexpr uint64_t LATCH = 1, CLEAR = 2;
    static uint64_t cleared_at[BANKS][256];
    const uint32_t checker = index - COMMAND;
    uint64_t& since = cleared_at[modules.number][checker / MODULE_STRIDE];
    const auto show = [&](uint32_t count, uint64_t value) {
        modules.show(checker + count, uint32_t(value));
        modules.show(checker + count + 1, value >> 32);
    };
    const bool running = modules.written(checker - generator_to_checker() + CONTROL);
    if (command == LATCH) show(WORDS, running ? clock_now - since : 0);  // one a tick
    if (command != CLEAR) return;
    since = clock_now;
    show(WORDS, 0);
    show(BAD_WORDS, 0);
}

static void add_data_ports(RuleRegisters& bank, RuleRegisters& modules) {
    const unsigned ports = fpga_design().data_ports;
    const uint32_t checker = FIRST_GENERATOR + generator_to_checker();
    bank.add({{LINK, 1}, {LINK_ERRORS, 0}, {CLEAR_ERRORS, 0, clear_link_errors}}, ports, PORT_STRIDE);
    modules.add({{FIRST_GENERATOR + CONTROL, 0, run_generator},
                 {checker + CONTROL, 0},
                 {checker + COMMAND, 0, command_checker}},
                ports, MODULE_STRIDE);
}

// ---- The design

void fpga_load_test_design() {
    // Releases both video FPGAs and sends them data, after which video_fpga_configured holds for
    // ports 0 and 1.
    configure_video_fpgas();
    constexpr uint32_t INTERRUPTS = 33, FIRST_INPUT_STATUS = 49, MOST_INPUTS = 32;
    constexpr uint64_t INPUT_LOCKED = uint64_t(1) << 32;
    const FpgaDesign& design = fpga_design();
    for (unsigned number = 0; number < design.banks; ++number) {
        RuleRegisters& bank = fpga_registers(number);
        bank.add({
            {INTERRUPTS, 0, raise_interrupts},
            {46, design.data_ports},
            {47, design.interlinks()},
            {48, design.outputs << 16 | design.inputs},
        });
        for (const uint32_t errors : {20, 21, 22, 23, 24, 25, 26, 27, 36, 37, 38, 39, 40, 41, 44, 45})
            bank.add({{errors, 0}});  // of an interlink
        // Bit 32 lies above the lower word. All 32 registers show a lock, however many inputs the
        // design has.
        bank.add({{FIRST_INPUT_STATUS, INPUT_LOCKED}}, MOST_INPUTS, 1);
        add_memories(bank);
        add_data_ports(bank, fpga_modules(number));
    }
}

}  // namespace board

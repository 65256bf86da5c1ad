#include "board/fpga/spartan.h"

#include "board/card.h"
#include "board/chips/dma.h"
#include "board/chips/pluggable_modules.h"
#include "board/fpga/outputs/dp_converter.h"

namespace board {

// ---- Configuration of the two video FPGAs: bit n of PROGRAM holds FPGA n in reset while it is 0. Data for
// both come in the word after the two for one.
enum : uint32_t { STATUS = 8, DATA = 8, PROGRAM = 11 };  // status: INIT in bits 0 and 1, DONE in bits 2 and 3

static void program(RuleRegisters& words, uint32_t, uint64_t released) {
    const uint64_t done = words.shown(STATUS) >> 2 & released;
    words.show(STATUS, done << 2 | (released & 3));
}
static void configure(RuleRegisters& words, uint32_t index, uint64_t) {
    const uint64_t init = words.shown(STATUS) & 3, fpgas = index - DATA + 1;
    words.show(STATUS, words.shown(STATUS) | (init & fpgas) << 2);
}

bool video_fpga_configured(unsigned port) { return port < 2 && spartan().shown(STATUS) >> (3 - port) & 1; }

void configure_video_fpgas() {
    spartan().store(PROGRAM, 3);
    spartan().store(DATA + 2, 0);
}

// ---- The I2C master, on the board's bus or that of a cage
uint64_t i2c_byte_ticks = 0;
enum : uint32_t { I2C_COMMAND = 40, I2C_BUS = 41 };

static void transfer(RuleRegisters& words, uint32_t, uint64_t command) {
    constexpr uint32_t DONE = 0x100, FAILED = 0x200;
    const uint8_t address = command & 0xFE;
    const auto cage = uint32_t(words.written(I2C_BUS));
    I2cSlave* slave = cage ? pluggable_module_slave(cage, address) : i2c_slave(2, address);
    uint32_t status = FAILED;
    if (slave) {
        slave->start();
        const bool taken = slave->write(uint8_t(command >> 8));
        if (command & 1) {
            slave->start();
            if (taken) status = DONE | slave->read();
        } else if (taken && slave->write(uint8_t(command >> 16))) {
            status = DONE;
        }
    }
    static uint32_t result;
    static auto* const end = new Event([] { spartan().show(I2C_COMMAND, result); });
    result = status;
    words.show(I2C_COMMAND, i2c_byte_ticks ? 0 : status);
    if (i2c_byte_ticks) end->in(i2c_byte_ticks);
}

// ---- The display at the card's edge
constexpr unsigned SIDE = 5, HALF = 4 * SIDE;  // dots of a character, each way, and of four in a row
static bool lit[64][256];                      // by column address and row

static void light(RuleRegisters&, uint32_t, uint64_t word) {
    lit[word >> 16 & 63][word >> 8 & 0xFF] = word & 0xFF;
}
bool card_edge_dot(unsigned character, unsigned x, unsigned y) {
    const unsigned column = character * SIDE + y;
    return lit[column < HALF ? 32 + column : column - HALF][x];
}

// ---- The house references: one input is selected, and the card locks to what is on it.
enum : uint32_t { SELECT_REFERENCE = 16, LOCKED = 56, MEASURE = 57 };
static uint32_t references[2];

static void select_reference(RuleRegisters& words, uint32_t, uint64_t selection) {
    const uint32_t measure = references[selection == 2];
    words.show(LOCKED, measure != 0);
    words.show(MEASURE, measure);
}
void connect_reference(unsigned input, uint32_t measure) {
    references[input] = measure;
    select_reference(spartan(), SELECT_REFERENCE, spartan().written(SELECT_REFERENCE));
}

RuleRegisters& spartan() {
    static auto* const words = [] {
        constexpr uint64_t VERSION = 17, BUTTONS_UP = 0x700;
        auto* w = new RuleRegisters(2, 4);
        w->add({
            {0, VERSION},
            {1, BUTTONS_UP | card_options().dip},
            {DATA, 0, configure},
            {DATA + 1, 0, configure},
            {DATA + 2, 0, configure},
            {PROGRAM, 3, program},
            {14, 0, [](RuleRegisters&, uint32_t, uint64_t) { dma_start_chain(); }},
            {I2C_COMMAND, 0, transfer},
            {64, 0, light},
            {SELECT_REFERENCE, 0, select_reference},
            {LOCKED, 0},   // the clock mode when written,
            {MEASURE, 0},  // and whether outputs follow the reference
        });
        spartan_converter_uart(*w);
        return w;
    }();
    return *words;
}

}  // namespace board

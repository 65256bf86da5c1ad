// The DisplayPort transmitters, sub-modules 0x30 and 0x31 of a bank, and the read ports that feed them.
#include "board/fpga/fpga.h"
#include "board/fpga/fpga_rules.h"
#include "board/fpga/outputs/dp_converter.h"
#include "board/fpga/outputs/dp_sink.h"

namespace board {

// A register's index is its sub-module's number times 0x10000 plus its offset in the block.
constexpr uint32_t FIRST = 0x30 << 16, STRIDE = 1 << 16, BLOCKS = 2;
enum : uint32_t {
    CONTROL,
    STATUS,
    DRIVE = 0x10,
    APPLY = 0x14,
    AUX = 0x100,
    AUX_BYTES,
    AUX_END = 0x115,
    AUX_RESET = 0x117
};
constexpr uint32_t REPLIED = 1u << 31, READY = 1u << 30;

namespace {

// The one that has a register.
struct Transmitter {
    // Any register's index will do, from FIRST on. Outputs count through the banks first: with two
    // banks, 0x310100 in bank 1 gives base 0x310000 and output 1 * 2 + 1 = 3.
    Transmitter(RuleRegisters& of, uint32_t index)
        : modules(of),
          base(index / STRIDE * STRIDE),
          output((index - FIRST) / STRIDE * fpga_banks() + of.number) {}
    uint32_t written(uint32_t reg) const { return uint32_t(modules.written(base + reg)); }
    void show(uint32_t reg, uint32_t value) const { modules.show(base + reg, value); }

    RuleRegisters& modules;
    const uint32_t base;
    const unsigned output;
};

// The signal is kept here because control() and apply_drive() each change only a part of it, while
// the sink receives it whole.
struct {
    DpSink::Signal signal;
    bool asking;  // a request waits for its final reply
} states[4];

}  // namespace

// ---- The main link

static void control(RuleRegisters& modules, uint32_t index, uint64_t value) {
    // For rate 0x14, four lanes and pattern 1 the word is 0x2800081.
    const Transmitter tx(modules, index);
    modules.show(index, value);
    DpSink::Signal& signal = states[tx.output].signal;
    signal.rate = value >> 21 & 0xFF;
    signal.lanes = value >> 5 & 0x1F;
    signal.pattern = value & 7;
    dp_sink(tx.output).receive(signal);
}

static void apply_drive(RuleRegisters& modules, uint32_t index, uint64_t value) {
    // The drive words have no effect until bit 1 is written here; then all four lanes are taken
    // over together.
    if (!(value & 2)) return;
    const Transmitter tx(modules, index);
    DpSink::Signal& signal = states[tx.output].signal;
    for (unsigned lane = 0; lane < 4; ++lane) {
        signal.swing[lane] = tx.written(DRIVE + lane) & 3;
        signal.pre_emphasis[lane] = tx.written(DRIVE + lane) >> 2 & 3;
    }
    dp_sink(tx.output).receive(signal);
}

// Reading uses up the event, so a second read shows only the level.
static void show_status(RuleRegisters& modules, uint32_t index) {
    modules.show(index, dp_sink(Transmitter(modules, index).output).take_status());
}

// ---- The AUX channel

static void ask(RuleRegisters& modules, uint32_t index, uint64_t) {
    const Transmitter tx(modules, index);
    // Both AUX and AUX_RESET lead here. Only the first starts a request; the second drops one that
    // waits. Either way REPLIED goes out, so an old reply is not taken for a new one.
    states[tx.output].asking = index == tx.base + AUX;
    tx.show(AUX, READY);
}

// The request is carried out when the transmitter looks, not when it asks. Without a plugged sink
// and running firmware AUX stays without a reply, and the request goes on waiting.
static void look_for_reply(RuleRegisters& modules, uint32_t index) {
    constexpr uint32_t WRITE = 8, READ = 9, HEADER = 4;
    const Transmitter tx(modules, index);
    DpSink& sink = dp_sink(tx.output);
    if (!states[tx.output].asking || !sink.plugged() || !dp_converter(tx.output).runs_firmware()) return;
    const auto byte = [&](uint32_t n) { return uint8_t(tx.written(AUX_BYTES + n)); };
    // The header is the command and 20 bits of address, then the length less 1. Reading six bytes
    // from 0x202 is 90 02 02 05, with 4 written to AUX; a write adds its data bytes to that count.
    // The limit of 16 keeps the data within the block's 20 byte registers.
    const uint32_t command = byte(0) >> 4, address = (byte(0) & 0xF) << 16 | byte(1) << 8 | byte(2),
                   length = byte(3) + 1;
    const bool well_formed = length <= 16 && (command == READ || command == WRITE) &&
                             tx.written(AUX) == HEADER + (command == WRITE ? length : 0);
    const DpSink::Answer answer = !well_formed  ? DpSink::NACK
                                  : sink.answer ? sink.answer(address)
                                                : DpSink::ACK;
    if (answer == DpSink::SILENCE) return tx.show(AUX, READY);
    for (uint32_t i = 0; answer == DpSink::ACK && i < length; ++i) {
        if (command == READ)
            tx.show(AUX_BYTES + 1 + i, sink.read(address + i));
        else
            sink.write(address + i, byte(HEADER + i));
    }
    // After DEFER the request stays, and the next look asks for an answer again. After a final
    // one, further looks show the same reply without repeating a write.
    states[tx.output].asking = answer == DpSink::DEFER;
    tx.show(AUX_BYTES, answer);
    // The count includes the answer's own byte: a read of six bytes shows 0xC0000007, a write
    // 0xC0000001.
    tx.show(AUX, REPLIED | READY | (1 + (answer == DpSink::ACK && command == READ ? length : 0)));
}

void fpga_dp_transmitters(RuleRegisters& modules) {
    modules.add(
        {
            {FIRST + CONTROL, 0, control},
            {FIRST + STATUS, 0, nullptr, show_status},
            {FIRST + APPLY, 0, apply_drive},
            {FIRST + AUX, READY, ask, look_for_reply},
            {FIRST + AUX_RESET, 0, ask},
        },
        BLOCKS, STRIDE);
    for (uint32_t block = 0; block < BLOCKS; ++block)
        modules.add_range({FIRST + block * STRIDE + AUX_BYTES, 0}, AUX_END - AUX_BYTES);
}

// The level is a constant, so the FIFO looks half full however much is read.
void fpga_dp_read_ports(RuleRegisters& bank) {
    constexpr uint64_t HALF_FULL = 0x200;
    bank.add({{0x8201, 0}, {0x8202, HALF_FULL}, {0x8203, 0}}, BLOCKS,
             0x4000);  // resyncs, the FIFO's level, a spare
}

}  // namespace board

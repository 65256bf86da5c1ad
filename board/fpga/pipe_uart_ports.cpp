/*
 * Plays two serial ports that move their bytes by descriptors in the processor's memory. A write
 * to a port's control register, newly received bytes or a change of hold all lead to work(), which
 * serves posted descriptors until none is left that can go on, and raises the port's interrupt for
 * them. The current descriptor addresses live in the register map, so the processor can read how
 * far a port has come.
 */
#include "board/fpga/pipe_uart_ports.h"

#include <utility>

#include "board/chips/mpic.h"
#include "board/processor/bus.h"
#include "board/processor/memory.h"

namespace board {

namespace {

constexpr uint32_t BASE = 0xF1004000, SIZE = 0x8000, CHANNEL_SIZE = 0x2000;
enum : uint32_t { CONTROL = 8, RX_CURRENT = 0x810, TX_CURRENT = 0xC10, INTERRUPT_STATUS = 0x7800 };
enum : uint32_t { TX_GO = 0x00800000, RX_GO = 0x80, TX_STOP = 0x80010000, RX_STOP = 0x8000 };
constexpr unsigned SOURCES[] = {28, 26};

enum : unsigned { BUFFER_SIZE = 0, LENGTH = 2, FLAGS = 4, NEXT = 8, DATA = 12, DESCRIPTOR_SIZE = 32 };
constexpr uint32_t OWNED = 0x80000000;

// Gives the descriptor at `current` and its buffer to `serve`, returns it to the processor and goes on to the
// next. False when it was not posted.
template <class Serve>
bool finish(uint32_t& current, Serve serve) {
    // The address may lie outside memory; the null test has to stay ahead of the first read of the
    // descriptor.
    uint8_t* const bytes = memory_at(current, DESCRIPTOR_SIZE);
    PlainRegisters descriptor(bytes, DESCRIPTOR_SIZE);
    if (!bytes || !(descriptor.read(FLAGS, 4) & OWNED)) return false;
    uint8_t* const buffer = memory_at(descriptor.read(DATA, 4), descriptor.read(BUFFER_SIZE, 2));
    if (!buffer) return false;
    serve(descriptor, reinterpret_cast<char*>(buffer));
    // The descriptor goes back only after it was served, so its length and data are complete by
    // then. Clearing the bit also ends the loop in work() when the descriptors form a ring.
    descriptor.write(FLAGS, 4, descriptor.read(FLAGS, 4) & ~OWNED);
    current = uint32_t(descriptor.read(NEXT, 4));
    return true;
}

}  // namespace

PipeUartPorts::PipeUartPorts() { bus_attach(*this, BASE, SIZE); }
PipeUartPorts::~PipeUartPorts() { bus_detach(*this); }

std::string PipeUartPorts::sent(unsigned port) { return std::exchange(_ports[port].sent, ""); }
uint32_t PipeUartPorts::written(uint32_t address) { return _registers[address - BASE]; }

void PipeUartPorts::receive(unsigned port, const std::string& bytes) {
    _ports[port].arriving += bytes;
    work(port);
}

void PipeUartPorts::hold(unsigned port, bool held) {
    _ports[port].held = held;
    work(port);
}

uint64_t PipeUartPorts::read(uint64_t offset, unsigned) {
    const bool control = offset == CONTROL || offset == CHANNEL_SIZE + CONTROL;  // never busy
    return control ? 0 : __builtin_bswap32(_registers[offset]);
}

void PipeUartPorts::write(uint64_t offset, unsigned, uint64_t swapped) {
    // Values arrive with their bytes reversed and are kept the right way round: 0x80000000 is
    // stored as 0x80, which is RX_GO. read() swaps them back.
    const uint32_t value = _registers[offset] = __builtin_bswap32(uint32_t(swapped));
    for (unsigned port = 0; port < 2; ++port) {
        // Port 0 has bits 0 to 3 and port 1 bits 8 to 11. Writing zeros to all four lowers the
        // port's line; nothing else here does.
        if (offset == INTERRUPT_STATUS && !(value >> 8 * port & 0xF)) mpic_set_line(SOURCES[port], false);
        if (offset != port * CHANNEL_SIZE + CONTROL) continue;
        auto& p = _ports[port];
        // GO is remembered until a stop bit comes, and stop wins when one write has both.
        p.transmitting = (p.transmitting || value & TX_GO) && !(value & TX_STOP);
        p.receiving = (p.receiving || value & RX_GO) && !(value & RX_STOP);
        work(port);
    }
}

void PipeUartPorts::work(unsigned port) {
    auto& p = _ports[port];
    const auto transmit = [&](Device& descriptor, const char* buffer) {
        p.sent.append(buffer, descriptor.read(LENGTH, 2));
    };
    const auto deliver = [&](Device& descriptor, char* buffer) {
        // What does not fit stays for the next descriptor: 100 bytes go into buffers of 64 as 64
        // and 36.
        const size_t count = p.arriving.copy(buffer, descriptor.read(BUFFER_SIZE, 2));
        p.arriving.erase(0, count);
        descriptor.write(LENGTH, 2, count);
    };
    const uint32_t channel = port * CHANNEL_SIZE;
    // Each pass serves one descriptor, and transmission goes first. finish() has side effects, so
    // it must stay behind the conditions that guard it.
    while ((p.transmitting && !p.held && finish(_registers[channel + TX_CURRENT], transmit)) ||
           (p.receiving && !p.arriving.empty() && finish(_registers[channel + RX_CURRENT], deliver)))
        mpic_set_line(SOURCES[port], true);
}

}  // namespace board

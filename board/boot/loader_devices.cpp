// What the card has for the loader only.
#include <utility>

#include "board/boot/boot_monitor.h"
#include "board/card.h"
#include "board/chips/flash.h"
#include "board/chips/mpic.h"
#include "board/chips/watchdog.h"
#include "board/host/core_link.h"
#include "board/processor/bus.h"
#include "board/processor/memory.h"

namespace board {

// Reserved at the first call; the bus and the hand-over then see the same bytes.
uint8_t* loader_ram() {
    static uint8_t* const bytes = lonely_memory(LOADER_RAM_BYTES, -1);
    return bytes;
}

ProgrammedFpga& programmed_fpga() {
    static auto* fpga = new ProgrammedFpga;
    return *fpga;
}

namespace {

// A register made of two functions, whatever the address and width of the access. Without a reader
// it reads as 0, and without a writer it ignores what is written.
struct Register : Device {
    Register(std::function<uint64_t()> reader, std::function<void(uint64_t)> writer)
        : on_read(std::move(reader)), on_write(std::move(writer)) {}
    uint64_t read(uint64_t, unsigned) override { return on_read ? on_read() : 0; }
    void write(uint64_t, unsigned, uint64_t value) override {
        if (on_write) on_write(value);
    }
    std::function<uint64_t()> on_read;
    std::function<void(uint64_t)> on_write;
};

void add(uint32_t address, unsigned bytes, std::function<uint64_t()> read,
         std::function<void(uint64_t)> write) {
    // Not freed, because the bus refers to it from now on.
    bus_attach(*new Register(std::move(read), std::move(write)), address, bytes);
}

// INIT is low while the FPGA is cleared. DONE rises once it has seen the word that begins a bit stream.
void add_programming_bytes() {
    enum : uint64_t { DONE = 1, INIT = 2 };
    // Static, since the handlers below use it long after this function has returned.
    static bool released = true;
    ProgrammedFpga& fpga = programmed_fpga();
    // Reads 0 while the FPGA is held cleared or once it refuses, 2 when it takes bytes, and 3
    // after the word has come.
    auto status = [&fpga]() -> uint64_t {
        if (!released || fpga.received.size() >= fpga.refuses_after) return 0;
        return INIT | (fpga.received.find("\xAA\x99\x55\x66") != std::string::npos ? uint64_t(DONE) : 0);
    };
    add(0xE0108004, 1, {}, [&fpga](uint64_t byte) { fpga.received += char(byte); });
    add(0xE0108005, 1, {}, [&fpga](uint64_t value) {
        released = value;
        // Clearing drops the earlier bytes, so `received` holds one attempt only.
        if (!released) fpga.received.clear();
    });
    add(0xE0108006, 1, status, [&fpga](uint64_t value) { fpga.finished = value == 1; });
}

// The first inter-processor interrupt takes the place of the controller's source 17.
void add_inter_processor_interrupt() {
    constexpr uint32_t SOURCE = 17, ITS_VECTOR = 0x10120;
    add(
        0xE00410A0, 4, [] { return mpic().read(ITS_VECTOR, 4); },
        [](uint64_t value) { mpic().write(ITS_VECTOR, 4, value); });
    // Any write raises the interrupt, whatever its value.
    add(0xE0040040, 4, {}, [](uint64_t) { mpic_pulse(SOURCE); });
}

void add_core_enable() {
    constexpr uint64_t CORE_1 = 1 << 25;
    // A card that runs as core 1 finds its bit already set.
    static uint64_t enabled = card_options().core ? CORE_1 : 0;
    add(
        0xE0001010, 4, [] { return enabled; },
        [](uint64_t value) {
            // exchange stores the new value and returns the old one, so only a change from 0 to 1
            // counts: writing 0x02000000 twice calls the hook once.
            const bool starts = value & ~std::exchange(enabled, value) & CORE_1;
            if (starts && card_options().core == 0 && boot_hooks().on_core_1) boot_hooks().on_core_1();
        });
}

}  // namespace

void loader_devices_attach() {
    // The usual memory has to leave the bus before the plain 2 GiB take the addresses from 0.
    bus_detach(memory());
    bus_attach(plain_memory(loader_ram(), LOADER_RAM_BYTES), 0, LOADER_RAM_BYTES);
    // The last MiB below 4 GiB.
    bus_attach(flash(), 0xFFF00000, 0x100000);
    add(0xE00E000C, 4, [] { return 0x80; }, {});  // core 1 has low memory of its own
    add_programming_bytes();
    add_inter_processor_interrupt();
    add_core_enable();
    // Core 0 keeps its watchdog. For core 1 a register that tells the hook takes over the strobe.
    if (card_options().core == 0) return;
    bus_detach(watchdog());
    add(0xE0100004, 4, {}, [](uint64_t) {
        if (boot_hooks().on_strobe) boot_hooks().on_strobe();
    });
}

}  // namespace board

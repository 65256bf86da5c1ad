// The card: which devices it has and where, its start and its end.
#include "board/card.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "board/chips/dma.h"
#include "board/chips/duart.h"
#include "board/chips/ethernet/etsec.h"
#include "board/chips/flash.h"
#include "board/chips/i2c.h"
#include "board/chips/local_bus.h"
#include "board/chips/mpic.h"
#include "board/chips/pci/pci_express.h"
#include "board/chips/watchdog.h"
#include "board/fpga/inputs/input_signal.h"
#include "board/host/core_link.h"
#include "board/host/pace.h"
#include "board/processor/bus.h"
#include "board/processor/context.h"
#include "board/processor/cpu.h"
#include "board/processor/local_access.h"
#include "board/processor/memory.h"

namespace board {

static Device& processor_registers() {  // those that nothing below answers for
    static Device& registers = plain_registers(0x100000);
    return registers;
}
static Device& duart0() { return duart(0); }
static Device& duart1() { return duart(1); }
static Device& i2c0() { return i2c(0); }
static Device& i2c1() { return i2c(1); }
static Device& pex1() { return pex_controller(0); }
static Device& pex2() { return pex_controller(1); }

// The device is a function, not a reference, so the table can be static data while devices are
// first asked for in card_run, when the options are known.
struct Place {
    uint64_t address, size;
    Device& (*device)();
};
// Where two windows overlap the narrower one answers.
// clang-format off
static const Place places[] = {
    {0x00000000, 0x80000000, memory},
    {CoreLink::ADDRESS, CoreLink::BYTES, shared_window},
    {0xE0000000, 0x00100000, processor_registers},
    {0xE0000C00, 0x00000200, local_access_windows},
    {0xE0003000, 0x00000100, i2c0},
    {0xE0003100, 0x00000100, i2c1},
    {0xE0004500, 0x00000100, duart0},
    {0xE0004600, 0x00000100, duart1},
    {0xE0005000, 0x00000040, local_bus},
    {0xE0008000, 0x00001000, pex1},
    {0xE0009000, 0x00001000, pex2},
    {0xE0021100, 0x00000200, dma},
    {0xE0024000, 0x00004000, etsec},
    {0xE0040000, 0x00040000, mpic},
    {0xE0041400, 0x00000120, message_registers},
    {0xE0100004, 0x00000004, watchdog},
    {0xF0000000, 0x08000000, flash},
};
// clang-format on

static CardOptions& options() {
    // Allocated once and not freed, so references from card_options() stay good until the process
    // ends.
    static auto* chosen = new CardOptions;
    return *chosen;
}
const CardOptions& card_options() { return options(); }

static End ended;

struct Start {
    void (*function)(void*);
    void* argument;
};
// First code on the boot stack. It has no caller to return to, so when the given function returns
// it ends the card with FINISHED instead of falling off the end.
static void power_up(void* argument) {
    const Start start = *static_cast<Start*>(argument);
    start.function(start.argument);
    card_end(End::FINISHED);
}

End card_run(const CardOptions& chosen, void (*function)(void*), void* argument) {
    static bool started = false;
    // A second run would find the static state of the first one, so it aborts before anything is
    // touched.
    if (started) {
        std::fprintf(stderr,
                     "This process has had its card: the firmware's state is static. Run each test alone.\n");
        std::abort();
    }
    started = true;
    // Must come before the devices are attached: shared_window() makes the core link, which reads
    // the folder, the core and `joins` from card_options() just once.
    options() = chosen;
    door::spr_write(door::SPR_PVR, 0x80040202);  // the processor's version
    card_catch_wild_accesses();
    for (const Place& place : places) bus_attach(place.device(), place.address, place.size);
    static auto* time_limit = new Event([] { card_end(End::TIME_UP); });
    // The boot monitor leaves the shared window in a block translation of 256 MB.
    door::spr_write(door::SPR_DBAT0U + 2, CoreLink::ADDRESS | 0x1FFE);
    door::spr_write(door::SPR_DBAT0U + 3, CoreLink::ADDRESS | 0x12);
    input_signals_start();
    if (!chosen.folder.empty()) pace_watch();
    // Counted in card time, not host time; 0 leaves the event unset, so the card runs until
    // something else ends it.
    if (chosen.time_limit) time_limit->at(chosen.time_limit);

    alignas(16) static uint8_t boot_stack[0x80000];
    static Start start;
    // Filled in before the switch, because power_up reads it through a pointer from the other
    // stack.
    start = {function, argument};
    static door::context boot;
    const uint32_t low = door::to_address(boot_stack);
    // Low end, size and first stack pointer: the stack grows down, so it begins at low + 0x80000.
    door::context_make(&boot, low, sizeof boot_stack, low + sizeof boot_stack, power_up, &start);
    // Comes back only when card_end switches to host_context; by then `ended` holds the reason.
    door::context_switch(&boot);
    return ended;
}

void card_end(End how) {
    // Has to be stored before the switch, since nothing after it runs in this context and card_run
    // returns this value.
    ended = how;
    door::context_switch(&host_context);
    std::abort();  // the card's contexts never run again
}

// Hands out pieces of one static block in order and takes none back. `used` stays a multiple of
// 16, so every piece is aligned: a request for 5 bytes advances it by 16, one for 17 by 32. As the
// block is itself a multiple of 16 long, rounding up after the check cannot pass its end.
static char* low_memory(size_t size) {
    alignas(16) static char bytes[0x20000];
    static size_t used = 0;
    if (used + size > sizeof bytes) {
        std::fprintf(stderr, "The card's arguments are too long.\n");
        std::exit(2);
    }
    char* place = bytes + used;
    used += (size + 15) & ~size_t(15);
    return place;
}

char* card_low_copy(const std::string& text) {
    // The extra byte is the terminating null, which c_str() supplies.
    return static_cast<char*>(std::memcpy(low_memory(text.size() + 1), text.c_str(), text.size() + 1));
}

char** card_low_copy(const std::vector<std::string>& texts) {
    // One pointer more than there are texts, for the closing null; an empty list still gives a
    // valid array holding just that null.
    auto** copies = reinterpret_cast<char**>(low_memory((texts.size() + 1) * sizeof(char*)));
    for (size_t i = 0; i < texts.size(); ++i) copies[i] = card_low_copy(texts[i]);
    copies[texts.size()] = nullptr;
    return copies;
}

}  // namespace board

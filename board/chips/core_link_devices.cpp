// How the card sees what its cores share: the window as memory, the message registers as interrupts.
#include "board/card.h"
#include "board/chips/mpic.h"
#include "board/host/core_link.h"
#include "board/host/pace.h"

namespace board {

constexpr unsigned MESSAGE_SOURCE = 68;

// A slot's line is up while its value waits for the core that receives it.
static void drive_lines(const CoreLink& link) {
    const uint32_t waiting = link.message_status() & link.message_enabled();
    // Each core receives on every other slot: core 0 drives the lines of slots 0 and 2 (sources 68
    // and 70), core 1 those of slots 1 and 3 (69 and 71).
    for (unsigned slot = card_options().core; slot < 4; slot += 2)
        mpic_set_line(MESSAGE_SOURCE + slot, waiting >> slot & 1);
}

// Read once, when the link is first made; setting it later has no effect.
bool core_link_unnoticed = false;

CoreLink& core_link() {
    static CoreLink* link = [] {
        const CardOptions& card = card_options();
        const bool noticed = card.core && !core_link_unnoticed;
        // A card that does not join starts the shared memory afresh. One that joins keeps it, and
        // a core other than 0 also announces itself with JOIN unless core_link_unnoticed is set.
        const auto start = !card.joins ? CoreLink::FRESH : noticed ? CoreLink::JOIN : CoreLink::KEEP;
        auto* made = new CoreLink(card.folder, start);
        // Uses `made` rather than core_link(), which would enter its own static initialiser again
        // if a change came before that had finished.
        made->on_change = [made] { drive_lines(*made); };
        return made;
    }();
    return *link;
}

// Compares the link's change counter with the last one seen, so a call without news costs little
// and returns false. With news it sets the interrupt lines again, as the values may have come from
// the other core.
bool message_registers_look() {
    static uint32_t seen = 0;
    const uint32_t changes = core_link().changes();
    if (changes == seen) return false;
    seen = changes;
    drive_lines(core_link());
    if (core_link().joined()) pace_keep();
    return true;
}

namespace {

class MessageRegisters : public Device {
    enum : uint64_t { ENABLE = 0x100, STATUS = 0x110 };

    uint64_t read(uint64_t offset, unsigned) override {
        if (offset == ENABLE) return core_link().message_enabled();
        if (offset == STATUS) return core_link().message_status();
        // Message registers lie 0x10 apart: offset 0x20 is register 2, while 0x24 falls between
        // two and reads as 0.
        return offset < 0x40 && offset % 0x10 == 0 ? core_link().message_read(unsigned(offset / 0x10)) : 0;
    }
    void write(uint64_t offset, unsigned, uint64_t value) override {
        if (offset == ENABLE) core_link().message_enable(uint32_t(value));
        if (offset < 0x40 && offset % 0x10 == 0)
            core_link().message_write(unsigned(offset / 0x10), uint32_t(value));
    }
};

}  // namespace

Device& shared_window() {
    static Device& window = plain_memory(core_link().memory(), CoreLink::BYTES);
    return window;
}

Device& message_registers() {
    static auto* registers = new MessageRegisters;
    return *registers;
}

}  // namespace board

#include "board/chips/cpld.h"

#include "board/chips/watchdog.h"

namespace board {

// The Spartan is held in reset while PROGRAM is 0. INIT says that it takes data, DONE that it runs.
enum : uint32_t { STROBE = 1, STATUS = 5, IDENTITY = 7, DATA = 9, PROGRAM = 12 };
enum : uint64_t { DONE = 1, INIT = 2 };

static void strobe(RuleRegisters&, uint32_t, uint64_t value) { watchdog().write(0, 4, value); }
static void program(RuleRegisters& words, uint32_t, uint64_t released) {
    words.show(STATUS, released & 1 ? words.shown(STATUS) | INIT : 0);
}
static void configure(RuleRegisters& words, uint32_t, uint64_t) {
    if (words.shown(STATUS) & INIT) words.show(STATUS, INIT | DONE);
}

RuleRegisters& cpld() {
    static auto* const words = [] {
        auto* w = new RuleRegisters(3, 4);
        w->add({{STROBE, 0, strobe}, {STATUS, INIT}, {DATA, 0, configure}, {PROGRAM, 1, program}});
        w->show(IDENTITY, 0xA);  // until it is written
        return w;
    }();
    return *words;
}

}  // namespace board

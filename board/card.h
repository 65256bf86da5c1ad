// The card as a whole: its options, its start and its end. One card a process.
#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "board/processor/clock.h"

namespace board {

struct CardOptions {
    std::string folder;    // flash, CompactFlash, clock and environment; empty: none are kept
    unsigned dip = 0;      // DIP switches
    unsigned product = 5;  // product code
    unsigned core = 0;     // which of the processor's cores this process plays
    bool joins = false;    // the card is on already: the memory that the cores share stays as it is
    uint64_t time_limit = 600 * TICKS_PER_S;  // card time after which the card is stopped; 0: none
};
const CardOptions& card_options();

enum class End {
    FINISHED,  // card_end was called: a test's body returned, the wanted text was printed
    RESET,     // the watchdog bit
    TIME_UP,   // the card's time was used up
    LEFT,      // the firmware left for the boot monitor
};

// Powers the card up and runs `start` on the boot stack, until the card ends.
End card_run(const CardOptions& options, void (*start)(void*), void* argument);
// Ends it from inside, from a device, an event or a firmware thread.
[[noreturn]] void card_end(End how);

// A copy of a text or of an argument list below 2 GiB, as the loader would leave it.
char* card_low_copy(const std::string& text);
char** card_low_copy(const std::vector<std::string>& texts);  // ends with a null

}  // namespace board

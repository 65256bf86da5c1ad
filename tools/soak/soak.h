// Does everything at once and at random to a card with its walls up, in rounds. Meanwhile threads are held up
// wherever they are, each output frame is judged, and no field's work may be missed for long. After each round
// the first signals, settings and layouts are sent again, and the card must be as it was when it was fresh. The
// first finding ends the card. The same build and seed give the same run; a longer run begins as the shorter
// one does.
//     tools/build.sh soak soak && build/soak/soak SEED SECONDS     optimised
//     tools/build.sh test soak && build/test/soak SEED SECONDS     with the sanitizers
#pragma once
#include "board/card.h"
#include "tools/soak/judges.h"

namespace tools {

struct SoakOptions {
    uint64_t seed = 1;
    double seconds = 60;   // of card time, in which the operators work; the judging comes on top
    bool verbose = false;  // prints the console, and each action with its time
};

struct SoakReport {
    Findings findings;
    std::string console;   // its end
    unsigned rounds = 0;   // that have begun
    unsigned seconds = 0;  // of card time, in all
    unsigned most_missed =
        0;  // fields of an input or frames of the outputs in a row, whose work came too late
    struct Count {
        unsigned done, refused;
    };
    std::map<std::string, Count> actions;
    uint64_t fingerprint = 0;  // of all that the console has printed, and when
};

// Before the card of that folder, a new one, is switched on. The report is complete after `soak_ended`.
const SoakReport& soak_begin(const std::string& folder, const SoakOptions& options);
void soak_ended(board::End how);

}  // namespace tools

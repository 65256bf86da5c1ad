// The last two samples of a signal that is 0 or 1.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct EdgeState {
    u8 previous = 0, current = 0;

    void clear() { *this = {}; }
    void update(u8 value) { *this = {current, value}; }
    bool rose() const { return previous == 0 && current == 1; }
    void copyTo(EdgeState* target) const { *target = *this; }
    void assign(const EdgeState& source) { *this = source; }
};

}  // namespace mv

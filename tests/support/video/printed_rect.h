// A rectangle in the message of a failed expectation.
#pragma once
#include <ostream>

#include "lib/util/geometry/rect.h"

namespace mv {

inline void PrintTo(const Rect& r, std::ostream* out) {
    *out << r.x << "," << r.y << " " << r.w << "x" << r.h;
}

}  // namespace mv

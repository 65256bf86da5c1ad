// Logarithms of picture sizes, by which a scaler chooses its filters without floating point.
#pragma once
#include "lib/util/types.h"

namespace mv {

class MVScalerLnLut {
  public:
    virtual u32 getSize();
    // 2340.758 * log2(x + 1) in 16 bits with a sign: negative from x = 16368 on, which no picture reaches.
    virtual int lookup(u32 x);
};

}  // namespace mv

// One caption service of digital television: what was sent for it and waits for its decoder.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct captionService {
    u32 count;  // of the bytes that wait
    u8 *read, *write;
    u8 delayed;  // the service asked its decoder to wait
    u8 data[128];

    void reset() {
        count = 0;
        read = write = data;
        delayed = 0;
    }
};

}  // namespace mv

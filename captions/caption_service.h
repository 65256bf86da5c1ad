// One caption service of digital television: what was sent for it and waits for its decoder.
#pragma once
#include <cstring>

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
    bool put(const u8* bytes, u32 n) {  // false: there is no room for them
        if (n > sizeof data - count) return false;
        read = static_cast<u8*>(memmove(data, read, count));
        memcpy(read + count, bytes, n);
        count += n;
        write = read + count;
        return true;
    }
    void take(u32 n) {
        read += n;
        count -= n;
    }
};

}  // namespace mv

// A text of up to N code points, as objects keep it. More is cut off. Each `set` says whether it has changed.
#pragma once
#include <algorithm>
#include <cstring>

#include "lib/util/number.h"
#include "lib/util/unicode/ustr.h"

namespace mv {

template <u32 N>
struct ShortText {
    static constexpr u32 MAX_LENGTH = N;

    u32 length = 0;
    u32 codes[N] = {};

    bool set(const u32* from, u32 count) {
        count = min(count, N);
        if (u32_array_equal(from, count, codes, length) == 0) return false;
        length = u32_array_copy(codes, N, from, count);
        return true;
    }

    // Each byte before the first zero is one code point, as in Latin-1.
    bool setBytes(const char* text, u32 count = N) {
        u32 wide[N] = {}, n = 0;
        for (; n < min(count, N) && text[n]; ++n) wide[n] = u8(text[n]);
        return set(wide, n);
    }
};

}  // namespace mv

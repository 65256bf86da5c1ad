#include "lib/util/digests/bytes32.h"

#include <cstring>

namespace mv {

void clear32(u8 id[32]) { memset(id, 0, 32); }

bool bytes32_is_zero(const u8 id[32]) {
    static constexpr u8 none[32] = {};
    return bytes32_equal(id, none);
}

bool bytes32_equal(const u8 a[32], const u8 b[32]) { return memcmp(a, b, 32) == 0; }

char* hex_encode32(const u8 id[32], char text[65]) {
    char* next = text;
    for (u32 i = 0; i < 32; ++i) {
        *next++ = "0123456789abcdef"[id[i] >> 4];
        *next++ = "0123456789abcdef"[id[i] & 15];
    }
    *next = 0;
    return text;
}

bool hex_decode32(u8 id[32], const char* text) {
    const auto digit = [](u8 c) { return c < 'a' ? c - '0' : c - 'a' + 10; };
    for (u32 i = 0; i < 32; ++i, text += 2) {
        if (!text[0] || !text[1]) return false;
        id[i] = u8(digit(u8(text[0])) * 16 + digit(u8(text[1])));
    }
    return true;
}

}  // namespace mv

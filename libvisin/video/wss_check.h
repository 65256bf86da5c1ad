// Checks a word of wide-screen signalling that a receiver has captured, and takes its 14 data bits out.
// This card's receivers capture none.
#pragma once
#include "lib/util/types.h"

namespace mv::visin {

constexpr u16 WSS_CAPTURED = 0x8000, WSS_DAMAGED = 0x4000;

// Eight ones and then the capture, from bit 0 on, must be a multiple of x^8 + x^4 + x^3 + x^2 + 1: its top
// byte is a CRC. The result is WSS_CAPTURED with the data or with WSS_DAMAGED; false and 0 for no capture.
constexpr bool wss_check(u32 capture, u16* result) {
    constexpr u32 POLYNOMIAL = 0x11D;
    u32 rest = 0xFF;
    for (u32 bit = 0; bit < 32; ++bit) {
        rest = rest << 1 | (capture >> bit & 1);
        if (rest > 0xFF) rest ^= POLYNOMIAL;
    }
    const u32 data = (capture >> 16 & 0xF) | (capture >> 8 & 0xF) << 4 | (capture & 0x3F) << 8;
    *result = capture ? u16(WSS_CAPTURED | (rest ? WSS_DAMAGED : data)) : 0;
    return capture != 0;
}

}  // namespace mv::visin

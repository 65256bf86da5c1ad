// The table of the polynomial 0x1021, most significant bit first, from which several CRC-16 are made: they
// differ in their start value and in how the next byte comes in.
#pragma once
#include <array>

#include "lib/util/types.h"

namespace mv {

inline constexpr std::array<u16, 256> crc16_table = [] {
    std::array<u16, 256> table{};
    for (u32 i = 0; i < 256; ++i) {
        u32 rest = i << 8;
        for (int bit = 0; bit < 8; ++bit) rest = rest << 1 ^ (rest & 0x8000 ? 0x1021 : 0);
        table[i] = u16(rest);
    }
    return table;
}();

}  // namespace mv

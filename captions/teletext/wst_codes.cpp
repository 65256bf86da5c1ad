#include "captions/teletext/wst_codes.h"

#include <assert.h>

#include <array>
#include <bit>

namespace mv {
namespace {

template <class T, class Entry>
constexpr std::array<T, 256> table_of(Entry entry) {
    std::array<T, 256> table = {};
    for (u32 byte = 0; byte < 256; ++byte) table[byte] = T(entry(byte));
    return table;
}

// ---- Hamming 8/4

constexpr u8 HAMMING_8[16] = {0x15, 0x02, 0x49, 0x5E, 0x64, 0x73, 0x38, 0x2F,
                              0xD0, 0xC7, 0x8C, 0x9B, 0xA1, 0xB6, 0xFD, 0xEA};

struct Nibble {
    u8 value;
    u16 errors;
};
constexpr auto NIBBLES = table_of<Nibble>([](u32 byte) -> Nibble {
    for (u8 value = 0; value < 16; ++value) {
        const u32 wrong = u32(std::popcount(byte ^ HAMMING_8[value]));
        if (wrong <= 1) return {value, u16(wrong * WST_CORRECTED)};
    }
    return {0, WST_UNCORRECTABLE};
});

// ---- Hamming 24/18. Positions count from 1; the powers of two hold check bits, 24 the parity of all.

constexpr u32 DATA = 0x3FFFF, SYNDROME_SHIFT = 24, NO_ERROR = 0x1F, PARITY = 1 << 29, PARITY_POSITION = 24;

// What a bit that is set adds to a triplet's data, syndrome and parity.
constexpr u32 share_of(u32 position) {
    if (position == PARITY_POSITION) return PARITY;
    const u32 data = std::has_single_bit(position) ? 0 : 1u << (position - u32(std::bit_width(position)) - 1);
    return data | position << SYNDROME_SHIFT | PARITY;
}
constexpr auto shares_of_byte(u32 n) {
    return table_of<u32>([n](u32 byte) {
        u32 sum = 0;
        for (u32 bit = 0; bit < 8; ++bit) sum ^= byte >> bit & 1 ? share_of(8 * n + bit + 1) : 0;
        return sum;
    });
}
constexpr std::array<u32, 256> SHARES[3] = {shares_of_byte(0), shares_of_byte(1), shares_of_byte(2)};

// ---- x^16 + x^9 + x^7 + x^4 + 1, lowest bit first

constexpr auto CRC_REMAINDERS = table_of<u16>([](u32 rest) {
    for (u32 bit = 0; bit < 8; ++bit) rest = rest >> 1 ^ (rest & 1 ? 0x8940 : 0);
    return rest;
});

}  // namespace

u8 toHamming8(u32 byte) {
    assert(byte <= 0x0F);
    return HAMMING_8[byte];
}

u8 decodeHamming84(u8 byte, u32* errors) {
    *errors += NIBBLES[byte].errors;
    return NIBBLES[byte].value;
}

u32 toHamming24(u32 data) {
    assert(data <= 0x3FFFF);
    u32 word = 0, sum = 0;
    const auto set = [&](u32 position) {
        word |= 1u << (position - 1);
        sum ^= share_of(position);
    };
    for (u32 position = 1; position < PARITY_POSITION; ++position)
        if (share_of(position) & data) set(position);
    for (u32 position = 1; position < PARITY_POSITION; position *= 2)
        if (!(sum >> SYNDROME_SHIFT & position)) set(position);
    if (!(sum & PARITY)) set(PARITY_POSITION);
    return word;
}

u32 decodeHamming2418(const u8 bytes[3], u32* errors) {
    const u32 sum = SHARES[0][bytes[0]] ^ SHARES[1][bytes[1]] ^ SHARES[2][bytes[2]];
    const u32 wrong = (sum >> SYNDROME_SHIFT & NO_ERROR) ^ NO_ERROR;  // the position of a single error
    if (sum & PARITY && !wrong) return sum & DATA;
    if (sum & PARITY || wrong >= PARITY_POSITION) {
        *errors += WST_UNCORRECTABLE;
        return DATA;
    }
    *errors += WST_CORRECTED;
    return (sum ^ share_of(wrong ? wrong : PARITY_POSITION)) & DATA;
}

u16 crc16Idl(u16 crc, const u8* data, u32 length) {
    for (u32 n = 0; n < length; ++n) crc = u16(CRC_REMAINDERS[crc & 0xFF] ^ crc >> 8 ^ data[n] << 8);
    return crc;
}

}  // namespace mv

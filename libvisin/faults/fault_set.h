// The faults that stand on an input, a bit for each. A fault's bit is not its id: the registry tells which it
// has. Bit n is bit n % 32 of word n / 32; what lies outside the set reads 0 and can't be written.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum class fault_bit_t : u32 {};
constexpr fault_bit_t NO_FAULT_BIT{~0u};

struct FaultSet {
    static constexpr u32 WORDS = 9, BITS_PER_WORD = 32, BITS = WORDS * BITS_PER_WORD;
    static constexpr u32 TALLY_WORD = 3;  // in a status packet its low byte is the input's eight tallies

    u32 words[WORDS] = {};

    static constexpr bool holds(u32 word, u32 bit) { return word < WORDS && bit < BITS_PER_WORD; }

    constexpr int getBit(u32 word, u32 bit) const {  // -1 outside the set
        return holds(word, bit) ? int(words[word] >> bit & 1) : -1;
    }
    constexpr int setBit(u32 word, u32 bit, bool state) {  // 0, or -1 outside the set
        if (!holds(word, bit)) return -1;
        words[word] = (words[word] & ~(1u << bit)) | u32(state) << bit;
        return 0;
    }
    constexpr bool test(fault_bit_t n) const {
        return getBit(u32(n) / BITS_PER_WORD, u32(n) % BITS_PER_WORD) == 1;
    }
    constexpr u32* word(u32 w) { return w < WORDS ? &words[w] : nullptr; }
    constexpr void clearWord(u32 w) {
        if (w < WORDS) words[w] = 0;
    }
    constexpr void clear() { *this = {}; }
    bool operator==(const FaultSet&) const = default;
};

// One for each of several inputs.
template <u32 INPUTS>
struct FaultSetTable {
    FaultSet sets[INPUTS];

    constexpr u32* word(u32 input, u32 w) { return input < INPUTS ? sets[input].word(w) : nullptr; }
    constexpr void clear() { *this = {}; }
};

}  // namespace mv

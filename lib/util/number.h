// Numbers kept within their bounds. The card's processor forgives a conversion out of range, others don't:
// every real number that is not known to fit becomes an integer through to_integer.
#pragma once
#include <limits>
#include <type_traits>

#include "lib/util/types.h"

namespace mv {

// Of two that are equal or can't be compared, the second.
template <class T>
constexpr T min(T a, T b) {
    return a < b ? a : b;
}
template <class T>
constexpr T max(T a, T b) {
    return b < a ? a : b;
}
template <class T>
constexpr T abs(T v) {
    return v >= 0 ? v : -v;
}
template <class T>
constexpr T clamp(T v, T low, T high) {
    return v < low ? low : high < v ? high : v;
}

// Cuts the fraction off; what is out of range becomes the nearest T, not-a-number the lowest.
template <class T>
constexpr T to_integer(double v) {
    constexpr T low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    return !(v > double(low)) ? low : v >= double(high) ? high : T(v);
}

// Bit i tells whether the i-th of `count` integers is not 0.
template <class... A>
constexpr u32 bits_from_args(u32 count, A... a) {
    u32 bits = 0, i = 0;
    ((bits |= u32(i < count && a != 0) << i, ++i), ...);
    return bits;
}

// Replaces `width` bits of a word, fewer than it has, from bit `shift` on.
template <class T>
constexpr void set_field(T& word, u32 shift, u32 width, std::type_identity_t<T> value) {
    const T mask = T(((T(1) << width) - 1) << shift);
    word = T((word & ~mask) | (value << shift & mask));
}

// To the next multiple of a power of two.
template <class T>
constexpr T round_up(T v, std::type_identity_t<T> power) {
    return (v + power - 1) & ~(power - 1);
}

// What a digit or letter counts in the bases up to 36; 36 for any other character.
constexpr u32 digit_value(char c) {
    if (c >= '0' && c <= '9') return u32(c - '0');
    if (c >= 'a' && c <= 'z') return u32(c - 'a') + 10;
    if (c >= 'A' && c <= 'Z') return u32(c - 'A') + 10;
    return 36;
}

// As in the C library of a machine whose long has 32 bits: a number out of range becomes the nearest one.
u32 strtoul(const char* text, const char** end, u32 base);
s32 strtol(const char* text, const char** end, u32 base);

}  // namespace mv

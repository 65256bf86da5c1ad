// Exact fractions in lowest terms, for frame rates and clock ratios. T is unsigned and wraps: a difference
// below 0, or a product that is too large even after the factors were reduced, is wrong without notice.
#pragma once
#include <assert.h>

#include "lib/util/types.h"

namespace mv {

constexpr u64 gcd(u64 a, u64 b) {
    while (b) {
        const u64 rest = a % b;
        a = b;
        b = rest;
    }
    return a ? a : 1;
}

template <class T>
class fraction_t {
  public:
    constexpr fraction_t(T n) : _num(n), _den(1) {}
    constexpr fraction_t(T n, T d) {
        assert_in("fraction_t<T>::fraction_t(const T&, const T&) [with T = uint64_t]", 0 != d);
        const T g = gcd(n, d);
        _num = n / g;
        _den = d / g;
    }

    constexpr T num() const { return _num; }
    constexpr T den() const { return _den; }
    constexpr T to_nearest() const { return (_num + _den / 2) / _den; }  // a half goes up

    constexpr fraction_t operator+(const fraction_t& b) const {
        const T g = gcd(_den, b._den);
        return {_num * (b._den / g) + b._num * (_den / g), _den * (b._den / g)};
    }
    constexpr fraction_t operator-(const fraction_t& b) const {
        const T g = gcd(_den, b._den);
        return {_num * (b._den / g) - b._num * (_den / g), _den * (b._den / g)};
    }
    constexpr fraction_t operator*(const fraction_t& b) const {
        const T g1 = gcd(_num, b._den), g2 = gcd(_den, b._num);
        return {(_num / g1) * (b._num / g2), (_den / g2) * (b._den / g1)};
    }
    constexpr fraction_t operator/(const fraction_t& b) const {
        const T g1 = gcd(_num, b._num), g2 = gcd(_den, b._den);
        return {(_num / g1) * (b._den / g2), (_den / g2) * (b._num / g1)};
    }
    constexpr bool operator<(const fraction_t& b) const {
        const T g1 = gcd(_num, b._num), g2 = gcd(_den, b._den);
        return (_num / g1) * (b._den / g2) < (b._num / g1) * (_den / g2);
    }
    constexpr bool operator>=(const fraction_t& b) const { return !(*this < b); }

  private:
    T _num, _den;
};

}  // namespace mv

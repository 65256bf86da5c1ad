// Division where a divisor of 0 can occur and means "nothing": the result is 0 then.
#pragma once

namespace mv {

template <class T>
constexpr T quotient(T a, T b) {
    return b == 0 ? 0 : a / b;
}

// Rounded up; for numbers without a sign.
template <class T>
constexpr T quotient_up(T a, T b) {
    return b == 0 ? 0 : a / b + (a % b != 0);
}

}  // namespace mv

/*
 * Checks conversions, comparisons, rounding and number parsing where plain C++ would be undefined
 * or would depend on the host. Real numbers are cut towards zero and limited to the target's
 * range, and the parsers are compared with the host's strtoll.
 */
#include "lib/util/number.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>

namespace mv {
namespace {

TEST(Number, RealNumbersOutOfRangeBecomeTheNearestInteger) {
    EXPECT_EQ(to_integer<s32>(-3.99), -3);
    EXPECT_EQ(to_integer<s32>(2147483646.5), 2147483646);
    EXPECT_EQ(to_integer<s32>(3e9), 2147483647);
    EXPECT_EQ(to_integer<s32>(-INFINITY), -2147483647 - 1);
    EXPECT_EQ(to_integer<u32>(3e9), 3000000000u);
    EXPECT_EQ(to_integer<u32>(-0.5), 0u);
    // NaN has no nearest integer and becomes 0.
    EXPECT_EQ(to_integer<u8>(NAN), 0);
    EXPECT_EQ(to_integer<s64>(9.3e18), INT64_MAX);
    // This is 2 to the 64th, one more than the largest u64.
    EXPECT_EQ(to_integer<u64>(18446744073709551616.0), UINT64_MAX);
}

TEST(Number, TheSecondOfTwoThatDontCompare) {
    EXPECT_EQ(min(2.0f, 1.0f) + max(2.0f, 1.0f), 3.0f);
    // A comparison with NaN is false, and then the second argument is returned, so swapping the
    // arguments changes the result.
    EXPECT_EQ(min(NAN, 1.0f), 1.0f);
    EXPECT_EQ(max(NAN, 1.0f), 1.0f);
    EXPECT_TRUE(std::isnan(min(1.0f, NAN)));
    EXPECT_TRUE(std::isnan(max(1.0f, NAN)));
}

TEST(Number, RoundsUpToAPowerOfTwo) {
    EXPECT_EQ(round_up(0u, 4096), 0u);
    EXPECT_EQ(round_up(1u, 4096), 4096u);
    EXPECT_EQ(round_up(4096u, 4096), 4096u);
    // The mask must be as wide as the value, or the bits above 32 would be lost.
    EXPECT_EQ(round_up(u64(0x1'0000'0001), 16), 0x1'0000'0010u);
}

TEST(Number, TextsAreReadAsWithA32BitLong) {
    for (const char* text : {"",           "0",           "42",          "  \t-17 apples",
                             "+5",         "-",           "+ 5",         "0x1F",
                             "0X",         "0xg",         "077",         "08",
                             "1.5",        "zz",          "7fffffff",    "2147483647",
                             "2147483648", "-2147483648", "-2147483649", "4294967295",
                             "4294967296", "99999999999"}) {
        for (int base : {0, 2, 8, 10, 16, 36}) {
            SCOPED_TRACE(testing::Message() << '"' << text << "\" in base " << base);
            char* host_end;
            // The host's 64 bits hold all these texts exactly: even eleven digits in base 36 stay
            // below 36 to the 11th, about 1.3e17.
            const long long host = std::strtoll(text, &host_end, base);
            const char* end;
            EXPECT_EQ(strtol(text, &end, u32(base)), clamp<s64>(host, INT32_MIN, INT32_MAX));
            EXPECT_EQ(end, host_end);
            // strtoul accepts a minus sign and wraps: -17 becomes 4294967279. What counts is the
            // size without the sign, so -2147483649 still fits and gives 2147483647, while
            // 4294967296 gives the maximum.
            const bool fits = std::llabs(host) <= UINT32_MAX;
            EXPECT_EQ(strtoul(text, &end, u32(base)), fits ? u32(host) : UINT32_MAX);
            EXPECT_EQ(end, host_end);
        }
    }
    EXPECT_EQ(strtoul("12", nullptr, 10), 12u);
}

}  // namespace
}  // namespace mv

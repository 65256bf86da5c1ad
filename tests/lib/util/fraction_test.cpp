/*
 * Checks that fractions of u64 come out reduced after every operation shown, that they compare and
 * round by value, and that a zero denominator stops the card. Results are compared as text,
 * because a comparison by value could hide an unreduced fraction.
 */
#include "lib/util/fraction.h"

#include "tests/support/card_test.h"

namespace mv {
namespace {

using fraction = fraction_t<u64>;

// As text, so that a difference in either part shows.
std::string text(const fraction& f) { return std::to_string(f.num()) + '/' + std::to_string(f.den()); }

TEST(Fraction, StaysInLowestTerms) {
    const fraction film(24000, 1001), half(1, 2);
    EXPECT_EQ(text({0, 5}), "0/1");
    EXPECT_EQ(text({6, 4}), "3/2");
    EXPECT_EQ(text(half + fraction(1, 6)), "2/3");
    EXPECT_EQ(text(fraction(3, 4) - half), "1/4");
    EXPECT_EQ(text(film * fraction(1001, 1000)), "24/1");
    // 24000/1001 times 7/24 is 7000/1001, and the common factor 7 leaves 1000/143.
    EXPECT_EQ(text(film / fraction(24, 7)), "1000/143");
    EXPECT_EQ(text(half + 3), "7/2");
    EXPECT_EQ(text(film * 2002), "48000/1");
    EXPECT_EQ(text(film / 48000), "1/2002");
    EXPECT_EQ(text(half - fraction(3, 4)), std::to_string(~0ull) + "/4");  // wraps
    // The factors are reduced first, so that nothing is lost.
    EXPECT_EQ(text(fraction(1ull << 63, 3) * fraction(9, 1ull << 62)), "6/1");
    // A divisor of 1 instead of 0 means that dividing by the result cannot fail.
    EXPECT_EQ(gcd(0, 0), 1u);
}

TEST(Fraction, ComparesAndRounds) {
    const fraction ntsc(60000, 1001);
    // 60000/1001 is about 59.94, so it must fall between 59 and 60 without being rounded first.
    EXPECT_TRUE(ntsc < 60);
    EXPECT_FALSE(ntsc < 59);
    EXPECT_TRUE(fraction(1ull << 62, 3) >= fraction((1ull << 62) - 3, 3));
    EXPECT_FALSE(ntsc < ntsc);
    EXPECT_EQ(fraction(0).to_nearest(), 0u);
    // A half goes up: 5/2 gives 3.
    EXPECT_EQ(fraction(5, 2).to_nearest(), 3u);
    EXPECT_EQ(fraction(7, 3).to_nearest(), 2u);
}

using FractionOnTheCard = CardTest;

TEST_F(FractionOnTheCard, DividingByZeroPanics) {
    expect_panic("abort", [] { fraction(1, 2) / 0; });
    EXPECT_TRUE(printed("assertion \"0 != d\" failed")) << console();
    // The message must name the constructor and its type, since that tells where the zero came in.
    EXPECT_TRUE(printed("fraction_t(const T&, const T&) [with T = uint64_t]\"")) << console();
}

}  // namespace
}  // namespace mv

/*
 * Checks a colour packed into one word, red in the top byte down to alpha in the lowest, where
 * full alpha is 0x80 and not 0xff. Setters, arithmetic and float conversion are judged by the word
 * they leave. Values beyond a channel must stop at its end and not spill into the next.
 */
#include "libvisout/src/oxu/colour.h"

#include <cmath>

#include "tests/support/card_test.h"

namespace mv {
namespace {

using ColourTest = CardTest;

// type_identity_t keeps the argument out of deduction, so a plain 256 converts to the parameter
// type of the method.
template <class Argument>
u32 after(u32 word, void (Colour::*change)(Argument), std::type_identity_t<Argument> argument) {
    Colour colour(word);
    (colour.*change)(argument);
    return colour.word;
}

TEST_F(ColourTest, ArithmeticStaysWithinTheChannels) {
    const float wild[] = {-1, 7, NAN, INFINITY};
    // Brighten and darken take percentages: brightening by 50 turns 100 into 150, and 200 into
    // 300, which is held at 0xff.
    const std::pair<u32, u32> cases[] = {
        {after(0x01020304, &Colour::setRed, u32(-1)), 0xff020304},
        {after(0x01020304, &Colour::setGreen, 256), 0x01ff0304},
        {after(0x01020304, &Colour::setBlue, 0x7f), 0x01027f04},
        {after(0x01020304, &Colour::setAlpha, 300), 0x01020380},
        {after(0xc8640140, &Colour::brighten, 50), 0xff960140},
        {after(0xc8640140, &Colour::brighten, -100), 0x00000040},
        {after(0xc8640140, &Colour::brighten, INT32_MAX), 0xffffff40},
        {after(0xc8640340, &Colour::darken, 50), 0x64320140},
        {after(0xc8640140, &Colour::darken, 300), 0x00000040},
        {after(0xff000020, &Colour::blendOver, Colour::HALF_BLUE), 0x3f00bf80},
        {Colour::lerp(Colour::BLACK, Colour::RED, 0.5f).word, 0x80000080},
        {Colour::lerp(Colour::HALF_GREEN, Colour::RED, 1).word, 0x00ff0040},
        {Colour::lerp(Colour::GREEN, Colour::HALF_RED, 2).word, 0x00ff0080},
        {Colour::average(Colour::WHITE, Colour(0x01020304)).word, 0x80808142},
        {Colour::fromFloat4(wild).word, 0x00ff0080},
    };
    for (const auto& c : cases) EXPECT_EQ(hex(c.first), hex(c.second)) << "case " << &c - cases;
    EXPECT_FALSE(Colour(0x7f).isOpaque() || Colour(0xff).isOpaque());
}

TEST_F(ColourTest, EveryValueSurvivesAsFloats) {
    for (u32 v = 0; v < 256; ++v) {
        // v % 129 keeps alpha within 0 to 0x80, so the constructor has nothing to clip.
        const Colour colour(v, 255 - v, v ^ 0x55, v % 129);
        float f[4];
        Colour::toFloat4(colour, f);
        EXPECT_EQ(hex(Colour::fromFloat4(f).word), hex(colour.word));
    }
}

TEST_F(ColourTest, TooMuchAlphaIsClippedWithAComplaint) {
    run([] {
        clear_console();
        EXPECT_EQ(Colour(1, 2, 3, 128).word, 0x01020380u);
        EXPECT_EQ(Colour(0, 0, 0, 200).word, 0x00000080u);
        // The exact match also shows that an alpha of 128 is accepted without a message.
        EXPECT_EQ(lines(), "Error: colour alpha val:0xc8 clipped to A_MAX:0x80 \n");
    });
}

}  // namespace
}  // namespace mv

// The colour of everything that is drawn, and the pixel of every surface: one native word of red, green, blue
// and alpha, red uppermost. Alpha runs from 0 to A_MAX = 128, not to 255: blending divides by a shift.
#pragma once
#include "lib/util/number.h"

namespace mv {

constexpr u32 A_MAX = 128;  // opaque

struct Colour {
    u32 word;

    Colour() = default;  // unset
    constexpr explicit Colour(u32 rgba) : word(rgba) {}
    constexpr Colour(u32 r, u32 g, u32 b, u32 a) { set(r, g, b, a); }
    bool operator==(const Colour&) const = default;

    // Only `set` looks at its alpha, and complains of one above A_MAX.
    constexpr void set(u32 r, u32 g, u32 b, u32 a) { setRGBA(r, g, b, a > A_MAX ? clippedAlpha(a) : a); }
    constexpr void setRGB(u32 r, u32 g, u32 b) { setRGBA(r, g, b, A_MAX); }
    constexpr void setRGBA(u32 r, u32 g, u32 b, u32 a) { word = r << 24 | g << 16 | b << 8 | a; }

    constexpr void setRed(u32 v) { set_field(word, 24, 8, min(v, 255u)); }
    constexpr void setGreen(u32 v) { set_field(word, 16, 8, min(v, 255u)); }
    constexpr void setBlue(u32 v) { set_field(word, 8, 8, min(v, 255u)); }
    constexpr void setAlpha(u32 v) { set_field(word, 0, 8, min(v, A_MAX)); }

    constexpr u32 getRed() const { return word >> 24; }
    constexpr u32 getGreen() const { return word >> 16 & 255; }
    constexpr u32 getBlue() const { return word >> 8 & 255; }
    constexpr u32 getAlpha() const { return word & 255; }
    constexpr bool isOpaque() const { return getAlpha() == A_MAX; }

    void brighten(s32 percent);
    void darken(s32 percent);
    void blendOver(Colour other);  // by this colour's alpha; the result is opaque

    // Mind the direction: t = 1 gives a, t = 0 gives b. To go from one colour towards another as t grows,
    // name the other first.
    static Colour lerp(Colour a, Colour b, float t);
    static Colour average(Colour a, Colour b);

    // Red, green, blue and alpha as 0 to 1. Every colour survives the round trip.
    static Colour fromFloat4(const float f[4]);
    static void toFloat4(Colour colour, float f[4]);

    static const Colour BLACK, WHITE, GREY, RED, GREEN, BLUE, YELLOW, MAGENTA, CYAN, ORANGE, LIGHT_GREY,
        DARK_GREY, LIGHT_RED, DARK_RED, LIGHT_GREEN, DARK_GREEN, LIGHT_BLUE, DARK_BLUE, LIGHT_YELLOW,
        DARK_YELLOW, LIGHT_MAGENTA, DARK_MAGENTA, LIGHT_CYAN, DARK_CYAN, DEEP_RED, TRANSPARENT, HALF_WHITE,
        HALF_BLACK, HALF_GREY, HALF_LIGHT_GREY, HALF_DARK_GREY, HALF_RED, HALF_GREEN, HALF_BLUE, HALF_YELLOW,
        HALF_MAGENTA, HALF_CYAN;

  private:
    static u32 clippedAlpha(u32 a);
};

void clampFloat4(float f[4]);  // to 0..1
bool equalFloat4(const float f[4], const float g[4]);

inline constexpr Colour Colour::BLACK{0x00000080};
inline constexpr Colour Colour::WHITE{0xffffff80};
inline constexpr Colour Colour::GREY{0x80808080};
inline constexpr Colour Colour::RED{0xff000080};
inline constexpr Colour Colour::GREEN{0x00ff0080};
inline constexpr Colour Colour::BLUE{0x0000ff80};
inline constexpr Colour Colour::YELLOW{0xffff0080};
inline constexpr Colour Colour::MAGENTA{0xff00ff80};
inline constexpr Colour Colour::CYAN{0x00ffff80};
inline constexpr Colour Colour::ORANGE{0xff660080};
inline constexpr Colour Colour::LIGHT_GREY{0xc0c0c080};
inline constexpr Colour Colour::DARK_GREY{0x40404080};
inline constexpr Colour Colour::LIGHT_RED{0xff808080};
inline constexpr Colour Colour::DARK_RED{0x80000080};
inline constexpr Colour Colour::LIGHT_GREEN{0x80ff8080};
inline constexpr Colour Colour::DARK_GREEN{0x00800080};
inline constexpr Colour Colour::LIGHT_BLUE{0x8080ff80};
inline constexpr Colour Colour::DARK_BLUE{0x00008080};
inline constexpr Colour Colour::LIGHT_YELLOW{0xffff8080};
inline constexpr Colour Colour::DARK_YELLOW{0x80800080};
inline constexpr Colour Colour::LIGHT_MAGENTA{0xff80ff80};
inline constexpr Colour Colour::DARK_MAGENTA{0x80008080};
inline constexpr Colour Colour::LIGHT_CYAN{0x80ffff80};
inline constexpr Colour Colour::DARK_CYAN{0x00808080};
inline constexpr Colour Colour::DEEP_RED{0xcc000080};
inline constexpr Colour Colour::TRANSPARENT{0x00000000};
inline constexpr Colour Colour::HALF_WHITE{0xffffff40};
inline constexpr Colour Colour::HALF_BLACK{0x00000040};
inline constexpr Colour Colour::HALF_GREY{0x80808040};
inline constexpr Colour Colour::HALF_LIGHT_GREY{0xc0c0c040};
inline constexpr Colour Colour::HALF_DARK_GREY{0x40404040};
inline constexpr Colour Colour::HALF_RED{0xff000040};
inline constexpr Colour Colour::HALF_GREEN{0x00ff0040};
inline constexpr Colour Colour::HALF_BLUE{0x0000ff40};
inline constexpr Colour Colour::HALF_YELLOW{0xffff0040};
inline constexpr Colour Colour::HALF_MAGENTA{0xff00ff40};
inline constexpr Colour Colour::HALF_CYAN{0x00ffff40};

}  // namespace mv

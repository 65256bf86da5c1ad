/*
 * Arithmetic on whole colours, done channel by channel. The mixing functions go through `mixed`,
 * whose constructor call checks the alpha, so they bring it within A_MAX first.
 */
#include "libvisout/src/oxu/colour.h"

#include "zyk/kprintf.h"

namespace mv {

// The colour whose red, green and blue are `mix` of those of a and b.
template <class Mix>
static Colour mixed(Colour a, Colour b, u32 alpha, Mix mix) {
    return {mix(a.getRed(), b.getRed()), mix(a.getGreen(), b.getGreen()), mix(a.getBlue(), b.getBlue()),
            alpha};
}

u32 Colour::clippedAlpha(u32 a) {
    kprintf("Error: colour alpha val:0x%x clipped to A_MAX:0x%x \n", a, A_MAX);
    return A_MAX;
}

static void scale(Colour& colour, s64 percent) {
    // 64 bits keep extreme percentages from overflowing, and the clamp catches both ends: at 150
    // percent, 100 becomes 150 and 200 becomes 255.
    const auto scaled = [&](u32 c) { return u32(clamp<s64>(percent * c / 100, 0, 255)); };
    colour.setRGBA(scaled(colour.getRed()), scaled(colour.getGreen()), scaled(colour.getBlue()),
                   colour.getAlpha());
}
void Colour::brighten(s32 percent) { scale(*this, 100 + s64(percent)); }
void Colour::darken(s32 percent) { scale(*this, 100 - s64(percent)); }

void Colour::blendOver(Colour other) {
    // An alpha byte can hold up to 255, and one above A_MAX would make A_MAX - a wrap round. The
    // shift by 7 divides by 128: HALF_WHITE over black gives 255 * 64 >> 7 = 127.
    const u32 a = min(getAlpha(), A_MAX);
    *this = mixed(*this, other, A_MAX,
                  [&](u32 over, u32 under) { return (over * a + under * (A_MAX - a)) >> 7; });
}

Colour Colour::lerp(Colour a, Colour b, float t) {
    const auto mix = [&](u32 x, u32 y) -> u32 {
        return to_integer<u8>(float(x) * t + float(y) * (1 - t) + 0.5f);
    };
    return mixed(a, b, min(mix(a.getAlpha(), b.getAlpha()), A_MAX), mix);
}

Colour Colour::average(Colour a, Colour b) {
    const auto mean = [](u32 x, u32 y) { return (x + y) >> 1; };
    return mixed(a, b, mean(a.getAlpha(), b.getAlpha()), mean);
}

Colour Colour::fromFloat4(const float f[4]) {
    // The factor is one more than the channel's maximum, so that dropping the fraction restores
    // what toFloat4 was given: 200 / 255 * 256 is about 200.8. A full alpha comes to 129, hence
    // the `min`.
    return {to_integer<u8>(f[0] * 256), to_integer<u8>(f[1] * 256), to_integer<u8>(f[2] * 256),
            min<u32>(to_integer<u8>(f[3] * (A_MAX + 1)), A_MAX)};
}

void Colour::toFloat4(Colour colour, float f[4]) {
    f[0] = float(colour.getRed()) * (1.0f / 255);
    f[1] = float(colour.getGreen()) * (1.0f / 255);
    f[2] = float(colour.getBlue()) * (1.0f / 255);
    f[3] = float(colour.getAlpha()) * (1.0f / A_MAX);
}

void clampFloat4(float f[4]) {
    for (int i = 0; i < 4; ++i) f[i] = clamp(f[i], 0.0f, 1.0f);
}

bool equalFloat4(const float f[4], const float g[4]) {
    return f[0] == g[0] && f[1] == g[1] && f[2] == g[2] && f[3] == g[3];
}

}  // namespace mv

// The arithmetic of all kernels, four pixels at a time in the compiler's vector types. A run is a source,
// which gives the paint for the next pixels, and an operation, which puts paint on them. Only kernels include
// this.
#pragma once
#include <cstring>

#include "libvisout/src/oxu/colour.h"

namespace mv::quad {

using Quad = u32 __attribute__((vector_size(16)));
// The same bits. A lane holds red and green, or blue and alpha, in either byte order.
using Lanes = u16 __attribute__((vector_size(16)));
using SignedLanes = s16 __attribute__((vector_size(16)));

inline Quad all(u32 word) { return Quad{word, word, word, word}; }

// A run ends with a count below 4: nothing behind it is touched.
template <class F>
inline Quad gather(s32 count, F pixel) {
    return Quad{pixel(0), count > 1 ? pixel(1) : 0, count > 2 ? pixel(2) : 0, count > 3 ? pixel(3) : 0};
}
inline Quad load(const u32* p, s32 count) {
    if (count < 4) return gather(count, [p](s32 i) { return p[i]; });
    Quad q;
    std::memcpy(&q, p, sizeof q);
    return q;
}
inline void store(u32* p, s32 count, Quad q) {
    if (count == 4) return void(std::memcpy(p, &q, sizeof q));
    p[0] = q[0];
    if (count > 1) p[1] = q[1];
    if (count > 2) p[2] = q[2];
}

// A small number for each pixel, in both of its lanes.
inline Lanes spread(Quad numbers) { return Lanes(numbers | numbers << 16); }
inline Lanes limited(Lanes weight) {
    const SignedLanes w = SignedLanes(weight), most = SignedLanes{} + s16(A_MAX);  // a cheaper minimum
    return Lanes(w > most ? most : w);
}
inline Lanes alphaOf(Quad q) { return limited(spread(q & 255)); }
inline Quad withAlpha(Quad q, Lanes alpha) { return (q & ~255u) | (Quad(alpha) & 255); }
inline Quad opaque(Quad q) { return (q & ~255u) | A_MAX; }

// The channels of a * a_weight + b * b_weight. The weights add up to 256 at most, so each fits a lane.
struct Sums {
    Lanes red_blue, green_alpha;
};
inline Sums weigh(Quad a, Lanes a_weight, Quad b, Lanes b_weight) {
    return {(Lanes(a) >> 8) * a_weight + (Lanes(b) >> 8) * b_weight,
            (Lanes(a) & 255) * a_weight + (Lanes(b) & 255) * b_weight};
}

// Bilinear filtering is `across` in two rows, then `down`; fractions count 256ths. Only the end is rounded.
inline Sums across(Quad left, Quad right, Lanes fraction) {
    return weigh(left, 256 - fraction, right, fraction);
}
inline Quad down(const Sums& upper, const Sums& lower, Lanes fraction) {
    const auto rounded = [fraction](Lanes a, Lanes b) {  // needs 24 bits: high and low bytes apart
        const auto [high, low] = across(Quad(a), Quad(b), fraction);
        return high + (low >> 8) + 128;
    };
    return Quad((rounded(upper.red_blue, lower.red_blue) & 0xff00) |
                rounded(upper.green_alpha, lower.green_alpha) >> 8);
}

struct Paint {
    Quad colour;
    Lanes alpha;  // up to A_MAX; blending doesn't look at the colour's own
};
inline Paint paintOf(Quad q) { return {q, alphaOf(q)}; }

inline constexpr auto COPY = [](const Paint& p, Quad) { return p.colour; };
inline constexpr auto COPY_OPAQUE = [](const Paint& p, Quad) { return opaque(p.colour); };
inline constexpr auto MIX = [](const Paint& p, Quad under) {
    // colour * alpha + under * (A_MAX - alpha) with half the multiplications
    const Lanes from = Lanes(under), to = Lanes(p.colour);
    const Lanes red_blue = ((to >> 8) - (from >> 8)) * p.alpha;
    const SignedLanes green_alpha = SignedLanes(((to & 255) - (from & 255)) * p.alpha);
    return Quad(from + ((red_blue + red_blue) & 0xff00) + Lanes(green_alpha >> 7));
};
inline constexpr auto BLEND = [](const Paint& p, Quad under) { return opaque(MIX(p, under)); };
// What lies below is weighed by its alpha already: that is how the outputs add graphics to video.
inline constexpr auto COMPOSITE = [](const Paint& p, Quad under) {
    return MIX({opaque(p.colour), p.alpha}, withAlpha(under, alphaOf(under)));
};
inline constexpr auto COMPOSITE_VISIBLE = [](const Paint& p, Quad under) {
    return Quad(p.alpha) == 0 ? under : COMPOSITE(p, under);
};

// source(i, count) is the paint for `count` pixels from the i-th on; it is asked in order.
template <class Operation, class Source>
[[gnu::flatten]] inline void run(u32* p, s32 n, Operation operation, Source source) {
    s32 i = 0;
    for (; i <= n - 4; i += 4) store(p + i, 4, operation(source(i, 4), load(p + i, 4)));
    if (i < n) store(p + i, n - i, operation(source(i, n - i), load(p + i, n - i)));
}

}  // namespace mv::quad

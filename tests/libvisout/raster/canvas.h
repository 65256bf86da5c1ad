// A surface to draw on without recording, and the blend formulas one channel at a time.
#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <string>
#include <vector>

#include "libvisout/src/oxu/graphics_state.h"

namespace mv {

using Pixels = std::vector<u32>;

inline std::mt19937 dice;
inline s32 roll(s32 low, s32 high) { return s32(low + dice() % (s64(high) - low + 1)); }
inline u32 any_pixel() {
    const u32 alpha = dice() % 4 ? roll(0, 128) : roll(0, 1) * 128;
    return (u32(dice()) & ~255u) | alpha;
}
inline Pixels any_pixels(s32 count) {
    Pixels pixels(count);
    std::generate(pixels.begin(), pixels.end(), any_pixel);
    return pixels;
}

inline u32 channel(u32 pixel, int shift) { return pixel >> shift & 255; }
inline u32 with_alpha(u32 pixel, u32 alpha) { return (pixel & ~255u) | alpha; }
inline u32 mixed(u32 c, u32 c_weight, u32 d, u32 d_weight) {
    u32 result = 0;
    for (int shift = 0; shift < 32; shift += 8)
        result |= (channel(c, shift) * c_weight + channel(d, shift) * d_weight) >> 7 << shift;
    return result;
}
inline u32 over(u32 c, u32 d) { return with_alpha(mixed(c, c & 255, d, 128 - (c & 255)), 128); }
inline u32 composite(u32 c, u32 d) {
    const u32 a = c & 255, kept = (128 - a) * (d & 255) >> 7;
    return with_alpha(mixed(c, a, d, 128 - a), kept + a);
}
inline u32 composite_visible(u32 c, u32 d) { return c & 255 ? composite(c, d) : d; }

// The four texels go clockwise from the top left.
inline u32 bilinear(u32 a, u32 b, u32 c, u32 d, u32 fx, u32 fy) {
    u32 result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        const u32 sum = channel(a, shift) * (256 - fx) * (256 - fy) + channel(b, shift) * fx * (256 - fy) +
                        channel(c, shift) * fx * fy + channel(d, shift) * (256 - fx) * fy;
        result |= (sum + 0x8000) >> 16 << shift;
    }
    return result;
}

// All canvases share one state, which belongs to the newest. Float coordinates are pixels.
struct Canvas {
    Canvas(s32 width, s32 height, u32 background = 0)
        : width(width), height(height), pixels(width * height, background) {
        s->init();
        s->render_target = {{0, 0}, width, height, width, pixels.data()};
        s->clip_rect = {0, 0, width, height};
    }
    u32& at(s32 x, s32 y) { return pixels[y * width + x]; }

    // Rows parted by '/': '.' for 0, '#' for opaque white, a digit for alpha in eighths.
    std::string picture() {
        std::string text;
        for (s32 y = 0; y < height; ++y) {
            if (y) text += '/';
            for (s32 x = 0; x < width; ++x)
                text += !at(x, y)                        ? '.'
                        : at(x, y) == Colour::WHITE.word ? '#'
                                                         : char('0' + (at(x, y) & 255) / 16);
        }
        return text;
    }

    static inline GraphicsState state;
    GraphicsState* const s = &state;
    const s32 width, height;
    Pixels pixels;
};

}  // namespace mv

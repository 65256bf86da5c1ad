// Y, Cb and Cr as the FPGAs have them: by BT.709, with 8 bits in video range.
#pragma once
#include <algorithm>

#include "board/fpga/picture.h"

namespace board::bt709 {

constexpr double RED_SHARE = 0.2126, BLUE_SHARE = 0.0722, GREEN_SHARE = 1 - RED_SHARE - BLUE_SHARE;
constexpr double LUMA_BLACK = 16, LUMA_GAIN = 219.0 / 255, NO_CHROMA = 128;
constexpr double CR_GAIN = 112.0 / 255 / (1 - RED_SHARE), CB_GAIN = 112.0 / 255 / (1 - BLUE_SHARE);

inline uint8_t level(double value) { return uint8_t(std::clamp(value + 0.5, 0.0, 255.0)); }
inline double brightness(Rgb c) { return RED_SHARE * c.r + GREEN_SHARE * c.g + BLUE_SHARE * c.b; }

inline uint8_t luma(Rgb c) { return level(LUMA_BLACK + LUMA_GAIN * brightness(c)); }
// Of two pixels that share their chroma, or of one given twice.
inline uint8_t cb(Rgb a, Rgb b) {
    return level(NO_CHROMA + CB_GAIN * (a.b + b.b - brightness(a) - brightness(b)) / 2);
}
inline uint8_t cr(Rgb a, Rgb b) {
    return level(NO_CHROMA + CR_GAIN * (a.r + b.r - brightness(a) - brightness(b)) / 2);
}

}  // namespace board::bt709

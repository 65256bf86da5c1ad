// Bitmap files of 24 bits, made by netpbm.
#pragma once
#include "tests/support/host.h"
#include "tests/support/video/scene.h"

namespace mv {

// Writes the pixels as a plain text PPM, row by row from the top. The fixed depth of 24 bits keeps
// ppmtobmp from choosing a palette for pictures of few colours.
inline std::string bitmap_file(s32 width, s32 height, const std::function<board::Rgb(s32 x, s32 y)>& pixel) {
    std::string ppm = "P3 " + std::to_string(width) + " " + std::to_string(height) + " 255\n";
    for (s32 i = 0; i < width * height; ++i) {
        const board::Rgb p = pixel(i % width, i / width);
        for (const u8 channel : {p.r, p.g, p.b}) ppm += std::to_string(channel) + "\n";
    }
    return host("ppmtobmp -quiet -bpp 24", ppm);
}

}  // namespace mv

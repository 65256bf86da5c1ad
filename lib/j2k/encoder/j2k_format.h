// The output rasters that an encoder takes.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct J2KFormat {
    u32 rasters[2];
    u16 appl, alpf[2], tlpf;
    u32 video_code;  // at 50 Hz; the next is that of 59.94 Hz, the one after it of the lower rates. 0: none
};

inline const J2KFormat* j2k_format_of(u32 raster) {  // null: it can't be encoded
    // clang-format off
    static constexpr J2KFormat formats[] = {
        {{ 5,  6}, 1280, { 720,   0},  750,  9},
        {{ 8, 35}, 1920, { 540, 540}, 1125, 14},
        {{16, 17}, 1920, {1080,   0}, 1125, 27},
        {{21, 21}, 1920, {1200,   0}, 1250,  0},
    };
    // clang-format on
    for (const J2KFormat& format : formats)
        if (format.rasters[0] == raster || format.rasters[1] == raster) return &format;
    return nullptr;
}

}  // namespace mv

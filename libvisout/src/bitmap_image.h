// A picture from a bitmap file in memory of a fixed size. Read the file's header, let `takeHeader` judge it,
// then read the pixels into `surface`.
#pragma once
#include "libvisout/src/bitmap_reader.h"

namespace mv {

struct BitmapImage {
    static constexpr u32 bytesPerPixel = sizeof(Colour);

    bool isRGBA32 = false;
    surface_t surface;
    bitmap_header_t header = {};
    u32 maxPixels;

    constexpr explicit BitmapImage(Colour* pixels = nullptr, u32 capacity = 0)
        : surface{0, 0, 0, pixels}, maxPixels(capacity) {}

    bool takeHeader(const bitmap_header_t& h) {  // false, and nothing changes: it is empty or too large
        if (!bitmapFits(h, maxPixels)) return false;
        isRGBA32 = BitmapReader::hasBitCount(32, h);
        surface = {s32(h.biWidth), h.biHeight, s32(h.biWidth * bytesPerPixel), surface.pixels};
        header = h;
        return true;
    }
};

}  // namespace mv

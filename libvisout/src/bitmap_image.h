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

    // All of that. It is empty after a failure.
    bool read(const char* path) {
        BitmapReader reader;
        bitmap_header_t h;
        if (readHeader(&reader, path, &h, true) == 0 && takeHeader(h) &&
            readBitmap(&reader, path, surface) == 0)
            return true;
        clear();
        return false;
    }

    void clear() { *this = BitmapImage(static_cast<Colour*>(surface.pixels), maxPixels); }
    bool isEmpty() const { return surface.width == 0; }
};

}  // namespace mv

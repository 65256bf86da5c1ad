/*
 * Turns one line of captured pixels into a padded BMP row with blue first, or copies it as it is.
 * The conversion uses integers only.
 */
#include "lib/output/capture_bitmap.h"

#include <cstring>

namespace mv {

// No sum here needs more than 25 bits.
static u8 channel(s32 y, s32 chroma) {
    constexpr s32 ONE = 33602, BLACK = 16, RANGE = 219;
    // Stretches video range to full range: 16 becomes 0, and 235 becomes 219 * 255 / 219 = 255.
    return u8(clamp(((ONE * y + chroma) / ONE - BLACK) * 255 / RANGE, 0, 255));
}

u8* capture_convert_line(u8* row, const u8* pixels, u32 width, bool raw) {
    const u32 bytes = width * CAPTURE_PIXEL_BYTES;
    if (raw) std::memcpy(row, pixels, bytes);
    for (u32 at = 0; !raw && at < bytes; at += CAPTURE_PIXEL_BYTES) {
        const s32 y = pixels[at], u = pixels[at + 1] - 128, v = pixels[at + 2] - 128;
        row[at] = channel(y, 60917 * u - 29 * v);
        row[at + 1] = channel(y, -6155 * u - 15389 * v);
        row[at + 2] = channel(y, -11 * u + 51683 * v);
    }
    std::memset(row + bytes, 0, bmp_row_bytes(width) - bytes);
    return row + bmp_row_bytes(width);
}

}  // namespace mv

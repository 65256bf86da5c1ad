#include "lib/output/capture_bitmap.h"

#include <cstring>

#include "lib/util/bytes.h"

namespace mv {

u8* capture_write_header(u8* file, u32 width, u32 height) {
    enum : u32 { FILE_SIZE = 2, PIXELS_AT = 10, INFO = 14, WIDTH = 18, HEIGHT = 22, PLANES = 26, BITS = 28 };
    std::memset(file, 0, CAPTURE_HEADER_BYTES);
    std::memcpy(file, "BM", 2);
    store_le32(file + FILE_SIZE, capture_file_bytes(width, height));
    store_le32(file + PIXELS_AT, CAPTURE_HEADER_BYTES);
    store_le32(file + INFO, CAPTURE_HEADER_BYTES - INFO);
    store_le32(file + WIDTH, width);
    store_le32(file + HEIGHT, -height);
    store_le16(file + PLANES, 1);
    store_le16(file + BITS, 8 * CAPTURE_PIXEL_BYTES);
    return file + CAPTURE_HEADER_BYTES;
}

// No sum here needs more than 25 bits.
static u8 channel(s32 y, s32 chroma) {
    constexpr s32 ONE = 33602, BLACK = 16, RANGE = 219;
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
    std::memset(row + bytes, 0, capture_row_bytes(width) - bytes);
    return row + capture_row_bytes(width);
}

}  // namespace mv

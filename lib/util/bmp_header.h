// BMP files: how the card writes them, the header and then the rows of 24 bits a pixel, and which it can
// show.
#pragma once
#include <cstring>

#include "lib/util/bytes.h"

namespace mv {

constexpr u32 BMP_HEADER_BYTES = 54;

constexpr u64 bmp_row_bytes(u32 width) { return (3 * u64(width) + 3) / 4 * 4; }
constexpr u64 bmp_file_bytes(u32 width, u32 height) {
    return BMP_HEADER_BYTES + bmp_row_bytes(width) * height;
}

// ---- What the card can show, for its reader and for those who load its pictures

enum bmp_fault { BMP_SOUND, BMP_CUT, BMP_WRONG_BITS, BMP_LINES_FROM_TOP, BMP_EMPTY, BMP_TOO_LARGE };

constexpr u32 BMP_LATEST_PIXEL = 1024;  // a header that names a later one is not believed
constexpr bool bmp_bits_fit(u32 bits) { return bits == 24 || bits == 32; }

constexpr bmp_fault bmp_judge_size(u32 width, s32 height, u32 max_pixels) {
    if (height < 0) return BMP_LINES_FROM_TOP;
    if (width == 0 || height == 0) return BMP_EMPTY;
    return u64(width) * u32(height) > max_pixels ? BMP_TOO_LARGE : BMP_SOUND;
}

inline bmp_fault bmp_judge(const u8* file, u64 size, u32 max_pixels) {
    if (size < BMP_HEADER_BYTES) return BMP_CUT;
    const u32 begin = load_le32(file + 10), width = load_le32(file + 18), bits = load_le16(file + 28);
    const s32 height = s32(load_le32(file + 22));
    if (!bmp_bits_fit(bits)) return BMP_WRONG_BITS;
    if (const bmp_fault fault = bmp_judge_size(width, height, max_pixels)) return fault;
    const u64 row = (u64(width) * bits / 8 + 3) / 4 * 4;
    const u32 first = begin < BMP_HEADER_BYTES   ? BMP_HEADER_BYTES
                      : begin < BMP_LATEST_PIXEL ? begin
                                                 : BMP_LATEST_PIXEL;
    return first + row * u32(height) > size ? BMP_CUT : BMP_SOUND;
}

// ---- Writing

enum bmp_order { BMP_BOTTOM_UP, BMP_TOP_DOWN };

// Returns where the rows begin.
inline u8* bmp_write_header(u8* to, u32 width, u32 height, bmp_order order) {
    const u32 bytes = u32(bmp_file_bytes(width, height));
    std::memset(to, 0, BMP_HEADER_BYTES);
    std::memcpy(to, "BM", 2);
    store_le32(to + 2, bytes);
    store_le32(to + 10, BMP_HEADER_BYTES);
    store_le32(to + 14, 40);  // the rest of the header
    store_le32(to + 18, width);
    store_le32(to + 22, order == BMP_TOP_DOWN ? -height : height);
    store_le16(to + 26, 1);  // plane
    store_le16(to + 28, 24);
    if (order == BMP_BOTTOM_UP) store_le32(to + 34, bytes - BMP_HEADER_BYTES);  // 0 is as good
    return to + BMP_HEADER_BYTES;
}

}  // namespace mv

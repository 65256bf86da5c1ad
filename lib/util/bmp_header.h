// BMP files with 24 bits a pixel, as the card writes them: the header, then the rows.
#pragma once
#include <cstring>

#include "lib/util/bytes.h"

namespace mv {

constexpr u32 BMP_HEADER_BYTES = 54;

constexpr u64 bmp_row_bytes(u32 width) { return (3 * u64(width) + 3) / 4 * 4; }
constexpr u64 bmp_file_bytes(u32 width, u32 height) {
    return BMP_HEADER_BYTES + bmp_row_bytes(width) * height;
}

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

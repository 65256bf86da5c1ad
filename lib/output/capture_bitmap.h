// The BMP file of a capture, built in memory: the header, then the rows from top to bottom. Both calls return
// where the next row begins.
#pragma once
#include "lib/util/number.h"

namespace mv {

constexpr u32 CAPTURE_HEADER_BYTES = 54, CAPTURE_PIXEL_BYTES = 3;
constexpr u32 capture_row_bytes(u32 width) { return round_up(width * CAPTURE_PIXEL_BYTES, 4); }
constexpr u32 capture_file_bytes(u32 width, u32 height) {
    return CAPTURE_HEADER_BYTES + capture_row_bytes(width) * height;
}

u8* capture_write_header(u8* file, u32 width, u32 height);
// `pixels` are Y, Cb and Cr of BT.709 in video range; `raw` leaves them so.
u8* capture_convert_line(u8* row, const u8* pixels, u32 width, bool raw);

}  // namespace mv

// The rows of a capture's BMP file. The call returns where the next row begins.
#pragma once
#include "lib/util/bmp_header.h"
#include "lib/util/number.h"

namespace mv {

constexpr u32 CAPTURE_PIXEL_BYTES = 3;

// `pixels` are Y, Cb and Cr of BT.709 in video range; `raw` leaves them so.
u8* capture_convert_line(u8* row, const u8* pixels, u32 width, bool raw);

}  // namespace mv

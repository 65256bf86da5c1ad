// A page of teletext as captions: its letters in their colours, without header, mosaics and backgrounds.
#pragma once
#include "captions/osd/osd_caption_buffer.h"
#include "captions/teletext/wst_page.h"

namespace mv {

// Into an empty grid. All rows have double height there, so rows 2n + 1 and 2n + 2 share the grid's row n;
// where both have text, the upper one is shown.
void wst_draw_page(const WstPage& page, CaptionGrid& grid);

}  // namespace mv

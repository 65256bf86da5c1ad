// Captions over the windows: an input's grid of cells is laid over a pipeline's picture, in a font of the
// right size. Fonts are slow to draw, so the output frame's work only asks for one, and the thread "osd_font"
// brings it.
#pragma once
#include "lib/util/types.h"

namespace mv {

void uc_scaler_osd_init();  // starts that thread

// The grid covers width * height, less the margins on both sides. Also uploads the cells.
void uc_scaler_osd_prog_window(u32 scaler, u32 p, u32 source, u32 width, u32 height, u32 marginX,
                               u32 marginY);
// Whether the font that the grid needs is there. If not, it is asked for.
bool uc_scaler_osd_has_font(u32 scaler, u32 p);
void uc_scaler_osd_prog_char_table(u32 scaler, u32 p, u32 source);
void uc_scaler_osd_prog_font_table(u32 scaler, u32 p, u32 hfont, u32 vfont, const u32* data);

u32 osd_calc_font_scale(u32 size, u32 max_font_size);  // how often a font's dots are repeated: 1 to 8

}  // namespace mv

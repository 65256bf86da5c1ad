// Captions over the windows: an input's grid of cells is laid over a pipeline's picture, in a font of the
// right size. Fonts are slow to draw, so the output frame's work only asks for one, and the thread "osd_font"
// brings it.
#pragma once
#include "lib/util/geometry/rect.h"

namespace mv {

void uc_scaler_osd_init();  // starts that thread

// The grid covers the picture, or if that is too large for the largest font, the part that can be seen. Of
// the cells, those that begin on that part are uploaded and shown.
void uc_scaler_osd_prog_window(u32 scaler, u32 p, u32 source, Rect picture, const Rect& seen);
// Whether there are cells to show, and the font that they need. If that is missing, it is asked for.
bool uc_scaler_osd_has_font(u32 scaler, u32 p);
void uc_scaler_osd_prog_char_table(u32 scaler, u32 p, u32 source, const Rect& cells);  // in columns and rows
void uc_scaler_osd_prog_font_table(u32 scaler, u32 p, u32 hfont, u32 vfont, const u32* data);

u32 osd_calc_font_scale(u32 size, u32 max_font_size);  // how often a font's dots are repeated: 1 to 8

}  // namespace mv

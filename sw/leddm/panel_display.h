// The dots of the display at the card's edge: eight characters of five by five.
#pragma once
#include "lib/util/types.h"

namespace mv {

void panel_display_clear();
void panel_display_char(u32 position, u8 code);
void leddm_show_text(const char* text, u32 offset);  // from this character on; what is behind its end is dark

}  // namespace mv

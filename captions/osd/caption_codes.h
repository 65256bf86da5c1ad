// A scaler's font has 128 characters, and a cell names one by its code. There is a table for each national
// option of teletext. That of option 0 serves line 21 and digital captions as well, so that a pipeline's font
// stays right whichever of them its input sends.
#pragma once
#include "lib/util/types.h"

namespace mv {

constexpr u32 CAPTION_CODES = 128;
constexpr u8 NO_CAPTION_CODE = 0;  // the picture shows
constexpr char16_t SOLID_BLOCK = u'■';

char16_t caption_character(u8 code, u32 nationalOption = 0);
// What the table lacks becomes the nearest that it has, a letter without its accent, say, or else '_'.
u8 caption_code(char16_t character);
u8 teletext_code(u8 byte, u32 nationalOption);  // of a byte from 0x20 to 0x7F

}  // namespace mv

// Draws the 128 characters of caption_codes.h for a scaler, one bit a dot. It is slow, and one thread at a
// time may ask. A card without the font's file has blank characters.
#pragma once
#include "lib/util/types.h"

struct FT_FaceRec_;

namespace mv {

class TAVOSDFontGenerator {
  public:
    static constexpr u32 MIN_SIZE = 4, MAX_SIZE = 32;  // a cell's sides are held to these

    static TAVOSDFontGenerator& instance();
    void init();  // reads the file

    // Word code * height + line is a line of that character, its leftmost dot in bit 31. A failure leaves
    // `out` as it is.
    void render(u32 width, u32 height, u32 nationalOption, u32* out);

  private:
    FT_FaceRec_* _face = nullptr;
};

void osd_font_render(TAVOSDFontGenerator& generator, u32 source, u32 width, u32 height, u32* out,
                     u32 national_option);

}  // namespace mv

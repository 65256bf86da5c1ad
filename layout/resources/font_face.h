// A font file, open in FreeType at all of FONT_SIZES. Faces of one library are used by one thread at a time.
#pragma once
#include "fs/ftsystem.h"
#include "fs/objects/filesys.h"
#include "layout/resources/font_manager.h"

namespace mv {

// A copy in page memory: glyphs are read from it for months, while the CompactFlash card may leave its slot.
struct FontFile {
    u8* bytes = nullptr;  // null: the file is empty, or could not be read whole
    u32 size = 0;

    static FontFile read(ZAQFile* file, const char* path);
    void release();
};

class FontFace {
  public:
    // False: it is open already, or the file is empty or no scalable font, which the console is told.
    bool open(FT_Library library, FontFile file, const char* path);  // takes the copy over in any case
    void close();  // the metrics stay, for whoever still looks at them
    bool isOpen() const { return _face; }

    const FontMetrics& metrics(u32 sizeIndex) const { return _sizes[sizeIndex].metrics; }
    const FontScaleMetrics& scaleMetrics() const { return _scaleMetrics; }

    // Into the glyph's mask, which has size x size bytes. After a failure the glyph is as it was.
    bool render(u32 sizeIndex, u32 code, Glyph* glyph);

  private:
    void makeSizes();

    FontFile _file;
    FT_StreamRec _stream = {};
    FT_Face _face = nullptr;
    struct {
        FT_Size handle;  // null: the face can't have this size
        FontMetrics metrics;
    } _sizes[NUM_FONT_SIZES] = {};
    FontScaleMetrics _scaleMetrics = {};
};

}  // namespace mv

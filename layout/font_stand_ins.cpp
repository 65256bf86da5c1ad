// Stands in for the fonts, which are not loaded yet: no text is drawn. Who builds them removes this file.
#include "libvisout/src/oxu/font.h"

namespace mv {

const FontMetrics* FontManager::getFont(FontRef) { return nullptr; }
const Glyph* FontManager::getGlyph(FontRef, u32) { return nullptr; }
bool Emoticons::find(u32, const u32*, u32*, u32*) { return false; }
const EmoticonBitmap* Emoticons::getBitmap(FontRef, u32) { return nullptr; }

}  // namespace mv

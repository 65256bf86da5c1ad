// Stands in for the fonts, which are not loaded yet: no text is drawn. Who builds them removes this file.
#include "layout/resources/font_manager.h"

namespace mv {

void FontManager::loadFallbackFont(const char*) {}
void FontManager::init(int) {}
void FontManager::ageGlyphCache(u32) {}
bool FontManager::takeChanged(u32, u32) { return false; }
bool FontManager::getFontInfo(u32, u8*) { return false; }
u16 FontManager::findByDigest(const u8*) { return 0; }
const FontMetrics* FontManager::getFont(FontRef) { return nullptr; }
const Glyph* FontManager::getGlyph(FontRef, u32) { return nullptr; }
bool Emoticons::find(u32, const u32*, u32*, u32*) { return false; }
const EmoticonBitmap* Emoticons::getBitmap(FontRef, u32) { return nullptr; }

}  // namespace mv

/*
 * Draws a short text centred on a black box with a white frame, in a font fixed at build time, and
 * asks for a new drawing when the text or that font changes.
 */
#include "layout/objects/text_obj.h"

#include "layout/objects/drawing.h"
#include "libvisout/src/text/text.h"

namespace mv {

constexpr FontRef FONT = {0, Text::fontSizeIndex(20)};

void TextObj::setText(u32 length, const u32* codes) {
    if (_text.set(codes, length)) invalidate();
}

void TextObj::setTextAscii(const char* text) {
    if (_text.setBytes(text)) invalidate();
}

void TextObj::onEvent(const LayoutEvent& event) {
    // No theme is consulted for the font, so its slot is all that has to match.
    if (event.kind == LayoutEvent::FONT && event.slot == FONT.slot) invalidate();
}

void TextObj::draw(const Rect&) {
    const DrawScope scope(rect);
    Graphics::fillRect(rect, Colour::BLACK);
    Graphics::drawRect(rect, 1, Colour::WHITE);
    Text::queueDrawCentered(FONT, false, LEFT_TO_RIGHT, rect, Colour::WHITE, _text.length, _text.codes);
}

}  // namespace mv

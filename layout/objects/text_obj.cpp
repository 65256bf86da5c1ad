#include "layout/objects/text_obj.h"

#include <algorithm>

#include "layout/objects/drawing.h"
#include "lib/util/ustr.h"
#include "libvisout/src/text/text.h"

namespace mv {

constexpr FontRef FONT = {0, Text::fontSizeIndex(20)};

void TextObj::setText(u32 length, const u32* codes) {
    length = min(length, MAX_LENGTH);
    if (std::equal(codes, codes + length, _text, _text + _length)) return;
    std::copy_n(codes, length, _text);
    _length = length;
    invalidate();
}

void TextObj::setTextAscii(const char* text) {
    u32 codes[MAX_LENGTH];
    ascii_to_ustrn(codes, text, MAX_LENGTH);
    setText(u32_array_length(codes, MAX_LENGTH), codes);
}

void TextObj::onEvent(const LayoutEvent& event) {
    if (event.kind == LayoutEvent::FONT && event.slot == FONT.slot) invalidate();
}

void TextObj::draw(const Rect&) {
    const DrawScope scope(rect);
    Graphics::fillRect(rect, Colour::BLACK);
    Graphics::drawRect(rect, 1, Colour::WHITE);
    Text::queueDrawCentered(FONT, false, LEFT_TO_RIGHT, rect, Colour::WHITE, _length, _text);
}

}  // namespace mv

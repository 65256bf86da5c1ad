/*
 * Draws a grid of equally large cells with a centred text in each, the first row on the header's
 * colour and the others on the background's. The colours and widths are read from the theme at
 * each drawing, so the table stores only its dimensions, font size and texts. The setters change
 * these and ask for a new drawing just when something differs.
 */
#include "layout/objects/table_obj.h"

#include <utility>

#include "layout/layout_theme.h"
#include "layout/objects/drawing.h"
#include "libvisout/scene/box.h"
#include "libvisout/src/text/text.h"
#include "zyk/kprintf.h"

namespace mv {

void TableObj::clearData() {
    _columns = _rows = 1;
    // Cells outside the present dimensions are emptied too. `setDimensions` leaves their texts
    // alone, so they would come back when the table grows.
    for (auto& row : _cells) std::ranges::fill(row, Cell());
    invalidate();
}

void TableObj::setDimensions(s32 columns, s32 rows) {
    columns = clamp(columns, 1, MAX_COLUMNS);
    rows = clamp(rows, 1, MAX_ROWS);
    if (columns == _columns && rows == _rows) return;
    _columns = columns;
    _rows = rows;
    invalidate();
}

void TableObj::setFontSize(u32 index) {
    if (std::exchange(_fontSize, index) != index) invalidate();
}

void TableObj::setCellChars(u32 column, u32 row, const u32* codes, u32 count) {
    // The limits are those of the array and not of the shown grid, so a cell can be filled before
    // the table is enlarged to show it.
    if (column < MAX_COLUMNS && row < MAX_ROWS && _cells[row][column].set(codes, count)) invalidate();
}

void TableObj::setCellText(u32 column, u32 row, const char* text) {
    if (column < MAX_COLUMNS && row < MAX_ROWS && _cells[row][column].setBytes(text)) invalidate();
}

void TableObj::onEvent(const LayoutEvent& event) {
    if (_font.isChangedBy(event, getLayoutTheme(output)->table.fontFace)) invalidate();
}

bool TableObj::isOpaque(const Rect& area) const {
    const Style& look = getLayoutTheme(output)->table;
    if (look.winShape != BOX_SQUARE && !rect_contains(area, inset(rect, look.bdrWidth, look.bdrWidth)))
        return false;
    // Header and body are filled separately, so one translucent colour is enough to let through
    // what lies behind.
    return look.bgColour.isOpaque() && look.hdrColour.isOpaque();
}

// The upright lines are parted by the others, so that a translucent colour is laid on once.
static void drawGrid(Size whole, s32 columns, s32 rows, s32 line, Colour colour) {
    s32 top = 0;
    for (s32 r = 1; r <= rows; ++r) {
        // The last row ends at the full height and so takes what the division leaves. With a
        // height of 100, 3 rows and a line of 2, the upright pieces run from 0 to 32, 34 to 65 and
        // 67 to 100.
        const s32 bottom = r < rows ? whole.h / rows * r - line / 2 : whole.h;
        for (s32 c = 1; c < columns; ++c)
            Graphics::fillRect({whole.w / columns * c - line / 2, top, line, bottom - top}, colour);
        if (r < rows) Graphics::fillRect({0, bottom, whole.w, line}, colour);
        top = bottom + line;
    }
}

void TableObj::draw(const Rect&) {
    const Style& look = getLayoutTheme(output)->table;
    const FontRef font = _font.find(look.fontFace, _fontSize);
    // Whole pixels: a width of 100 in 3 columns gives cells of 33, and the last pixel belongs to
    // no cell.
    const s32 width = rect.w / _columns, height = rect.h / _rows;
    const DrawScope scope(rect);
    Graphics::setAlphaBlendMode(BLEND_COMPOSITE);
    Graphics::pushOffset(getPosition());

    Graphics::fillRect({0, 0, rect.w, height}, look.hdrColour);
    // The body gets all below the header, the division's remainder included. With a single row it
    // has no height.
    Graphics::fillRect({0, height, rect.w, rect.h - height}, look.bgColour);
    for (s32 r = 0; r < _rows; ++r) {
        for (s32 c = 0; c < _columns; ++c) {
            Text::queueDrawCentered(font, false, LEFT_TO_RIGHT, {width * c, height * r, width, height},
                                    look.textColour, _cells[r][c].length, _cells[r][c].codes);
        }
    }
    // Unless the shape is rounded, the grid is clipped to the inside of the border. A negative
    // width counts as none.
    const s32 frame = look.winShape == BOX_ROUNDED ? 0 : max(look.bdrWidth, 0);
    Graphics::pushChildClipRect(inset({0, 0, rect.w, rect.h}, frame, frame));
    drawGrid(getSize(), _columns, _rows, look.lineWidth, look.bdrColour);
    Graphics::popClipRect();

    // The bevel is given `rect` itself and not coordinates from the table's corner, so the offset
    // has to go first.
    Graphics::popOffset();
    queueBevelIfDeep(rect, look.bdrColour, look.bdrWidth, look.bevel(), look.winShape);
}

// The result points into the object, and the next call overwrites it.
NodeInfo* TableObj::getProperties() {
    fillInfo(&_info);
    _info.fontSize = _fontSize;
    return &_info;
}

void TableObj::Info::writeJson(JsonWriter& writer) const {
    writer.beginObject("props");
    writer.writeUInt("font_size", fontSize);
    writer.endObject();
}

void TableObj::dump() const {
    GraphicsNode::dump();
    kprintf("dim:       [%d %d]\n", _columns, _rows);
    kprintf("font size: %d\n", _fontSize);
}

}  // namespace mv

#include "captions/teletext/wst_drawing.h"

#include "captions/osd/caption_codes.h"

namespace mv {
namespace {

// What the attributes so far say about the rest of a row. Each takes a cell of its own, which is blank.
struct Pen {
    enum Attribute : u8 { END_BOX = 0x0A, START_BOX = 0x0B, MOSAIC = 0x10, CONCEAL = 0x18, COLOUR = 7 };

    void take(u8 attribute) {
        if (attribute == START_BOX || attribute == END_BOX) inBox = attribute == START_BOX;
        if (attribute == CONCEAL) concealed = true;
        if (attribute & ~(MOSAIC | COLOUR)) return;
        colour = attribute & COLOUR ? attribute & COLOUR : CC_WHITE;  // black would not show
        mosaic = attribute & MOSAIC;
        concealed = false;
    }
    // Capitals are letters among mosaics too.
    bool shows(u8 byte) const { return byte > ' ' && !concealed && (!mosaic || (byte & 0x60) == 0x40); }

    u8 colour = CC_WHITE;
    bool mosaic = false, concealed = false, inBox = false;
};

// The gaps between letters are black, too. False: the row has no letter.
bool draw_row(const WstPage& page, u32 row, CaptionCell* cells) {
    Pen pen;
    bool any = false;
    u32 gap = WstPage::COLUMNS;  // where the one after the last letter begins
    for (u32 column = 0; column < WstPage::COLUMNS; ++column) {
        const u8 byte = page.text[row][column];
        if (byte < ' ') pen.take(byte);
        if (page.isBoxed() && !pen.inBox) {
            gap = WstPage::COLUMNS;
        } else if (pen.shows(byte)) {
            while (gap < column) cells[gap++] = {' ', pen.colour};
            cells[column] = {teletext_code(byte, page.nationalOptionShown), pen.colour};
            gap = column + 1;
            any = true;
        }
    }
    return any;
}

}  // namespace

void wst_draw_page(const WstPage& page, CaptionGrid& grid) {
    grid.style = CaptionGrid::TELETEXT;
    grid.nationalOption = page.nationalOptionShown;
    for (u32 n = 0; n < grid.rows() / 2; ++n)
        if (!draw_row(page, 2 * n + 1, grid.cells[n])) draw_row(page, 2 * n + 2, grid.cells[n]);
}

}  // namespace mv

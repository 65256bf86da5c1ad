// A grid of captions as text: "14,12 Input 5|" for each run of cells, from that row and column on.
#pragma once
#include <codecvt>
#include <locale>
#include <string>

#include "board/fpga/ancillary/formats.h"
#include "captions/osd/caption_codes.h"
#include "captions/osd/osd_caption_buffer.h"

namespace mv {

using namespace board;

// The converter takes one UCS-2 unit at a time, so half of a surrogate pair would make it throw
// std::range_error.
inline std::string utf8_of(char16_t character) {
    return std::wstring_convert<std::codecvt_utf8<char16_t>, char16_t>().to_bytes(character);
}

// The place is written where a cell with a code follows an empty one or starts a row, and the bar
// where the run ends. A space has a code too and does not part a run.
inline std::string text_of(const CaptionGrid& grid) {
    std::string text;
    // Goes over the full canvas, not just rows() by columns(), so a cell drawn outside the page
    // shows up as well.
    for (u32 row = 0; row < MAX_OSD_CANVAS_ROWS_MAX; ++row) {
        const CaptionCell* cells = grid.cells[row];
        for (u32 column = 0; column < MAX_OSD_CANVAS_COLS_MAX; ++column) {
            if (!cells[column].code) continue;
            if (!column || !cells[column - 1].code)
                text += std::to_string(row) + "," + std::to_string(column) + " ";
            text += utf8_of(caption_character(cells[column].code, grid.nationalOption));
            if (column + 1 == MAX_OSD_CANVAS_COLS_MAX || !cells[column + 1].code) text += "|";
        }
    }
    return text;
}

template <class Decoder>
CaptionGrid grid_of(const Decoder& decoder) {
    CaptionGrid grid;
    decoder.draw(grid);
    return grid;
}

}  // namespace mv

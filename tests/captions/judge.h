// libzvbi as the judge of what is shown: every letter with its place and colour.
#pragma once
#include <libzvbi.h>

#include <algorithm>

#include "tests/captions/grid_text.h"

namespace mv {

// A space gives nothing, so two sources that differ only in blank cells or in the colour of these
// still compare equal.
inline std::string letter(u32 row, u32 column, char16_t character, u32 colour) {
    if (character == ' ') return "";
    return std::to_string(row) + "," + std::to_string(column) + "=" + utf8_of(character) +
           std::to_string(colour) + " ";
}

inline std::string letters_of(const CaptionGrid& grid) {
    std::string all;
    for (u32 row = 0; row < grid.rows(); ++row)
        for (u32 column = 0; column < grid.columns(); ++column)
            all += letter(row, column, caption_character(grid.cells[row][column].code, grid.nationalOption),
                          grid.cells[row][column].colour);
    return all;
}

class Judge {
  public:
    Judge() {
        // The handler itself does nothing, but libzvbi decodes a service only once a handler for
        // its events is registered.
        vbi_event_handler_register(
            decoder, VBI_EVENT_CAPTION | VBI_EVENT_TTX_PAGE, [](vbi_event*, void*) {}, nullptr);
    }
    ~Judge() { vbi_decoder_delete(decoder); }

    void feed(u32 service, u32 line, const u8* bytes, u32 count) {
        vbi_sliced sliced = {service, line, {}};
        std::copy_n(bytes, count, sliced.data);
        // Each call counts as one frame. The step lies between 1/30 and 1/25 of a second because
        // libzvbi takes a larger or smaller jump in time for lost frames and starts afresh.
        vbi_decode(decoder, &sliced, 1, _seconds += 0.035);
    }

    vbi_decoder* const decoder = vbi_decoder_new();
    vbi_page page = {};

  private:
    double _seconds = 0;
};

}  // namespace mv

// What one service of digital captions (CEA-708) shows: eight windows of white text, written from left to
// right. Commands for fonts, colours, borders, effects and delays are skipped.
#pragma once
#include "captions/osd/osd_caption_buffer.h"

namespace mv {

class DtvScreen {
  public:
    explicit DtvScreen(bool narrow = false) : _narrow(narrow) {}  // for 4:3: 32 columns in the middle
    // Carries out the command or character that the bytes begin with. Returns its length; 0: it isn't whole.
    u32 execute(const u8* bytes, u32 count);
    void draw(CaptionGrid& grid) const;  // into an empty one

  private:
    static constexpr u32 WINDOWS = 8, ROWS = CaptionGrid::ROWS[CaptionGrid::DIGITAL];
    static constexpr u32 COLUMNS = CaptionGrid::COLUMNS[CaptionGrid::DIGITAL];

    struct Window {
        void define(const u8 parameters[6], u32 width);
        void edit(u8 code);
        void put(u8 code);
        void clear();

        bool defined, visible;
        u8 definition[6];
        u8 priority;  // 0 lies on top
        u8 top, left, rows, columns;
        u8 penRow, penColumn;
        u8 text[ROWS][COLUMNS];
    };

    void windowCommand(const u8* bytes);

    bool _narrow;
    Window _windows[WINDOWS] = {};
    u32 _current = 0;
};

}  // namespace mv

// What one channel of line-21 captions (CEA-608) shows: pop-on, roll-up and paint-on text in its colours.
// It is given that channel's codes, without parity and repetitions.
#pragma once
#include "captions/osd/osd_caption_buffer.h"

namespace mv {

// A control code without the bit of its channel: 0x10 to 0x17, then 0x20 to 0x7F.
struct Line21Control {
    enum Command : u8 {
        NO_COMMAND = 0,
        RESUME_CAPTION_LOADING = 0x20,
        BACKSPACE = 0x21,
        DELETE_TO_END_OF_ROW = 0x24,
        ROLL_UP_2 = 0x25,
        ROLL_UP_3 = 0x26,
        ROLL_UP_4 = 0x27,
        FLASH_ON = 0x28,
        RESUME_DIRECT_CAPTIONING = 0x29,
        TEXT_RESTART = 0x2A,
        RESUME_TEXT_DISPLAY = 0x2B,
        ERASE_DISPLAYED_MEMORY = 0x2C,
        CARRIAGE_RETURN = 0x2D,
        ERASE_NON_DISPLAYED_MEMORY = 0x2E,
        END_OF_CAPTION = 0x2F,
    };
    // Commands begin with 0x14 in field 1 and, as a rule, with 0x15 in field 2.
    Command command() const { return (first | 1) == 0x15 && second >> 4 == 2 ? Command(second) : NO_COMMAND; }

    u8 first, second;
};

class Line21Screen {
  public:
    void control(Line21Control code);
    void character(u8 byte);
    void draw(CaptionGrid& grid) const;  // into an empty one

  private:
    static constexpr u32 ROWS = CaptionGrid::ROWS[CaptionGrid::LINE_21];
    static constexpr u32 COLUMNS = CaptionGrid::COLUMNS[CaptionGrid::LINE_21];
    struct Row {
        CaptionCell cells[COLUMNS];
    };
    struct Memory {
        Row rows[ROWS];
    };
    enum Mode : u8 { NONE, POP_ON, ROLL_UP, PAINT_ON };

    Memory& shown() { return _memories[_shown]; }
    Row& cursorRow() { return _memories[_shown != (_mode == POP_ON)].rows[_row]; }
    void command(Line21Control::Command command);
    void preamble(Line21Control code);
    void put(u8 code);
    void beginRow(u32 row);
    void rollUp(u32 depth);
    void moveWindow(u32 base, u32 rows);

    Memory _memories[2] = {};
    bool _shown = false;  // which of them
    Mode _mode = NONE;
    u8 _colour = CC_WHITE;
    u32 _depth = 0;                    // of the roll-up window, which ends with the cursor's row
    u32 _row = ROWS - 1, _column = 0;  // the column is COLUMNS when the last one has been written
};

}  // namespace mv

/*
 * Characters and codes change one of two memories, and draw() copies the one that _shown names.
 * The mode decides which of them the cursor writes to: the hidden one for pop-on captions,
 * otherwise the displayed one. Until a command has set a mode, characters are dropped. In roll-up
 * mode the window is the _depth rows that end at _row, so _row must be at least _depth - 1;
 * moveWindow() counts on it.
 */
#include "captions/line21/line21_screen.h"

#include <algorithm>

#include "captions/osd/caption_codes.h"
#include "lib/util/number.h"

namespace mv {
namespace {

// By bits 1 to 3 of a preamble or a mid-row code. The last one means italics.
constexpr u8 COLOURS[8] = {CC_WHITE, CC_GREEN,          CC_BLUE,          CC_GREEN | CC_BLUE,
                           CC_RED,   CC_RED | CC_GREEN, CC_RED | CC_BLUE, CC_WHITE};
constexpr u32 ITALICS = 7;

// The tenth is the transparent space.
constexpr char16_t SPECIAL_CHARACTERS[] = u"®°½¿™¢£♪à\0èâêîôû";

char16_t standard_character(u8 byte) {
    static constexpr char16_t unlike_ascii[][2] = {
        {0x2A, u'á'}, {0x5C, u'é'}, {0x5E, u'í'}, {0x5F, u'ó'}, {0x60, u'ú'},
        {0x7B, u'ç'}, {0x7C, u'÷'}, {0x7D, u'Ñ'}, {0x7E, u'ñ'}, {0x7F, SOLID_BLOCK},
    };
    for (const auto& [code, character] : unlike_ascii)
        if (byte == code) return character;
    return byte;
}

}  // namespace

void Line21Screen::character(u8 byte) { put(caption_code(standard_character(byte))); }

// At the end of a row, each character replaces the last.
void Line21Screen::put(u8 code) {
    if (_mode == NONE) return;
    // After the 32nd character _column is 32, which is no cell; the 33rd goes to column 31 again.
    _column = min(_column, COLUMNS - 1);
    cursorRow().cells[_column++] = {code, _colour};
}

// An extended character follows a standard one that stands in for it, and that one stays.
void Line21Screen::control(Line21Control code) {
    constexpr u8 MID_ROW_OR_SPECIAL = 0x11, TAB = 0x17;
    const auto [first, second] = code;
    if (second >= 0x40) {
        preamble(code);
    } else if (first == MID_ROW_OR_SPECIAL && second >= 0x30) {
        const char16_t special = SPECIAL_CHARACTERS[second & 15];
        put(special ? caption_code(special) : NO_CAPTION_CODE);
    } else if (first == MID_ROW_OR_SPECIAL) {
        // 0x28 gives 4, red. Italics keep the colour that was set, but take up a cell like the
        // others.
        if (const u32 style = second >> 1 & 7; style != ITALICS) _colour = COLOURS[style];
        put(' ');
    } else if (first == TAB && second >= 0x21 && second <= 0x23) {
        _column = min<u32>(_column + (second & 3), COLUMNS - 1);
    } else {
        command(code.command());
    }
}

// It names a row, and either a column or a colour.
void Line21Screen::preamble(Line21Control code) {
    static constexpr u8 row_numbers[8][2] = {{11, 0},  {1, 2}, {3, 4}, {12, 13},
                                             {14, 15}, {5, 6}, {7, 8}, {9, 10}};
    constexpr u8 INDENT = 0x10;
    const u32 number = row_numbers[code.first & 7][code.second >> 5 & 1], style = code.second >> 1 & 7;
    if (!number) return;
    // The window has to fit above its base: with a depth of three, a code for row 1 puts it on
    // rows 1 to 3.
    if (_mode == ROLL_UP)
        moveWindow(max(number, _depth) - 1, _depth);
    else
        beginRow(number - 1);
    if (code.second & INDENT)
        _column = 4 * style;
    else
        _colour = COLOURS[style];
}

void Line21Screen::beginRow(u32 row) {
    _row = row;
    _column = 0;
    _colour = CC_WHITE;
}

// So many rows, up from the cursor's, move with it to a new base row; all others are erased.
void Line21Screen::moveWindow(u32 base, u32 rows) {
    // Built aside, as the old and the new place may overlap.
    Memory moved = {};
    for (u32 n = 0; n < rows; ++n) moved.rows[base - n] = shown().rows[_row - n];
    shown() = moved;
    beginRow(base);
}

void Line21Screen::rollUp(u32 depth) {
    // Coming from another mode, both memories are emptied and the window starts at the bottom. A
    // new depth keeps the rows that fit, and moves the base down if it is too near the top.
    if (_mode != ROLL_UP) {
        _memories[0] = _memories[1] = {};
        beginRow(ROWS - 1);
    } else if (depth != _depth) {
        moveWindow(max(_row, depth - 1), min(depth, _depth));
    }
    _mode = ROLL_UP;
    _depth = depth;
}

void Line21Screen::command(Line21Control::Command command) {
    using enum Line21Control::Command;
    switch (command) {
        case RESUME_CAPTION_LOADING:
            _mode = POP_ON;
            break;
        case RESUME_DIRECT_CAPTIONING:
            _mode = PAINT_ON;
            break;
        case ROLL_UP_2:
        case ROLL_UP_3:
        case ROLL_UP_4:
            rollUp(command - ROLL_UP_2 + 2);
            break;
        case CARRIAGE_RETURN:
            if (_mode != ROLL_UP) break;
            // With _row 14 and a depth of three, rows 13 and 14 move to 12 and 13; row 14 is then
            // empty and the cursor goes back there.
            moveWindow(_row - 1, _depth - 1);
            beginRow(_row + 1);
            break;
        case BACKSPACE:
            if (_column) cursorRow().cells[--_column] = {};
            break;
        case DELETE_TO_END_OF_ROW:
            std::fill(cursorRow().cells + _column, cursorRow().cells + COLUMNS, CaptionCell{});
            break;
        case FLASH_ON:
            put(' ');
            break;
        case ERASE_DISPLAYED_MEMORY:
        case ERASE_NON_DISPLAYED_MEMORY:
            _memories[_shown != (command == ERASE_NON_DISPLAYED_MEMORY)] = {};
            break;
        case END_OF_CAPTION:
            // The caption that leaves the screen is now in the hidden memory, and stays there
            // until it is erased or overwritten.
            _shown = !_shown;
            _mode = POP_ON;
            break;
        default:
            break;
    }
}

void Line21Screen::draw(CaptionGrid& grid) const {
    grid.style = CaptionGrid::LINE_21;
    for (u32 row = 0; row < ROWS; ++row)
        std::ranges::copy(_memories[_shown].rows[row].cells, grid.cells[row]);
}

}  // namespace mv

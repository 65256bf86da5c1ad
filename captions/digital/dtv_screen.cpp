#include "captions/digital/dtv_screen.h"

#include <cstring>

#include "captions/osd/caption_codes.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace mv {
namespace {

enum Code : u8 {
    BACKSPACE = 0x08,
    FORM_FEED = 0x0C,
    CARRIAGE_RETURN = 0x0D,
    HORIZONTAL_CARRIAGE_RETURN = 0x0E,
    EXTENDED = 0x10,  // the next byte is of a second set of codes
    WIDE_CHARACTER = 0x18,
    MUSIC_NOTE = 0x7F,
    SET_CURRENT_WINDOW = 0x80,  // one for each
    CLEAR_WINDOWS = 0x88,
    DISPLAY_WINDOWS,
    HIDE_WINDOWS,
    TOGGLE_WINDOWS,
    DELETE_WINDOWS,
    RESET = 0x8F,
    SET_PEN_LOCATION = 0x92,
    DEFINE_WINDOW = 0x98,  // one for each
};

constexpr bool is_character(u8 code) { return code & 0x60; }

// Where the length depends on bytes that have not come, more than `count`.
u32 length_of(const u8* bytes, u32 count) {
    static constexpr u8 parameters_from_0x88[16] = {1, 1, 1, 1, 1, 1, 0, 0, 2, 3, 2, 0, 0, 0, 0, 4};
    const u8 code = bytes[0];
    if (is_character(code)) return 1;
    if (code >= DEFINE_WINDOW) return 7;
    if (code >= CLEAR_WINDOWS) return 1 + parameters_from_0x88[code - CLEAR_WINDOWS];
    if (code < EXTENDED || code >= SET_CURRENT_WINDOW) return 1;
    if (code > EXTENDED) return code / 8;

    if (count < 2 || is_character(bytes[1])) return 2;
    if (bytes[1] < 0x20) return 2 + bytes[1] / 8;
    if (bytes[1] < 0x90) return bytes[1] < 0x88 ? 6 : 7;
    return count < 3 ? 3 : 3 + (bytes[2] & 0x3F);
}

u8 extended_character(u8 code) {
    static constexpr char16_t known[][2] = {
        {0x25, '.'},  {0x2A, 'S'}, {0x2C, 'O'}, {0x30, SOLID_BLOCK}, {0x31, '\''},
        {0x32, '\''}, {0x33, '"'}, {0x34, '"'}, {0x35, '*'},         {0x39, u'™'},
        {0x3A, 's'},  {0x3C, 'o'}, {0x3F, 'Y'}, {0x7A, '|'},         {0x7D, u'—'},
    };
    if (code <= 0x21) return NO_CAPTION_CODE;  // the transparent spaces
    for (const auto& [byte, character] : known)
        if (code == byte) return caption_code(character);
    return '_';
}

// Of a window's edge: `part` says whether its start (0), middle (1) or end (2) lies at the anchor.
u8 place(u32 anchor, bool percent, u32 part, u32 size, u32 room) {
    constexpr u32 STEPS_A_CELL = 5;
    const u32 cell = percent ? anchor * room / 100 : anchor / STEPS_A_CELL;
    return u8(clamp(s32(cell) - s32(part * (size - 1) / 2), 0, s32(room - size)));
}

}  // namespace

// ---- A window

// Senders repeat a definition for those who join late: that changes nothing. After another one, too, the
// window keeps its text and pen.
void DtvScreen::Window::define(const u8 p[6], u32 width) {
    if (defined && !memcmp(definition, p, sizeof definition)) return;
    if (!defined) *this = {};
    memcpy(definition, p, sizeof definition);
    const bool percent = p[1] & 0x80;
    const u32 anchorPoint = min(p[3] >> 4, 8);
    defined = true;
    visible = p[0] & 0x20;
    priority = p[0] & 7;
    rows = u8(min<u32>((p[3] & 15) + 1, ROWS));
    columns = u8(min<u32>((p[4] & 63) + 1, COLUMNS));
    top = place(p[1] & 0x7F, percent, anchorPoint / 3, rows, ROWS);
    width = max<u32>(width, columns);
    left = u8((COLUMNS - width) / 2 + place(p[2], percent, anchorPoint % 3, columns, width));
    penRow = min<u8>(penRow, rows - 1);
    penColumn = min(penColumn, columns);
}

void DtvScreen::Window::clear() { memset(text, NO_CAPTION_CODE, sizeof text); }

// What passes the end of a row is lost. A window that is not defined has no columns.
void DtvScreen::Window::put(u8 code) {
    if (penColumn < columns) text[penRow][penColumn++] = code;
}

void DtvScreen::Window::edit(u8 code) {
    if (code == BACKSPACE && penColumn) text[penRow][--penColumn] = NO_CAPTION_CODE;
    if (code < FORM_FEED || code > HORIZONTAL_CARRIAGE_RETURN) return;
    penColumn = 0;
    if (code == FORM_FEED) {
        clear();
        penRow = 0;
    } else if (code == CARRIAGE_RETURN && penRow + 1 < rows) {
        ++penRow;
    } else {
        if (code == CARRIAGE_RETURN) memmove(text, text + 1, penRow * sizeof *text);
        memset(text[penRow], NO_CAPTION_CODE, sizeof *text);
    }
}

// ---- The service

void DtvScreen::windowCommand(const u8* bytes) {
    const u8 code = bytes[0];
    if (code >= DEFINE_WINDOW) {
        _current = code % WINDOWS;
        _windows[_current].define(bytes + 1, _narrow ? 32 : COLUMNS);
    } else if (code < CLEAR_WINDOWS) {
        _current = code % WINDOWS;
    } else if (code == RESET) {
        *this = DtvScreen(_narrow);
    } else if (Window& window = _windows[_current]; code == SET_PEN_LOCATION && window.defined) {
        window.penRow = min<u8>(bytes[1] & 15, window.rows - 1);
        window.penColumn = min<u8>(bytes[2] & 63, window.columns);
    } else if (code <= DELETE_WINDOWS) {
        for (u32 n = 0; n < WINDOWS; ++n) {
            Window& named = _windows[n];
            if (!(bytes[1] >> n & 1)) continue;
            if (code == CLEAR_WINDOWS)
                named.clear();
            else if (code == DELETE_WINDOWS)
                named = {};
            else
                named.visible = code == TOGGLE_WINDOWS ? !named.visible : code == DISPLAY_WINDOWS;
        }
    }
}

u32 DtvScreen::execute(const u8* bytes, u32 count) {
    const u32 length = count ? length_of(bytes, count) : 1;
    if (length > count) return 0;
    const u8 code = bytes[0];
    Window& window = _windows[_current];
    if (is_character(code))
        window.put(caption_code(code == MUSIC_NOTE ? u'♪' : char16_t(code)));
    else if (code == WIDE_CHARACTER)
        window.put(caption_code(load_be16(bytes + 1)));
    else if (code == EXTENDED && is_character(bytes[1]))
        window.put(extended_character(bytes[1]));
    else if (code >= SET_CURRENT_WINDOW)
        windowCommand(bytes);
    else
        window.edit(code);
    return length;
}

void DtvScreen::draw(CaptionGrid& grid) const {
    constexpr u32 PRIORITIES = 8;
    grid.style = CaptionGrid::DIGITAL;
    for (u32 priority = PRIORITIES; priority--;) {
        for (const Window& w : _windows) {
            if (!w.visible || w.priority != priority) continue;
            for (u32 row = 0; row < w.rows; ++row)  // all of it covers what lies below
                for (u32 column = 0; column < w.columns; ++column)
                    grid.cells[w.top + row][w.left + column] = {w.text[row][column], CC_WHITE};
        }
    }
}

}  // namespace mv

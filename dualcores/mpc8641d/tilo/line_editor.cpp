/*
 * Turns bytes from the UART into keys and applies them to a line of text, sending the terminal
 * just enough to show each change. read_key folds a known escape sequence into one key code and
 * queues the bytes of an unknown one for its next calls. line_edit_read passes the keys to a Line
 * until a carriage return. The terminal's cursor and the Line's have to move together, as all
 * output is relative to them.
 */
#include "dualcores/mpc8641d/tilo/line_editor.h"

#include <cstring>
#include <utility>

#include "dualcores/mpc8641d/tilo/utils.h"
#include "lib/util/number.h"

namespace tilo {

enum : u8 { ESC = 0x1B, CSI = 0x9B, DEL = 0x7F };
// The letter's distance from '@' (0x40), so control('A') is 1.
constexpr int control(char letter) { return letter - '@'; }

int read_key(key_decoder* d) {
    if (d->replayed < d->count) return d->sequence[d->replayed++];
    u8 c = u8(uart_getc());
    if (c != ESC && c != CSI) return c;

    u32 count = 0;
    auto keep = [&] {
        // Counts on past the array's end, so that an overlong sequence is still read to its last
        // byte and then recognized by its count.
        if (count < sizeof d->sequence) d->sequence[count] = c;
        ++count;
    };
    const bool escape = c == ESC;
    do {
        keep();
        c = u8(uart_getc());
    } while ((escape && count == 1 && c == '[') || digit_value(char(c)) < 10 || c == ';');
    keep();

    // Cleared before the returns below, so a known or overlong sequence leaves nothing to replay.
    d->count = d->replayed = 0;
    if (count > sizeof d->sequence) return KEY_OVERLONG;
    if (c >= 'A' && c <= 'D') return KEY_UP + c - 'A';
    if (c == '~') {
        // The number follows ESC and '[', or the single byte CSI. ESC [ 4 ~ gives 0x200 + 4, which
        // is KEY_END. The '~' or a ';' stops the conversion, so no NUL is needed.
        const u8* digits = d->sequence + (d->sequence[1] == '[' ? 2 : 1);
        return KEY_NUMBERED +
               int(min(mv::strtoul(reinterpret_cast<const char*>(digits), nullptr, 10), 0xFFFFu));
    }
    d->count = count;
    return d->sequence[d->replayed++];
}

static void term_bell() { mv::putchar('\a'); }
static void term_newline() { kprintf("\r\n"); }
// Nothing is sent for 0, because terminals take a count of 0 in this sequence as 1.
static void term_cursor_left(u32 n) {
    if (n == 1) mv::putchar('\b');
    if (n > 1) kprintf("\x1b[%uD", n);
}
static void term_cursor_right(u32 n) {
    if (n) kprintf("\x1b[%uC", n);
}
// Leaves the cursor `back` characters into the text.
static void term_repaint(const char* text, u32 n, u32 back, bool clear) {
    kprintf("%.*s%s", n, text, clear ? "\x1b[K" : "");
    term_cursor_left(n - back);
}

namespace {
// Keeps cursor <= length <= room. The text has no NUL while it is edited.
struct Line {
    char* text;
    u32 room, length = 0, cursor = 0;

    void move_to(u32 place) {
        place < cursor ? term_cursor_left(cursor - place) : term_cursor_right(place - cursor);
        cursor = place;
    }
    void left() { move_to(cursor ? cursor - 1 : 0); }

    void insert(int key) {
        // Special keys without a case in take() have codes above '~' and so end here with the
        // bell, like a full line.
        if (key < ' ' || key > '~' || length == room) return term_bell();
        // Moves the tail as it was before the increment: with length 5 and cursor 2, three bytes.
        std::memmove(text + cursor + 1, text + cursor, length++ - cursor);
        text[cursor] = char(key);
        term_repaint(text + cursor, length - cursor, 1, false);
        ++cursor;
    }

    // The count must not exceed length - cursor. Callers pass 1 or exactly that, and the check for
    // the end makes 1 valid.
    void remove(u32 count) {  // from the cursor on
        if (cursor == length) return;
        length -= count;
        std::memmove(text + cursor, text + cursor + count, length - cursor);
        term_repaint(text + cursor, length - cursor, 0, true);
    }

    void remove_before() {
        if (!cursor) return;
        left();
        remove(1);
    }

    void transpose() {
        if (!cursor) return;
        if (cursor == length) return term_bell();
        std::swap(text[cursor - 1], text[cursor]);
        term_cursor_left(1);
        // With "abc" and the cursor on b, this prints "ba" from the line's start and steps back
        // one, so the cursor stays at 1.
        term_repaint(text + cursor - 1, 2, 1, false);
    }

    void redraw() {
        term_cursor_left(cursor);
        term_repaint(text, length, cursor, true);
    }

    // clang-format off
    void take(int key) {
        switch (key) {
            case control('A'): case KEY_HOME:     return move_to(0);
            case control('B'): case KEY_LEFT:     return left();
            case control('F'): case KEY_RIGHT:    return move_to(min(cursor + 1, length));
            case control('E'): case KEY_END:      return move_to(length);
            case control('D'): case DEL:          return remove(1);
            case control('H'):                    return remove_before();
            case control('K'):                    return remove(length - cursor);
            case control('L'): case control('R'): return redraw();
            case control('T'):                    return transpose();
            default:                              return insert(key);
        }
    }
    // clang-format on
};
}  // namespace

char* line_edit_read(const char* prompt, char* buffer, u32 size) {
    kprintf("%s", prompt);
    // One byte is kept for the NUL, so the size must be at least 1.
    Line line{buffer, size - 1};
    key_decoder decoder{};
    for (int key; (key = read_key(&decoder)) != '\r';) line.take(key);
    term_newline();
    buffer[line.length] = 0;
    return buffer;
}

}  // namespace tilo

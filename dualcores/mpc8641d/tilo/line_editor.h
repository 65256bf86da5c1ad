// Reads a line from the keys, with a cursor that the arrows and the usual control keys move. No history.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

namespace tilo {

char* line_edit_read(const char* prompt, char* buffer, u32 size);

enum : int { KEY_UP = 0x100, KEY_DOWN, KEY_RIGHT, KEY_LEFT };
enum : int { KEY_NUMBERED = 0x200, KEY_HOME = 0x201, KEY_END = 0x204 };
enum : int { KEY_OVERLONG = 0x1FF };  // an escape sequence that did not fit

struct key_decoder {
    u8 sequence[32];
    u32 count, replayed;  // what was no known sequence is handed out byte by byte
};
int read_key(key_decoder* decoder);  // a byte, or one of the keys above

}  // namespace tilo

// Length-prefixed texts: one byte with the length, then the characters.
#pragma once

namespace mv {

// Turns a text into one in place, with its end mark: the buffer has a byte to spare. -1 when it is longer
// than 255.
int pstring_from_cstr(char* text);

}  // namespace mv

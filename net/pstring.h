// Length-prefixed texts: one byte with the length, then the characters.
#pragma once
#include "lib/util/types.h"

namespace mv {

inline void pstring_clear(char* pstring) { pstring[0] = 0; }
inline u32 pstring_len(const char* pstring) { return pstring ? u8(pstring[0]) : 0; }
// Turns a text into one in place, with its end mark: the buffer has a byte to spare. -1 when it is longer
// than 255.
int pstring_from_cstr(char* text);

// Several in a row, whose lengths count their end marks. Packing stops at the first that doesn't fit and
// returns the bytes used; unpacking stops at one that is cut off and returns their number.
u32 pstring_pack(char* packed, u32 size, const char* const* texts, u32 count);
u32 pstring_unpack(const char* packed, u32 used, const char** texts, u32 most);
void pstring_selftest();

}  // namespace mv

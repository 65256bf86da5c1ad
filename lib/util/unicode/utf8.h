// UTF-8 in its old form of 1 to 6 bytes, for code points up to 2^31 - 1. The counts that come back are those
// of the characters or bytes written; a full output is reported on the console and keeps what fitted.
#pragma once
#include "lib/util/unicode/ustr.h"

namespace mv {

// Stops at a broken sequence. What is left of the output is filled with 0.
int utf8_to_utf32(const char* bytes, int count, u_int32* out, int capacity);
// Only terminated when the result is shorter than `size`: for a C string pass one byte less than there is.
int utf32_to_utf8(const u_int32* characters, int count, char* out, int size);
u32 utf8_character_start(const char* text, u32 at);  // of the character that this byte belongs to
// Of the character that these bytes begin with; 0: with none that other programs take.
u32 utf8_length(const char* text, u32 count);
constexpr u_int32 REPLACEMENT_CHARACTER = 0xFFFD;
// As strrcpy, but what does not fit is cut off at a whole character.
void utf8_copy(char* to, const char* from, u32 size);
void utf8_append(char* to, const char* from, u32 size);  // the same, as strrcat
// The length of one character; `out` may be null.
int utf32_char_to_utf8(u_int32 character, char* out);
void utf8_print(const char* text);  // as ustr_print

}  // namespace mv

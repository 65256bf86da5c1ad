// Strings of 32-bit characters, as all on-screen text is held: one code point a word, then a zero word. Some
// functions take counted arrays instead, which need no zero. 8-bit text is widened with its sign.
#pragma once
#include "lib/util/types.h"

namespace mv {

using u_int32 = u32;

u_int32* ustrcpy(u_int32* to, const u_int32* from);
// Fills all n places of `to`; there is no terminator when `from` has n characters or more.
u_int32* ustrncpy(u_int32* to, const u_int32* from, int n);
int ustrcmp(const u_int32* a, const u_int32* b);
int ustrncmp(const u_int32* a, const u_int32* b, int n);

// The characters before the first 0, n at most; n = 0 sets no limit.
int u32_array_length(const u_int32* s, int n);
int u32_array_equal(const u_int32* a, int a_count, const u_int32* b, int b_count);  // 0 when equal, else -1
int u32_array_copy(u_int32* to, int to_count, const u_int32* from, int from_count);

u_int32* ascii_to_ustr(u_int32* to, const char* from);
// There is no terminator when `from` has n characters or more.
u_int32* ascii_to_ustrn(u_int32* to, const char* from, int n);
// Keeps the low byte of each character; always terminated within `len` bytes.
char* ustrn_to_ascii(char* to, const u_int32* from, int len);

// Drops leading and trailing spaces; terminated when the rest is shorter than `size`.
void ustr_trim_copy(u_int32* to, const u_int32* from, int size);

bool ustr_is_ascii(const u_int32* s, int n);

// On the console: as UTF-8, with "?" for what would control a terminal, or as numbers.
void ustr_putchars(const u_int32* s, int n);
inline void print_chars(u32 count, const u_int32* s) { ustr_putchars(s, int(count)); }
void ustr_print(u32 n, const u_int32* s);  // up to a 0
void ustr_dump(const u_int32* s);

}  // namespace mv

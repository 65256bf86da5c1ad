// Text of 8-bit characters. Bounded copies always fit and are always terminated (when size > 0); the length
// that comes back is the whole text's, so it is `size` or more when something was cut.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 strrcpy(char* dst, const char* src, u32 size);
// Appends. When dst has no terminator within size nothing is written.
u32 strrcat(char* dst, const char* src, u32 size);

constexpr bool is_digit(int c) { return c >= '0' && c <= '9'; }
constexpr bool is_printable(int c) { return c >= ' ' && c <= '~'; }
constexpr u8 ascii_upper(u8 c) { return c >= 'a' && c <= 'z' ? c - 'a' + 'A' : c; }
bool str_starts_with(const char* s, const char* prefix);
int str_strip_suffix(char* s, const char* suffix);  // in place
bool str_is_integer(const char* s);                 // decimal, perhaps with a '-'
s32 str_sum(const char* s);                         // of the characters, -128 to 127 each

// For sorted containers of texts.
int str_ptr_compare(const char* const* a, const char* const* b);
int str_ptr_ncompare(const char* const* a, const char* const* b, u32 n);
bool str_ptr_equal(const char* const* a, const char* const* b);
bool str_ptr_greater(const char* const* a, const char* const* b);
bool str_ptr_less(const char* const* a, const char* const* b);

// A decimal number for a call that takes a text.
struct number_text {
    char text[12];
    explicit number_text(s32 n);
    explicit number_text(u32 n);
    operator const char*() const { return text; }
};

// Numbers as "1,2,3", the quotes included; no text for none.
int int_list_format(char* buffer, u32 size, u32 count, const s32* values);
// Without quotes. `values` has room for one more number than the text has commas.
void int_list_parse(const char* text, u32* count, s32* values);
u32 ipv4_parse(const char* text);  // 0 for fewer than four parts; inet_aton is stricter

const char* weekday_name(u32 index);  // 0: "Sunday"; null past the week
const char* month_name(u32 index);    // 0: "Jan"; null past the year

}  // namespace mv

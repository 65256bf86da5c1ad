// 32-bit characters in byte text: "<u32>" and a group of hexadecimal digits for each character ("<u32>0041
// 20ac "). The reader takes plain byte text as well.
#pragma once
#include "lib/util/unicode/ustr.h"

namespace mv {

void ustr_to_hex_text(const u_int32* characters, int count, char* output, u32 size);
void ascii_to_hex_text(const char* text, int count, char* output, u32 size);

// Stores `maximum` characters at most, without a terminator, but returns how many the text has: clamp it.
int hex_text_to_ustr(const char* text, u_int32* output, int maximum);

}  // namespace mv

// Identifiers of 32 bytes, as layout objects, images and themes have them. All zero means none. As text they
// are 64 lower-case hexadecimal digits.
#pragma once
#include "lib/util/types.h"

namespace mv {

void clear32(u8 id[32]);
bool bytes32_is_zero(const u8 id[32]);
bool bytes32_equal(const u8 a[32], const u8 b[32]);

char* hex_encode32(const u8 id[32], char text[65]);
// False when the text ends too early; what was read stays. Only lower-case digits are understood.
bool hex_decode32(u8 id[32], const char* text);

}  // namespace mv

// Bounded copies of text: the result always fits and is always terminated (when size > 0). The length that
// comes back is the whole text's; it is `size` or more when something was cut.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 strrcpy(char* dst, const char* src, u32 size);
// Appends. When dst has no terminator within size nothing is written.
u32 strrcat(char* dst, const char* src, u32 size);

}  // namespace mv

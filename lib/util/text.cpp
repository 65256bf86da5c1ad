#include "lib/util/text.h"

#include <assert.h>

#include <cstring>

namespace mv {

u32 strrcpy(char* dst, const char* src, u32 size) {
    assert(dst != NULL);
    assert(src != NULL);
    const u32 length = u32(strlen(src));
    if (size) {
        const u32 copied = length < size ? length : size - 1;
        memcpy(dst, src, copied);
        dst[copied] = 0;
    }
    return length;
}

u32 strrcat(char* dst, const char* src, u32 size) {
    assert(dst != NULL);
    assert(src != NULL);
    const u32 used = u32(strnlen(dst, size));
    return used + strrcpy(dst + used, src, size - used);
}

}  // namespace mv

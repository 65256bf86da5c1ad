#include "net/pstring.h"

#include <cstring>

#include "zyk/kprintf.h"

namespace mv {

constexpr size_t MAX_LENGTH = 255;

int pstring_from_cstr(char* text) {
    const size_t length = std::strlen(text);
    if (length > MAX_LENGTH) return -1;
    std::memmove(text + 1, text, length + 1);
    text[0] = char(length);
    return 0;
}

u32 pstring_pack(char* packed, u32 size, const char* const* texts, u32 count) {
    u32 used = 0;
    for (u32 i = 0; i < count; ++i) {
        const size_t length = std::strlen(texts[i]) + 1;
        if (length > MAX_LENGTH || length >= size - used) break;
        packed[used] = char(length);
        std::memcpy(packed + used + 1, texts[i], length);
        used += u32(length + 1);
    }
    return used;
}

u32 pstring_unpack(const char* packed, u32 used, const char** texts, u32 most) {
    u32 count = 0;
    for (u32 at = 0; count < most && at < used && pstring_len(packed + at) < used - at;) {
        texts[count++] = packed + at + 1;
        at += pstring_len(packed + at) + 1;
    }
    return count;
}

void pstring_selftest() {
    constexpr u32 COUNT = 4;
    const char* const texts[COUNT] = {"0", "01", "012", "0123"};
    const char* unpacked[COUNT];
    char packed[16];
    const u32 used = pstring_pack(packed, sizeof packed, texts, COUNT);
    kprintf("len of pstring %d\n", used);
    const u32 count = pstring_unpack(packed, used, unpacked, COUNT);
    kprintf("num_args %d\n", count);
    for (u32 i = 0; i < count; ++i) {
        if (!std::strcmp(texts[i], unpacked[i])) continue;
        kprintf("strcmp for arg %d failed:\n", i);
        kprintf("  argv[a]  %s\n", texts[i]);
        kprintf("  argvp[a] %s\n", unpacked[i]);
    }
}

}  // namespace mv

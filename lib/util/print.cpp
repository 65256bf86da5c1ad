#include "lib/util/print.h"

#include "lib/util/number.h"
#include "zyk/kprintf.h"

namespace mv {

static const char* text(const char* affix) { return affix ? affix : ""; }

void print_quad(const u8* bytes, const char* prefix, const char* suffix) {
    kprintf("%s[%d %d %d %d]%s", text(prefix), bytes[0], bytes[1], bytes[2], bytes[3], text(suffix));
}

void print_pair(const s32* words, const char* prefix, const char* suffix) {
    kprintf("%s[%d %d]%s", text(prefix), words[0], words[1], text(suffix));
}

void print_bits(u32 mask, u32 n, const char* prefix, const char* suffix) {
    if (prefix) puts(prefix);
    while (n-- > 0) kprintf("%u", n < 32 ? mask >> n & 1 : 0);
    if (suffix) puts(suffix);
}

static void print_bytes(u32 count, const u8* bytes, const char* separator) {
    for (u32 i = 0; i < count; ++i) kprintf("%s%02X", i ? separator : "", bytes[i]);
}

void print_bytes_hex(u32 count, const u8* bytes, const char* prefix, const char* suffix) {
    kprintf("%s", text(prefix));
    if (count == 0) kprintf("none");
    print_bytes(count, bytes, ", ");
    kprintf("%s", text(suffix));
}

void print_hex_list(u32 count, const u8* bytes) {
    putchar('[');
    print_bytes(count, bytes, ",");
    puts("]");
}

void print_signed_fixed2(double x) {
    const u32 hundredths = to_integer<u32>(abs(x) * 100 + 0.5);
    kprintf("%c%u.%02u", x >= 0 ? '+' : '-', hundredths / 100, hundredths % 100);
}

void print_box_title(const char* title) {
    if (title) kprintf("********** %-18.18s *************\n", title);
}
void print_box_end() { puts("***************************************************"); }

}  // namespace mv

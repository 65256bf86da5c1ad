/*
 * Copies, compares, converts and prints text held as 32-bit words. Functions without a count run
 * until the zero word and need one; counted ones stop at their limit, some of them at an earlier
 * zero as well. Trimming joins the counted length and copy, and readable console output passes
 * through one filter for each character.
 */
#include "lib/util/unicode/ustr.h"

#include <assert.h>

#include <cstring>

#include "lib/util/number.h"
#include "lib/util/unicode/utf8.h"
#include "zyk/kprintf.h"

namespace mv {

u_int32* ustrcpy(u_int32* to, const u_int32* from) {
    assert_in("u_int32* ustrcpy(u_int32*, u_int32*)", to != NULL);
    assert_in("u_int32* ustrcpy(u_int32*, u_int32*)", from != NULL);
    // The assignment is also the condition, so the zero is copied before the loop ends.
    for (u_int32* next = to; (*next++ = *from++);) {
    }
    return to;
}

u_int32* ustrncpy(u_int32* to, const u_int32* from, int n) {
    int i = 0;
    for (; i < n && from[i]; ++i) to[i] = from[i];
    for (; i < n; ++i) to[i] = 0;
    return to;
}

int ustrcmp(const u_int32* a, const u_int32* b) {
    // Testing only a for the end is enough: where b ends first, the two differ.
    while (*a && *a == *b) {
        ++a;
        ++b;
    }
    return int(*a - *b);
}

int ustrncmp(const u_int32* a, const u_int32* b, int n) {
    for (int i = 0; i < n; ++i) {
        // A zero in both gives a difference of 0, and what follows it doesn't count.
        if (a[i] != b[i] || !a[i]) return int(a[i] - b[i]);
    }
    return 0;
}

int u32_array_length(const u_int32* s, int n) {
    int length = 0;
    while ((n == 0 || length < n) && s[length]) ++length;
    return length;
}

int u32_array_equal(const u_int32* a, int a_count, const u_int32* b, int b_count) {
    if (a_count != b_count) return -1;
    for (int i = 0; i < a_count; ++i) {
        if (a[i] != b[i]) return -1;
    }
    return 0;
}

int u32_array_copy(u_int32* to, int to_count, const u_int32* from, int from_count) {
    const int count = min(to_count, from_count);
    // memmove allows the arrays to overlap. The test keeps a negative count from turning into a
    // huge size.
    if (count > 0) memmove(to, from, u32(count) * sizeof *to);
    return count;
}

u_int32* ascii_to_ustr(u_int32* to, const char* from) {
    assert_in("u_int32* ascii_to_ustr(u_int32*, const char*)", to != NULL);
    assert_in("u_int32* ascii_to_ustr(u_int32*, const char*)", from != NULL);
    for (u_int32* next = to; (*next++ = u_int32(s8(*from++)));) {
    }
    return to;
}

u_int32* ascii_to_ustrn(u_int32* to, const char* from, int n) {
    assert_in("u_int32* ascii_to_ustrn(u_int32*, const char*, int)", to != NULL);
    assert_in("u_int32* ascii_to_ustrn(u_int32*, const char*, int)", from != NULL);
    for (int i = 0; i < n; ++i) {
        to[i] = u_int32(s8(from[i]));
        // The rest of the output stays as it was, unlike with ustrncpy.
        if (!to[i]) break;
    }
    return to;
}

char* ustrn_to_ascii(char* to, const u_int32* from, int len) {
    assert_in("char* ustrn_to_ascii(char*, const u_int32*, int)", to != NULL);
    assert_in("char* ustrn_to_ascii(char*, const u_int32*, int)", from != NULL);
    assert_in("char* ustrn_to_ascii(char*, const u_int32*, int)", len > 0);
    int i = 0;
    for (; i < len - 1 && from[i]; ++i) to[i] = char(from[i]);
    to[i] = 0;
    return to;
}

void ustr_trim_copy(u_int32* to, const u_int32* from, int size) {
    // A size of 0 must not reach u32_array_length, which takes it as no limit.
    if (size <= 0) return;
    int end = u32_array_length(from, size), start = 0;
    while (start < end && from[start] == ' ') ++start;
    while (start < end && from[end - 1] == ' ') --end;
    // From "  ab " start is 2 and end is 4, so two characters are copied and to[2] becomes 0.
    const int copied = u32_array_copy(to, size, from + start, end - start);
    if (copied < size) to[copied] = 0;
}

bool ustr_is_ascii(const u_int32* s, int n) {
    for (int i = 0; i < n; ++i) {
        if (s[i] >= 128) return false;
    }
    return true;
}

static void print_character(u_int32 c) {
    // Six bytes for the longest encoding, and one that stays 0 to end the text.
    char text[7] = {};
    const u32 length = u32(utf32_char_to_utf8(c, text));
    const bool control = c < ' ' || (c >= 0x7F && c < 0xA0);
    // utf8_length refuses surrogates and values past 0x10FFFF, so these print as "?" too.
    kprintf("%s", control || !utf8_length(text, length) ? "?" : text);
}

void ustr_putchars(const u_int32* s, int n) {
    for (int i = 0; i < n; ++i) print_character(s[i]);
}

void ustr_print(u32 n, const u_int32* s) {
    while (n-- && *s) print_character(*s++);
}

void ustr_dump(const u_int32* s) {
    for (; *s; ++s) kprintf("%08lx ", *s);
    putchar('\n');
}

}  // namespace mv

/*
 * Handles 8-bit text that ends in a zero: bounded copying and appending, tests and comparisons,
 * and conversion between numbers and decimal text. Appending is a copy to the place where the old
 * text ends, and the list formatter builds its output from the two. Lists and dotted addresses are
 * read by one helper, which takes a number and finds the part after it.
 */
#include "lib/util/text.h"

#include <assert.h>

#include <cstring>

#include "lib/util/format.h"
#include "lib/util/number.h"

namespace mv {

u32 strrcpy(char* dst, const char* src, u32 size) {
    assert(dst != NULL);
    assert(src != NULL);
    const u32 length = u32(strlen(src));
    if (size) {
        // With size 4, "abcdef" gives 3 characters and a 0 at dst[3], and 6 comes back.
        const u32 copied = length < size ? length : size - 1;
        memcpy(dst, src, copied);
        dst[copied] = 0;
    }
    return length;
}

u32 strrcat(char* dst, const char* src, u32 size) {
    assert(dst != NULL);
    assert(src != NULL);
    // Without a terminator this equals size, which leaves strrcpy a size of 0.
    const u32 used = u32(strnlen(dst, size));
    return used + strrcpy(dst + used, src, size - used);
}

bool str_starts_with(const char* s, const char* prefix) { return strncmp(s, prefix, strlen(prefix)) == 0; }

int str_strip_suffix(char* s, const char* suffix) {
    const size_t length = strlen(s), cut = strlen(suffix);
    // The lengths are compared first, as a longer suffix would put the pointer before the text.
    if (cut <= length && strcmp(s + length - cut, suffix) == 0) s[length - cut] = 0;
    return 0;
}

bool str_is_integer(const char* s) {
    if (!*s) return false;
    if (*s == '-') ++s;
    while (digit_value(*s) < 10) ++s;
    return !*s;
}

s32 str_sum(const char* s) {
    // The cast makes byte 0xFF count as -1 whether or not char has a sign.
    s32 sum = 0;
    while (*s) sum += s8(*s++);
    return sum;
}

int str_ptr_compare(const char* const* a, const char* const* b) { return strcmp(*a, *b); }
int str_ptr_ncompare(const char* const* a, const char* const* b, u32 n) { return strncmp(*a, *b, n); }
bool str_ptr_equal(const char* const* a, const char* const* b) { return strcmp(*a, *b) == 0; }
bool str_ptr_greater(const char* const* a, const char* const* b) { return strcmp(*a, *b) > 0; }
bool str_ptr_less(const char* const* a, const char* const* b) { return strcmp(*a, *b) < 0; }

number_text::number_text(s32 n) { ksnprintf(text, sizeof text, "%d", n); }
number_text::number_text(u32 n) { ksnprintf(text, sizeof text, "%u", n); }

int int_list_format(char* buffer, u32 size, u32 count, const s32* values) {
    strrcpy(buffer, "", size);
    for (u32 i = 0; i < count; ++i) {
        char item[16];
        // The first item brings the opening quote, later ones a comma; 13 bytes hold the longest,
        // with its 0.
        ksnprintf(item, sizeof item, "%c%d", i ? ',' : '"', values[i]);
        strrcat(buffer, item, size);
    }
    if (count) strrcat(buffer, "\"", size);
    return 0;
}

// Reads the number that a part begins with; returns the next part, or null after the last.
static const char* take_part(const char* text, char separator, s32* value) {
    *value = strtol(text, nullptr, 10);
    // The search starts at the part itself, so "1x,2" gives 1 and 2, and an empty part gives 0.
    const char* const end = strchr(text, separator);
    return end ? end + 1 : nullptr;
}

void int_list_parse(const char* text, u32* count, s32* values) {
    *count = 0;
    // An empty text holds no numbers; take_part would store a 0 for it.
    if (text && !*text) text = nullptr;
    while (text) text = take_part(text, ',', &values[(*count)++]);
}

u32 ipv4_parse(const char* text) {
    u32 address = 0;
    for (int part = 0; part < 4; ++part) {
        if (!text) return 0;
        s32 value;
        text = take_part(text, '.', &value);
        address = address << 8 | u8(value);
    }
    return address;
}

const char* weekday_name(u32 index) {
    static constexpr const char* names[] = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                                            "Thursday", "Friday", "Saturday"};
    return index < 7 ? names[index] : nullptr;
}

const char* month_name(u32 index) {
    static constexpr const char* names[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                            "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    return index < 12 ? names[index] : nullptr;
}

}  // namespace mv

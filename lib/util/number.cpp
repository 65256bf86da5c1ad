#include "lib/util/number.h"

namespace mv {
namespace {

struct parsed_number {
    bool negative;
    bool overflow;
    u32 magnitude;
};

parsed_number parse(const char* text, const char** end, u32 base) {
    if (end) *end = text;  // stays so when there is no number
    while (*text == ' ' || (*text >= '\t' && *text <= '\r')) ++text;
    parsed_number n = {*text == '-', false, 0};
    if (*text == '-' || *text == '+') ++text;

    const bool prefix = text[0] == '0' && (text[1] | 0x20) == 'x' && digit_value(text[2]) < 16;
    if ((base == 0 || base == 16) && prefix) {
        text += 2;
        base = 16;
    }
    if (base == 0) base = *text == '0' ? 8 : 10;

    for (; digit_value(*text) < base; ++text) {
        const u64 next = u64(n.magnitude) * base + digit_value(*text);
        n.overflow |= next > 0xFFFFFFFF;
        n.magnitude = u32(next);
        if (end) *end = text + 1;
    }
    return n;
}

}  // namespace

u32 strtoul(const char* text, const char** end, u32 base) {
    const parsed_number n = parse(text, end, base);
    return n.overflow ? 0xFFFFFFFF : n.negative ? -n.magnitude : n.magnitude;
}

s32 strtol(const char* text, const char** end, u32 base) {
    const parsed_number n = parse(text, end, base);
    const s64 magnitude = n.overflow ? 0x80000000 : n.magnitude;
    return s32(clamp<s64>(n.negative ? -magnitude : magnitude, -0x80000000ll, 0x7FFFFFFF));
}

}  // namespace mv

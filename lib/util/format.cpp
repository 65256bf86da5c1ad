#include "lib/util/format.h"

#include <cstring>

#include "board/door.h"

namespace mv {
namespace {

struct output {
    format_write write;
    void* context;
    u32 length;

    void put(const char* text, u32 n) {
        if (n) write(context, text, n);
        length += n;
    }
    void fill(char c, u32 n) {
        char run[16];
        memset(run, c, sizeof run);
        for (; n > sizeof run; n -= sizeof run) put(run, sizeof run);
        put(run, n);
    }
};

struct text_t {
    const char* start;
    u32 length;
};

// Sign or base, zeros and digits, padded to the conversion's width.
void put_field(output& out, const format_conversion& c, text_t prefix, u32 zeros, text_t body,
               bool zero_fill) {
    const u32 length = prefix.length + zeros + body.length;
    const u32 padding = u32(c.width) > length ? u32(c.width) - length : 0;
    const bool fill = zero_fill && c.zero && !c.left;
    if (!c.left && !fill) out.fill(' ', padding);
    out.put(prefix.start, prefix.length);
    out.fill('0', fill ? zeros + padding : zeros);
    out.put(body.start, body.length);
    if (c.left) out.fill(' ', padding);
}

text_t sign(const format_conversion& c, bool negative) {
    return negative ? text_t{"-", 1} : c.plus ? text_t{"+", 1} : c.blank ? text_t{" ", 1} : text_t{"", 0};
}

void put_integer(output& out, const format_conversion& c, const format_arg& a) {
    const bool is_pointer = a.kind == format_arg::POINTER || a.kind == format_arg::TEXT;
    u64 value = is_pointer ? address_to_print(a.pointer) : a.bits;
    text_t prefix = {"", 0};
    u32 base = 10;
    if (c.type == 'd' || c.type == 'i') {
        const s64 number = a.size == 4 ? s32(value) : s64(value);
        prefix = sign(c, number < 0);
        value = number < 0 ? -u64(number) : u64(number);
    } else {
        if (!is_pointer) value &= ~u64(0) >> (64 - 8 * a.size);
        base = c.type == 'u' ? 10 : c.type == 'o' ? 8 : 16;
        if (c.type == 'p' || (c.alternate && base == 16 && value)) prefix = {c.type == 'X' ? "0X" : "0x", 2};
    }

    char digits[22];  // 64 bits in octal
    char* const end = digits + sizeof digits;
    char* first = end;
    const char* const set = c.type == 'X' ? "0123456789ABCDEF" : "0123456789abcdef";
    for (; value; value /= base) *--first = set[value % base];
    const u32 count = u32(end - first);

    u32 least = c.precision < 0 ? 1 : u32(c.precision);
    if (c.type == 'o' && c.alternate && least <= count) least = count + 1;
    put_field(out, c, prefix, least > count ? least - count : 0, {first, count}, c.precision < 0);
}

// A whole number wide enough for the largest double times 10 to the power of PLACES_MAX.
constexpr s32 PLACES_MAX = 30;
struct big_number {
    u32 word[36];  // the lowest first

    void multiply(u32 factor, u32 add = 0) {
        u64 carry = add;
        for (u32& w : word) {
            carry += u64(w) * factor;
            w = u32(carry);
            carry >>= 32;
        }
    }
    u32 divide(u32 divisor) {  // returns the remainder
        u64 rest = 0;
        for (u32 i = 36; i-- > 0;) {
            rest = rest << 32 | word[i];
            word[i] = u32(rest / divisor);
            rest %= divisor;
        }
        return u32(rest);
    }
    bool is_zero() const {
        for (u32 w : word) {
            if (w) return false;
        }
        return true;
    }
};

// fraction * 2^exponent * 10^places to the nearest whole number, a tie to the even one.
big_number scaled(u64 fraction, s32 exponent, s32 places) {
    big_number n = {{u32(fraction), u32(fraction >> 32)}};
    for (; places > 0; --places) n.multiply(10);
    for (; exponent > 0; --exponent) n.multiply(2);
    bool more = false;  // something below the half
    while (exponent < -1) {
        const s32 bits = exponent < -32 ? 31 : -1 - exponent;
        more |= n.divide(1u << bits) != 0;
        exponent += bits;
    }
    const bool half = exponent < 0 && n.divide(2);
    if (half && (more || n.word[0] & 1)) n.multiply(1, 1);
    return n;
}

void put_real(output& out, const format_conversion& c, double real) {
    u64 bits;
    memcpy(&bits, &real, sizeof bits);
    const text_t prefix = sign(c, bits >> 63);
    const s32 exponent = bits >> 52 & 0x7FF;
    u64 fraction = bits & 0xFFFFFFFFFFFFF;
    if (exponent == 0x7FF) return put_field(out, c, prefix, 0, {fraction ? "nan" : "inf", 3}, false);
    if (exponent) fraction |= 1ull << 52;

    const s32 places = c.precision < 0 ? 6 : c.precision < PLACES_MAX ? c.precision : PLACES_MAX;
    big_number n = scaled(fraction, (exponent ? exponent : 1) - 1075, places);
    char text[309 + 1 + PLACES_MAX];
    char* const end = text + sizeof text;
    char* first = end;
    for (s32 digit = 0; digit <= places || !n.is_zero(); ++digit) {
        if (digit == places && (places || c.alternate)) *--first = '.';
        *--first = char('0' + n.divide(10));
    }
    put_field(out, c, prefix, 0, {first, u32(end - first)}, true);
}

void put_text(output& out, const format_conversion& c, const char* text) {
    if (!text) text = "(null)";
    u32 length = 0;
    while ((c.precision < 0 || length < u32(c.precision)) && text[length]) ++length;
    put_field(out, c, {"", 0}, 0, {text, length}, false);
}

void put_conversion(output& out, const format_conversion& c, const format_arg& a) {
    const char character = char(a.bits);
    switch (c.type) {
        case 'c':
            return put_field(out, c, {"", 0}, 0, {&character, 1}, false);
        case 's':
            return put_text(out, c, static_cast<const char*>(a.pointer));
        case 'f':
            return put_real(out, c, a.real);
        default:
            return put_integer(out, c, a);
    }
}

// The arguments, taken one after the other.
struct argument_reader {
    format_args args;
    u32 next;

    const format_arg* take(char type) {
        const format_arg* a = next < args.count ? &args.items[next++] : nullptr;
        return a && format_fits(type, a->kind) ? a : nullptr;
    }
    bool take_number(s32& number) {
        const format_arg* a = take('d');
        if (a) number = s32(a->bits);
        return a;
    }
};

}  // namespace

int format_to(format_write write, void* context, const char* f, format_args args) {
    output out = {write, context, 0};
    argument_reader reader = {args, 0};
    while (*f) {
        const char* const start = f;
        while (*f && *f != '%') ++f;
        out.put(start, u32(f - start));
        if (!*f) break;

        const char* const conversion = f;
        format_conversion c;
        f = format_parse(f + 1, c);
        if (c.type == '%') {
            out.put("%", 1);
            continue;
        }
        bool fits = !c.width_is_argument || reader.take_number(c.width);
        fits &= !c.precision_is_argument || reader.take_number(c.precision);
        if (c.width < 0) {
            c.left = true;
            c.width = s32(-u32(c.width));
        }
        const format_arg* const a = reader.take(c.type);
        if (fits && a)
            put_conversion(out, c, *a);
        else
            out.put(conversion, u32(f - conversion));
    }
    return int(out.length);
}

int kvsnprintf(char* buffer, u32 size, const char* f, format_args args) {
    struct room_t {
        char* next;
        u32 left;
    } room = {buffer, size ? size - 1 : 0};
    auto write = [](void* context, const char* piece, u32 length) {
        room_t* r = static_cast<room_t*>(context);
        const u32 n = length < r->left ? length : r->left;
        if (!n) return;
        memcpy(r->next, piece, n);
        r->next += n;
        r->left -= n;
    };
    const int length = format_to(write, &room, f, args);
    if (size) *room.next = 0;
    return length;
}

}  // namespace mv

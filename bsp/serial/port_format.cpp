#include "bsp/serial/port_format.h"

#include <cstring>

#include "board/door.h"
#include "lib/util/text.h"

namespace mv {

constexpr u32 MAX_FIELD = 80;  // larger widths and precisions count as none
constexpr u32 MAX_TEXT = 81;

namespace {

// The arguments in order; behind the last one come zeros.
class arguments {
  public:
    explicit arguments(format_args args) : _args(args) {}
    u32 word() {
        const format_arg a = take();
        const bool pointer = a.kind == format_arg::TEXT || a.kind == format_arg::POINTER;
        return pointer ? to_address(a.pointer) : u32(a.bits);
    }
    const char* text() {
        const format_arg a = take();
        return a.kind == format_arg::TEXT && a.pointer ? static_cast<const char*>(a.pointer) : "";
    }

  private:
    format_arg take() { return _next < _args.count ? _args.items[_next++] : format_arg(0); }
    format_args _args;
    u32 _next = 0;
};

// One conversion: what stands between '%' and its letter, and room for a number's digits.
struct field {
    bool left = false, zeros = false, wide = false, minus = false;
    u32 width = 0, precision = MAX_TEXT;
    char digits[11] = {};
};

}  // namespace

static bool skip(const char*& f, char c) {
    if (*f != c) return false;
    ++f;
    return true;
}

static u32 read_number(const char*& f, arguments& args, u32 none) {
    u32 n = 0;
    if (skip(f, '*')) {
        n = args.word();
    } else {
        while (is_digit(*f)) n = 10 * n + u32(*f++ - '0');
    }
    return n <= MAX_FIELD ? n : none;
}

static field read_field(const char*& f, arguments& args) {
    field s;
    s.left = skip(f, '-');
    s.zeros = skip(f, '0');
    s.width = read_number(f, args, 0);
    if (skip(f, '.')) s.precision = read_number(f, args, MAX_TEXT);
    s.wide = skip(f, 'l');
    return s;
}

static const char* number(field& s, u32 value, u32 base) {
    char* digit = s.digits + sizeof s.digits - 1;
    do {
        *--digit = "0123456789abcdef"[value % base];
        value /= base;
    } while (value);
    return digit;
}

// The argument as text; null when the letter is no conversion.
static const char* convert(char letter, field& s, arguments& args) {
    switch (letter) {
        case 'd': {
            const u32 value = args.word();
            s.minus = s32(value) < 0;
            return number(s, s.minus ? 0 - value : value, 10);
        }
        case 'u':
            return number(s, args.word(), 10);
        case 'x':
            return number(s, args.word() & (s.wide ? 0xFFFFFFFF : 0xFFFF), 16);
        case 'X':
            return number(s, args.word(), 16);
        case 's':
            s.zeros = false;
            return args.text();
        case 'c':
            s.zeros = false;
            s.digits[0] = char(args.word());
            return s.digits;
        default:
            return nullptr;
    }
}

void port_format(int port, const char* f, format_args list, port_putc_t putc) {
    arguments args(list);
    for (; *f; ++f) {
        if (*f != '%') {
            putc(port, *f);
            continue;
        }
        field s = read_field(++f, args);
        const char* text = convert(*f, s, args);
        if (!text) {
            putc(port, *f ? *f : '%');
            if (!*f) return;
            continue;
        }
        const u32 length = strnlen(text, s.precision);
        const u32 fill = s.width > length + s.minus ? s.width - length - s.minus : 0;
        auto put_fill = [&] {
            for (u32 i = 0; i < fill; ++i) putc(port, s.zeros ? '0' : ' ');
        };
        if (!s.left && !s.zeros) put_fill();
        if (s.minus) putc(port, '-');
        if (!s.left && s.zeros) put_fill();
        for (u32 i = 0; i < length; ++i) putc(port, text[i]);
        if (s.left) put_fill();
    }
}

void decimal_text(char text[6], u32 value) { ksnprintf(text, 6, "%u", value); }
void hex_text(char text[9], u32 value) { ksnprintf(text, 9, "%x", value); }
void hex16_text(char text[5], u32 value) { ksnprintf(text, 5, "%x", value & 0xFFFF); }

}  // namespace mv

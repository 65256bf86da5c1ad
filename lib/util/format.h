// The system's one formatted printer. Conversions: d i u x X o c s p f %, with the flags - 0 + blank #, width
// and precision (digits or *). Every argument carries its own width, so that %d, %lu and %qx print a 32-bit
// and a 64-bit value alike; lengths (h hh l ll q z) are read over. A text that does not fit its arguments
// does not compile; one known only at run time prints the conversions that do not fit as they stand. Never
// uses the heap and works before the kernel runs.
#pragma once
#include <initializer_list>
#include <type_traits>

#include "lib/util/types.h"

namespace mv {

// One argument with its kind and width.
struct format_arg {
    enum kind_t : u8 { SIGNED, UNSIGNED, REAL, TEXT, POINTER };

    kind_t kind;
    u8 size;  // bytes of an integer; as in C, none is narrower than int
    union {
        u64 bits;  // integers: sign-extended when SIGNED
        double real;
        const void* pointer;  // TEXT too
    };

    template <class T>
    constexpr format_arg(T v);
};

// What an argument of this type is.
template <class T>
constexpr format_arg::kind_t format_kind() {
    if constexpr (std::is_floating_point_v<T>) {
        return format_arg::REAL;
    } else if constexpr (std::is_enum_v<T>) {
        return format_kind<std::underlying_type_t<T>>();
    } else if constexpr (std::is_integral_v<T>) {
        return std::is_signed_v<T> ? format_arg::SIGNED : format_arg::UNSIGNED;
    } else {
        static_assert(std::is_pointer_v<T> || std::is_null_pointer_v<T>, "this type can't be printed");
        using pointee = std::remove_cv_t<std::remove_pointer_t<T>>;
        constexpr bool text = std::is_same_v<pointee, char> || std::is_same_v<pointee, u8>;
        return text ? format_arg::TEXT : format_arg::POINTER;
    }
}

template <class T>
constexpr format_arg::format_arg(T v) : kind(format_kind<T>()), size(sizeof(T) < 4 ? 4 : sizeof(T)), bits(0) {
    if constexpr (std::is_floating_point_v<T>) {
        real = double(v);
    } else if constexpr (std::is_same_v<T, char>) {
        bits = u8(v);  // the card's char has no sign
    } else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) {
        bits = u64(v);
    } else {
        pointer = (const void*)v;
    }
}

// The argument list of the functions whose names begin with a v (vkprintf, vpanic ...). It refers to the
// caller's arguments and lives as long as the call.
struct format_args {
    const format_arg* items;
    u32 count;
};

// One conversion, taken apart.
struct format_conversion {
    bool left, zero, plus, blank, alternate;  // the flags - 0 + blank #
    bool width_is_argument, precision_is_argument;
    s32 width;
    s32 precision;  // -1: none
    char type;
};

// Reads what follows a % and returns the rest of the text.
constexpr const char* format_parse(const char* f, format_conversion& c) {
    auto number = [&f](bool& is_argument) {
        if (*f == '*') {
            is_argument = true;
            ++f;
            return 0;
        }
        s32 value = 0;
        for (; *f >= '0' && *f <= '9'; ++f) value = value < 100000 ? value * 10 + (*f - '0') : value;
        return value;
    };
    c = {};
    for (bool flag = true; flag; f += flag) {
        switch (*f) {
            // clang-format off
            case '-': c.left = true; break;
            case '0': c.zero = true; break;
            case '+': c.plus = true; break;
            case ' ': c.blank = true; break;
            case '#': c.alternate = true; break;
            default: flag = false;
                // clang-format on
        }
    }
    c.width = number(c.width_is_argument);
    c.precision = -1;
    if (*f == '.') c.precision = number((++f, c.precision_is_argument));
    while (*f == 'h' || *f == 'l' || *f == 'q' || *f == 'z') ++f;
    c.type = *f;
    return *f ? f + 1 : f;
}

constexpr bool format_fits(char type, format_arg::kind_t kind) {
    if (type == 's') return kind == format_arg::TEXT;
    if (type == 'f') return kind == format_arg::REAL;
    if (type == 'p') return kind != format_arg::REAL;
    for (char integer : {'d', 'i', 'u', 'x', 'X', 'o', 'c'}) {
        if (type == integer) return kind == format_arg::SIGNED || kind == format_arg::UNSIGNED;
    }
    return false;
}

// Not constexpr on purpose: reaching it stops the compilation of a wrong text.
void format_does_not_fit_its_arguments();

constexpr void format_check(const char* f, const format_arg::kind_t* kinds, u32 count) {
    u32 next = 0;
    auto take = [&](char type) {
        if (next >= count || !format_fits(type, kinds[next++])) format_does_not_fit_its_arguments();
    };
    while (*f) {
        if (*f++ != '%') continue;
        format_conversion c;
        f = format_parse(f, c);
        if (c.width_is_argument) take('d');
        if (c.precision_is_argument) take('d');
        if (c.type != '%') take(c.type);
    }
    if (next != count) format_does_not_fit_its_arguments();
}

// A text that is only known at run time (from a table, say); the printer itself stays within its arguments.
struct runtime_format {
    const char* text;
};

template <class... A>
struct format_text_for {
    const char* text;
    consteval format_text_for(const char* f) : text(f) {
        const format_arg::kind_t kinds[] = {format_kind<A>()..., format_arg::UNSIGNED};
        format_check(f, kinds, sizeof...(A));
    }
    constexpr format_text_for(runtime_format f) : text(f.text) {}
};
// The parameter type of every printing function: a literal checked against the types that follow it.
template <class... A>
using format_text = format_text_for<std::type_identity_t<A>...>;

// Calls `call(..., text, arguments)`: the one line of which every printing function consists.
#define FORMAT_FORWARD(call, ...)                                   \
    const ::mv::format_arg packed_[] = {a..., ::mv::format_arg(0)}; \
    return call(__VA_ARGS__ __VA_OPT__(, ) f.text, ::mv::format_args{packed_, sizeof...(a)})

// Hands the text to `write` piece by piece; returns its length.
using format_write = void (*)(void* context, const char* piece, u32 length);
int format_to(format_write write, void* context, const char* f, format_args args);

// Formats into a buffer, always terminated when size > 0; returns the length of the whole text, cut or not.
int kvsnprintf(char* buffer, u32 size, const char* f, format_args args);
template <class... A>
int ksnprintf(char* buffer, u32 size, format_text<A...> f, A... a) {
    FORMAT_FORWARD(kvsnprintf, buffer, size);
}

}  // namespace mv

// The system's one formatted printer. Conversions: d i u x X o c s p f %, with the flags - 0 + blank #, width
// and precision (digits or *). Every argument carries its own width, so that %d, %lu and %qx print a 32-bit
// and a 64-bit value alike; lengths (h hh l ll q z) are read over. A text that does not fit its arguments
// does not compile. Never uses the heap and works before the kernel runs.
#pragma once
#include <type_traits>

#include "lib/util/types.h"

namespace mv {

// One argument with its kind and width.
struct format_arg {
    enum kind_t : u8 { SIGNED, UNSIGNED, REAL, TEXT, POINTER };

    kind_t kind;
    u8 size;  // bytes of an integer as the caller passed it
    union {
        u64 bits;  // integers: sign-extended when SIGNED
        double real;
        const char* text;
        const void* pointer;
    };

    constexpr format_arg(double v) : kind(REAL), size(8), real(v) {}
    constexpr format_arg(const char* v) : kind(TEXT), size(8), text(v) {}
    format_arg(const u8* v) : kind(TEXT), size(8), text(reinterpret_cast<const char*>(v)) {}
    template <class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) constexpr format_arg(T v)
        : kind(T(-1) < T(0) ? SIGNED : UNSIGNED), size(sizeof(T)), bits(u64(v)) {}
    template <class T>
    constexpr format_arg(T* v) : kind(POINTER), size(8), pointer(v) {}
    constexpr format_arg(std::nullptr_t) : kind(POINTER), size(8), pointer(nullptr) {}
};

// The argument list of the functions whose names begin with a v (vkprintf, vpanic ...). It refers to the
// caller's arguments and lives as long as the call.
struct format_args {
    const format_arg* items;
    u32 count;
};

// What a conversion takes, by the argument's type.
template <class T>
constexpr format_arg::kind_t format_kind() {
    if constexpr (std::is_floating_point_v<T>) return format_arg::REAL;
    if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) return format_arg::UNSIGNED;
    if constexpr (std::is_pointer_v<T>) {
        using pointee = std::remove_cv_t<std::remove_pointer_t<T>>;
        if constexpr (std::is_same_v<pointee, char> || std::is_same_v<pointee, u8>) return format_arg::TEXT;
    }
    return format_arg::POINTER;
}

// Not constexpr on purpose: reaching one of these stops the compilation of a wrong text.
void format_has_an_unknown_conversion();
void format_does_not_fit_its_arguments();

constexpr void format_check(const char* f, const format_arg::kind_t* kinds, u32 count) {
    u32 next = 0;
    auto take = [&](bool (*fits)(format_arg::kind_t)) {
        if (next >= count || !fits(kinds[next++])) format_does_not_fit_its_arguments();
    };
    auto integer = [](format_arg::kind_t k) { return k == format_arg::UNSIGNED; };
    auto number = [&] {
        if (*f == '*') {
            take(integer);
            ++f;
        }
        while (*f >= '0' && *f <= '9') ++f;
    };
    while (*f) {
        if (*f++ != '%') continue;
        while (*f == '-' || *f == '0' || *f == '+' || *f == ' ' || *f == '#') ++f;
        number();
        if (*f == '.') {
            ++f;
            number();
        }
        while (*f == 'h' || *f == 'l' || *f == 'q' || *f == 'z') ++f;
        switch (*f) {
            case 'd':
            case 'i':
            case 'u':
            case 'x':
            case 'X':
            case 'o':
            case 'c':
                take(integer);
                break;
            case 's':
                take([](format_arg::kind_t k) { return k == format_arg::TEXT; });
                break;
            case 'f':
                take([](format_arg::kind_t k) { return k == format_arg::REAL; });
                break;
            case 'p':
                take([](format_arg::kind_t k) { return k != format_arg::REAL; });
                break;
            case '%':
                break;
            default:
                format_has_an_unknown_conversion();
        }
        ++f;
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

// Calls `body(text, args)` with the packed arguments: the one line of which every printing function consists.
#define FORMAT_FORWARD(call, ...)                                   \
    const ::mv::format_arg packed_[] = {a..., ::mv::format_arg(0)}; \
    return call(__VA_ARGS__ __VA_OPT__(, ) f.text, ::mv::format_args{packed_, sizeof...(a)})

// Hands every character to `put`; returns how many there were.
using format_put = void (*)(void* context, char c);
int format_to(format_put put, void* context, const char* f, format_args args);

// Formats into a buffer, always terminated when size > 0; returns the length of the whole text, cut or not.
int kvsnprintf(char* buffer, u32 size, const char* f, format_args args);
template <class... A>
int ksnprintf(char* buffer, u32 size, format_text<A...> f, A... a) {
    FORMAT_FORWARD(kvsnprintf, buffer, size);
}

}  // namespace mv

// The one way to fail: a reason, the thread table and a traceback on the console, then the board resets.
#pragma once
#include "lib/util/format.h"

namespace mv {

[[noreturn]] void vpanic(const char* f, format_args args);
template <class... A>
[[noreturn]] void panic(format_text<A...> f, A... a) {
    const format_arg packed[] = {a..., format_arg(0)};
    vpanic(f.text, format_args{packed, sizeof...(a)});
}
[[noreturn]] void abort();
[[noreturn]] void __assert_func(const char* file, int line, const char* function, const char* expression);
[[noreturn]] void __assert(const char* file, int line, const char* expression);
void kputs_raw(const char* s);
void stack_traceback(u32 frame);

}  // namespace mv

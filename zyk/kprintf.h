// Formatted print on the console, from any context, before the kernel runs too.
#pragma once
#include "lib/util/format.h"

namespace mv {

int vkprintf(const char* f, format_args args);
template <class... A>
int kprintf(format_text<A...> f, A... a) {
    FORMAT_FORWARD(vkprintf);
}
int puts(const char* text);  // and a line feed
int putchar(int c);

}  // namespace mv

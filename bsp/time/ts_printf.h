// Prints the time of day and the thread's name before the text; adds no line feed. With a hook set, the text
// goes to the hook alone.
#pragma once
#include "lib/util/format.h"

namespace mv {

extern void (*ts_print_hook)(const char* f, format_args args);
int ts_vprintf(const char* f, format_args args);
template <class... A>
int ts_printf(format_text<A...> f, A... a) {
    FORMAT_FORWARD(ts_vprintf);
}

}  // namespace mv

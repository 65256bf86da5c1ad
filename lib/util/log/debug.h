// Aids for a developer at the console: ways to stop the system on purpose, and a trace that is off at start.
#pragma once
#include "lib/util/log/mlog.h"

namespace mv {

[[noreturn]] void debug_infinite_loop();
void debug_crash();

void trace_on();
void trace_off();
bool trace_is_on();
template <class... A>
void trace_printf(format_text<A...> f, A... a) {
    if (trace_is_on()) mlog_debug(f, a...);
}

}  // namespace mv

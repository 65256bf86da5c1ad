// A call as the handlers print it: the name, a colon, and the values with blanks between them.
#pragma once
#include "snmp/handlers.h"
#include "zyk/kprintf.h"

namespace mv::snmp_facade {

inline void print_value(s32 number) { kprintf(" %d", number); }
inline void print_value(const char* text) { kprintf(" %s", text); }

// True, so that it can follow a check: `if (exists(input) && print_call(__func__, input)) ...`
template <class... Values>
bool print_call(const char* name, Values... values) {
    if (!snmp_debug_prints) return true;
    kprintf("%s:", name);
    (print_value(values), ...);
    kprintf("\n");
    return true;
}

}  // namespace mv::snmp_facade

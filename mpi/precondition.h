// An assertion whose expression the console shows in other words than the code has, or for a caller.
#pragma once
#include "zyk/panic.h"

namespace mv {

inline void require(bool met, const char* expression, const char* function = __builtin_FUNCTION(),
                    const char* file = __builtin_FILE(), int line = __builtin_LINE()) {
    if (!met) __assert_func(file, line, function, expression);
}

}  // namespace mv

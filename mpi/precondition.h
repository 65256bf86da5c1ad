// Preconditions that name their source as the console always has: by its place in the first tree of sources.
#pragma once
#include "zyk/panic.h"

namespace mv {

struct precondition {
    const char* source;
    void operator()(bool met, const char* expression, const char* function = __builtin_FUNCTION(),
                    int line = __builtin_LINE()) const {
        if (!met) __assert_func(source, line, function, expression);
    }
};

}  // namespace mv

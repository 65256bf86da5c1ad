// Takes the place of the C library's assert.h: a failed assertion is a panic.
#pragma once
#include "zyk/panic.h"

#define assert(expression) \
    ((expression) ? (void)0 : ::mv::__assert_func(__FILE__, __LINE__, __func__, #expression))

// The same where the console names the function by another text, usually with its types.
#define assert_in(function, expression) \
    ((expression) ? (void)0 : ::mv::__assert_func(__FILE__, __LINE__, function, #expression))

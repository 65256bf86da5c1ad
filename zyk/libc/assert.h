// Takes the place of the C library's assert.h: a failed assertion is a panic.
#pragma once
#include "zyk/panic.h"

#define assert(expression) \
    ((expression) ? (void)0 : ::mv::__assert_func(__FILE__, __LINE__, __func__, #expression))

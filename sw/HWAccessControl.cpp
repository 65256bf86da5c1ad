/*
 * Prints the caller's place, then ends in the assertion handler, never returning.
 */
#include "sw/HWAccessControl.h"

#include "zyk/kprintf.h"
#include "zyk/panic.h"

namespace mv {

void HWAccessControl::fatal(const char* file, u32 line) {
    kprintf("FATAL:%s[%u]\n", file, line);
    __assert_func(__FILE__, __LINE__, __func__, "0");
}

}  // namespace mv

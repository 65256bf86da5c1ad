// A place in a function to come back to, for code that leaves several calls at once. The function that called
// setjmp must not have returned yet; its changed locals are lost unless volatile.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct jmp_buf {  // the registers that calls preserve
    u64 rbx, rbp, r12, r13, r14, r15, stack_pointer, return_address;
};

[[gnu::returns_twice]] int setjmp(jmp_buf* state) asm("kernel_setjmp");
[[noreturn]] void longjmp(const jmp_buf* state, int value);  // 0 arrives as 1

}  // namespace mv

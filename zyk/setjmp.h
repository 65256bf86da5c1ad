// A place in a function to come back to, for code that leaves several calls at once. The function that called
// setjmp must not have returned yet; its changed locals are lost unless volatile.
#pragma once
#include "board/door.h"

namespace mv {

using jmp_buf = jump_place;

[[gnu::returns_twice]] int setjmp(jmp_buf* state) asm("jump_mark");  // the door's, without a frame in between
[[noreturn]] inline void longjmp(const jmp_buf* state, int value) { jump_to(state, value ? value : 1); }

}  // namespace mv

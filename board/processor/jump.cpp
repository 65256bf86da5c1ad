// Jumps back to a place in a function that is still running.
#include "board/door.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
static void __asan_handle_no_return() {}
#endif

extern "C" [[noreturn]] void jump_restore(const door::jump_place* state, int value);

// jump_mark stores the callee-saved registers, its return address and the stack pointer as it will
// be after the return, and returns 0. jump_restore loads them and continues at that address with
// `value` in eax, so jump_mark seems to return a second time; a value of 0 would look like the
// first return.
asm(R"(
    .text
    .globl jump_mark
    .type jump_mark, @function
jump_mark:
    mov (%rsp), %rdx
    lea 8(%rsp), %rcx
    mov %rbx, (%rdi)
    mov %rbp, 8(%rdi)
    mov %r12, 16(%rdi)
    mov %r13, 24(%rdi)
    mov %r14, 32(%rdi)
    mov %r15, 40(%rdi)
    mov %rcx, 48(%rdi)
    mov %rdx, 56(%rdi)
    xor %eax, %eax
    ret
    .size jump_mark, . - jump_mark
    .type jump_restore, @function
jump_restore:
    mov (%rdi), %rbx
    mov 8(%rdi), %rbp
    mov 16(%rdi), %r12
    mov 24(%rdi), %r13
    mov 32(%rdi), %r14
    mov 40(%rdi), %r15
    mov 48(%rdi), %rsp
    mov %esi, %eax
    jmp *56(%rdi)
    .size jump_restore, . - jump_restore
)");

void door::jump_to(const jump_place* place, int value) {
    __asan_handle_no_return();  // the frames in between end here
    jump_restore(place, value);
}

#include "zyk/setjmp.h"

#if defined(__SANITIZE_ADDRESS__)
#include <sanitizer/asan_interface.h>
#else
static void __asan_handle_no_return() {}
#endif

extern "C" [[noreturn]] void kernel_jump(const mv::jmp_buf* state, int value);

asm(R"(
    .text
    .globl kernel_setjmp
    .type kernel_setjmp, @function
kernel_setjmp:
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
    .size kernel_setjmp, . - kernel_setjmp
    .type kernel_jump, @function
kernel_jump:
    mov (%rdi), %rbx
    mov 8(%rdi), %rbp
    mov 16(%rdi), %r12
    mov 24(%rdi), %r13
    mov 32(%rdi), %r14
    mov 40(%rdi), %r15
    mov 48(%rdi), %rsp
    mov %esi, %eax
    jmp *56(%rdi)
    .size kernel_jump, . - kernel_jump
)");

namespace mv {

void longjmp(const jmp_buf* state, int value) {
    __asan_handle_no_return();  // the frames in between end here
    kernel_jump(state, value ? value : 1);
}

}  // namespace mv

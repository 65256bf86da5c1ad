/*
 * Answers the C library's system calls. Output to descriptors 1 and 2 goes to the console port
 * character by character; input is at its end from the start, and closing fails. Errors are left
 * in the one static behind __errno.
 */
#include "zyk/libc/libc_glue.h"

#include <sys/stat.h>

#include "board/door.h"
#include "bsp/serial/console.h"
#include "zyk/memory/pmem.h"

namespace mv {

enum { INTERRUPTED = 4, BAD_FILE = 9 };  // errno

s32* __errno() {
    static s32 value;
    return &value;
}

int _write(int fd, const char* buf, u32 len) {
    if (fd != 1 && fd != 2) {
        *__errno() = BAD_FILE;
        return 0;
    }
    for (u32 i = 0; i < len; ++i) {
        // The added carriage return isn't counted: "a\n" sends three characters and returns 2.
        if (buf[i] == '\n') console_putc_port('\r', 0);
        console_putc_port(buf[i], 0);
    }
    return int(len);
}

int _read(int, void*, u32) { return 0; }

int _close(int) {
    *__errno() = INTERRUPTED;
    return -1;
}

int _fstat(int, struct ::stat* st) {
    st->st_mode = S_IFCHR;
    return 0;
}

int _isatty(int) { return 1; }
int _lseek(int, s32, int) { return 0; }

// The program image ends above the last address that a heap could have, so every request is refused.
void* _sbrk(int incr) {
    constexpr u32 LAST = 0x1F00000 - 1;
    static u32 program_break = 0;
    if (!program_break) program_break = page_up(image_end());
    // In 64 bits, so that a large request can't wrap round to an address that passes the test.
    const s64 next = program_break + s64(page_up(u64(s64(incr))));
    if (next < image_end() || next > LAST) return reinterpret_cast<void*>(intptr_t(-1));
    void* old = to_pointer(program_break);
    program_break = u32(next);
    return old;
}

void _exit(int) {
    // With MSR_IP set, the system call goes through the vectors at the top of the address space
    // instead of the low ones.
    msr_write((msr_read() | MSR_IP) & ~MSR_EE);
    system_call(2);
    for (;;) cpu_nap();
}

}  // namespace mv

// What an embedded C library wants from its platform: the console as its output, everything else refused, no
// heap. Also the kernel's own setjmp and longjmp.
#pragma once
#include "lib/util/types.h"

namespace mv {

s32* __errno();

struct stat_mode;  // see _fstat
int _write(int fd, const char* buf, u32 len);
int _read(int fd, void* buf, u32 len);
int _close(int fd);
int _isatty(int fd);
int _lseek(int fd, s32 offset, int whence);
void* _sbrk(int incr);
[[noreturn]] void _exit(int status);

}  // namespace mv

// What an embedded C library wants from its platform: the
// console as its output, everything else refused, no heap.
#pragma once
#include "lib/util/types.h"

struct stat;

namespace mv {

s32* __errno();  // one for the whole program

int _write(int fd, const char* buf, u32 len);
int _read(int fd, void* buf, u32 len);
int _close(int fd);
int _fstat(int fd, struct ::stat* st);
int _isatty(int fd);
int _lseek(int fd, s32 offset, int whence);
void* _sbrk(int incr);
[[noreturn]] void _exit(int status);  // leaves for the boot monitor

}  // namespace mv

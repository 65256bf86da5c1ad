/*
 * Panics with the name of the heap function that was called.
 */
#include "zyk/libc/heap_traps.h"

#include "zyk/panic.h"

namespace mv {

void* malloc(size_t) { panic("malloc"); }
void* realloc(void*, size_t) { panic("realloc"); }
void free(void*) { panic("free"); }

}  // namespace mv

// There is no general heap: a call of one of these stops the machine.
#pragma once
#include <cstddef>

namespace mv {

[[noreturn]] void* malloc(size_t size);
[[noreturn]] void* realloc(void* block, size_t size);
[[noreturn]] void free(void* block);

}  // namespace mv

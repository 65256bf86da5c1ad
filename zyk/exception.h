// Exception vectors: the handlers of fatal exceptions, system calls and storage exceptions.
#pragma once
#include "board/door.h"
#include "lib/util/types.h"

namespace mv {

void exception_vectors_install();  // first of all, by the entry point
void register_dump(const exception_frame* frame);
void memory_dump(u32 address);

}  // namespace mv

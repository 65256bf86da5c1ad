// Channel 8: the other core asks for a small picture of an input, and then fetches it as a BMP file whose
// pixels are in the order red, green, blue.
#pragma once
#include "lib/util/types.h"

namespace mv {

void thumb_shm_init(int priority);
u32 thumb_shm_thread_func(void*);

}  // namespace mv

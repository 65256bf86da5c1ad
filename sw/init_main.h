// Entry of the thread "init": brings the card up step by step and ends.
#pragma once
#include "lib/util/types.h"

namespace mv {

u32 init_main(void* arg);

}  // namespace mv

// Lets a management tool find the card: a request to UDP port 9669 begins with an id of 4 bytes, which goes
// back to the sender's port 9670. Start it once, after the stack.
#pragma once
#include "lib/util/types.h"

namespace mv {

int discovery_start(int priority);  // 0, or -1 when the port is taken
u32 discovery_main(void* endpoint);

}  // namespace mv

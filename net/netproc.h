// The start of the network stack and its thread "net", which takes what the ports receive and runs the
// timers. The runtime doesn't start it: the Ethernet ports belong to the other core. A start-up that owns
// them calls netproc_init once, when the settings can be read. There is no stop.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Attaches the ports from `first_unit` on, with their stored settings. When the management port has none, or
// they or `use_bootp` ask for it, this waits up to 17 s for a BOOTP server. With `keep_alive` an idle port
// sends a frame every 15 s.
void netproc_init(int thread_priority, int interrupt_priority, bool keep_alive, bool use_bootp,
                  u32 first_unit);

// Its first and last step. The first leaves the net lock held, and returns the token that the last wants.
s32 net_init(u32 interfaces);
void net_start(int thread_priority, s32 token);

void netproc_wakeup();  // a frame is queued

}  // namespace mv

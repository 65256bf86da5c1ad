// The card's network interfaces, by unit number; -1 names the default one.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Either may be null. Without such an interface both stay as they are.
void get_address(u32* address, u32* netmask, int unit);

}  // namespace mv

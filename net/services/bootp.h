// The BOOTP client (RFC 951). It gives the management port the offered address with the mask of its class,
// and no gateway. The network thread must be running.
#pragma once
#include "lib/util/types.h"

namespace mv {

int bootp();  // 1 with an address, 0 after 20 attempts and some 17 s
void bootp_dump(const char* label, const u8* message);  // of at least 236 bytes

}  // namespace mv

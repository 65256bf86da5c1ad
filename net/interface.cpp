#include "net/interface.h"

#include "zyk/kprintf.h"

namespace mv {

// As long as the network stack is not started there is none.

void get_address(u32*, u32*, int unit) { kprintf("cannot get_address for unit %d, no such unit\n", unit); }

}  // namespace mv

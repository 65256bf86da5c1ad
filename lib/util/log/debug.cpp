#include "lib/util/log/debug.h"

#include "board/door.h"
#include "zyk/kprintf.h"

namespace mv {

void debug_infinite_loop() {
    kprintf("\ninfinite loop");
    for (;;) cpu_relax();
}

void debug_crash() {
    kprintf("\ncrash");
    io_write32(0, 0);
}

static bool tracing = false;
void trace_on() { tracing = true; }
void trace_off() { tracing = false; }
bool trace_is_on() { return tracing; }

}  // namespace mv

#include "lib/util/mlog.h"

#include "zyk/kprintf.h"

namespace mv {

int mlog_v(const char*, u32, const char* f, format_args args) {
    char text[1024];
    const bool cut = kvsnprintf(text, sizeof text, f, args) >= int(sizeof text);
    if (cut) kprintf("Could not allocate memory for log-message\n");
    kprintf("%s", text);
    return cut ? -2 : 0;
}

}  // namespace mv

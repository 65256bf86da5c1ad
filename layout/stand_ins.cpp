// Stands in for what the layouts can't do yet. Whoever builds a piece takes it out of here.
#include "layout/layout_mgr.h"
#include "libmv/protocols/gpo_mgr.h"
#include "zyk/kprintf.h"

namespace mv {

int readGpioConfig(EStreamBuf*, u32, char*) {
    puts("Triggers of outputs are not there yet");
    return -1;
}

}  // namespace mv

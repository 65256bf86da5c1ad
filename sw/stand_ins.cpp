// Whoever builds these deletes them here; until then a real one takes their place by itself.
#include "sw/sdi/fpga_load.h"

namespace mv {

[[gnu::weak]] s32 fpga_load(const char*, u32, u32, u32, u32) { return 0; }

}  // namespace mv

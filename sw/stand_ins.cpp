// Whoever builds these deletes them here; until then a real one takes their place by itself.
#include "fs/nvcfg.h"
#include "sw/sdi/fpga_load.h"

namespace mv {

[[gnu::weak]] void nvcfg_init(int, void*, u32, void*, u32, u32, u32) {}
[[gnu::weak]] void nv_erase_block(u32, u32) {}
[[gnu::weak]] s32 fpga_load(const char*, u32, u32, u32, u32) { return 0; }

}  // namespace mv

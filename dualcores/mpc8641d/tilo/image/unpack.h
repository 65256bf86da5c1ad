// Unpacks a bzip2 stream of a file into a region. The library's working memory is allocated from the memory
// map and given back.
#pragma once
#include "dualcores/mpc8641d/tilo/memory_map.h"

namespace tilo {

// Negative unless the stream has ended, and within the region.
int unpack_bzip2(u32 file, u64 position, const mem_region& region);

}  // namespace tilo

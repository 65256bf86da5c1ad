// libfdt, for trees that come from files: it trusts a tree's own size, so none is searched or edited before
// flat_tree_is_whole has passed it.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

extern "C" {
#include <libfdt.h>
}

namespace tilo {

// The buffer is aligned to 8 and holds at least a header, whatever was read into it.
inline bool flat_tree_is_whole(const void* blob, u32 bytes_read) {
    // Older ones name their nodes by paths, which libfdt's check trips over.
    constexpr u32 FIRST_VERSION = 16;
    return fdt_version(blob) >= FIRST_VERSION && fdt_check_full(blob, bytes_read) == 0;
}

}  // namespace tilo

// libfdt, for trees that come from files: it trusts a tree's own size, so none is searched or edited before
// flat_tree_check has passed it.
#pragma once
#include "dualcores/mpc8641d/tilo/tilo.h"

extern "C" {
#include <libfdt.h>
}

namespace tilo {

enum flat_tree_state { TREE_WHOLE, TREE_TOO_LONG, TREE_DAMAGED };

// The buffer is aligned to 8 and holds at least a header, whatever was read into it. A tree may state more
// than the buffer has room for: what it lacks is padding then, or the tree is too long.
inline flat_tree_state flat_tree_check(void* blob, u32 bytes_read, u32 room) {
    // Older ones name their nodes by paths, which libfdt's check trips over.
    constexpr u32 FIRST_VERSION = 16;
    if (fdt_magic(blob) != FDT_MAGIC || fdt_version(blob) < FIRST_VERSION) return TREE_DAMAGED;
    const bool is_cut = bytes_read == room && fdt_totalsize(blob) > room;
    if (is_cut) fdt_set_totalsize(blob, room);
    if (fdt_check_full(blob, bytes_read) == 0) return TREE_WHOLE;
    return is_cut ? TREE_TOO_LONG : TREE_DAMAGED;
}

}  // namespace tilo

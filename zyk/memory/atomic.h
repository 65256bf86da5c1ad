// Granules of 32 bytes for atomic variables: each has the processor's reservation granule to itself.
#pragma once

namespace mv {

void atomic_init();
void* atomic_alloc_granule();  // zeroed
void atomic_free_granule(void* g);

}  // namespace mv

// What a NOR flash driver offers the flash layer, and the drivers. Offsets count from the start of the
// device; the layer holds the inter-core flash lock around each call.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct flash_driver_t {
    int (*attach)(u32 base);  // 0 when the chips are this driver's
    u32 (*size)(u32);         // for any offset
    u32 (*block_start)(u32 offset);
    u32 (*block_size)(u32 offset);
    u32 (*region_start)(u32 offset);
    u32 (*region_size)(u32 offset);
    int (*unlock_block)(u32 block_start);
    int (*erase_block)(u32 block_start);
    int (*program)(u32 offset, const void* data, u32 n);
    int (*lock_block)(u32 block_start);
    const u8* (*map)(u32 offset, u32 n);
    int (*unmap)(const void* address, u32 n);
    int (*block_locked)(u32 block_start);
};

extern const flash_driver_t intel_c3_driver, intel_p3x_driver;

}  // namespace mv

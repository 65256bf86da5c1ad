// What a reader can be set to. Only Image Video and the three TSL protocols are decoded on this core.
#pragma once
#include "lib/util/types.h"

namespace mv {

enum umd_protocol_t : u8 {
    UMD_PROTOCOL_IMAGE_VIDEO,
    UMD_PROTOCOL_PHILIPS_ASCII,
    UMD_PROTOCOL_XY_INTEGRATOR,
    UMD_PROTOCOL_TSL31,
    UMD_PROTOCOL_ECHO,
    UMD_PROTOCOL_TSL40,
    UMD_PROTOCOL_HARRIS_IMAGE_VIDEO,
    UMD_PROTOCOL_TSL50,
    UMD_PROTOCOL_NONE,
};

}  // namespace mv

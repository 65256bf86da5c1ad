// Configures FPGAs from an image in the flash archive or on the CompactFlash card, raw or compressed. Only
// the start-up calls it, with the flash lock held; it never sleeps.
#pragma once
#include "lib/util/types.h"

namespace mv {

class EStreamBuf;

enum fpga_chip : u32 {  // a set of the video FPGAs, or the one that is needed to reach them
    FPGA_SPARTAN = 0,
    FPGA_VIDEO_1 = 1,
    FPGA_VIDEO_2 = 2,
    FPGA_VIDEO_BOTH = 3,
};

enum : s32 {
    FPGA_NO_IMAGE = -1,  // missing, or too short to be one
    FPGA_INIT_STAYS_HIGH = 1000,
    FPGA_INIT_STAYS_LOW = 1001,
    FPGA_REFUSES_DATA = 1002,
    FPGA_NOT_DONE = 1003,
};

// The data go to the register at `data_register`. The masks tell which bits of the status word are INIT and
// DONE of these chips; without an INIT mask the loader waits a fixed time instead. 0, or a code above.
s32 fpga_load(const char* name, u32 data_register, fpga_chip chip, u32 init_mask, u32 done_mask);

void fpga_image_path(const char* name, char* buffer, u32 size);
s32 fpga_load_serial8(EStreamBuf* stream, u32 data_register, u32 init_mask);
s32 fpga_load_serial32(EStreamBuf* stream, u32 data_register, u32 init_mask, fpga_chip chip);

}  // namespace mv

// What the input layer knows of its hardware and can't read back: the write side of some registers, and what
// the receivers are set to. visin_hw_init comes before all use of the inputs. Their registers are in
// sw/sdi/visin/, a header for each subject.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct visin_hw_state {
    static constexpr u32 NO_STANDARD = 0xFF;

    u64 window = 0;                         // register 0x13: frozen and black areas
    u64 filters[2] = {};                    // registers 0x1f and 0x20: ancillary data
    u32 control = 0;                        // register 0x0b
    u32 dolby = 0;                          // register 0x1c
    u32 smpte337 = 0;                       // register 0x1d
    u32 mgt_raster_standard = NO_STANDARD;  // video standard that the receiver is programmed for
    bool twelve_g = false, six_g = false;   // received at 12 or 6 Gb/s
    bool level_b = false;                   // or at 3 Gb/s as two interlaced streams
    u32 held_frame_rate = 0;                // the last one that was steady
    u32 other_rates = 0;                    // measurements in a row that differed from it
};

void visin_hw_init();
visin_hw_state& visin_state(u32 input);
u64& visin_scaler_interrupts(u32 bank);  // register 2: those that are enabled

u32 visin_mgt_raster_standard(u32 input);

}  // namespace mv

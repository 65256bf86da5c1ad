// Where the frame-buffer areas (ASIDs) lie in an FPGA's memory. Each has a place of its own, so there is
// nothing to allocate: 0 to 123 hold video, 124 to 127 the displays, the first display last.
#pragma once
#include "lib/util/types.h"

namespace mv {

class AsidSpaceInterface {
  public:
    virtual void fbmap_begin() {}
    virtual int fbmap_query(u32 /*lsid*/, u32 /*asid*/, u32 /*width*/, u32 /*height*/, u32 /*pages*/) {
        return 0;  // there is room; negative: none
    }
    virtual void fbmap_end(u32 /*lsid*/, u32 /*asid*/) {}
    virtual s32 fbmap_asid_address(u32 asid);  // -1: there is no such area
};
AsidSpaceInterface& asid_space();

u32 fbmap_base_slot_address();  // of the last area for video
u32 fbmap_display_address(u32 display);

double output_frame_rate_hz();

}  // namespace mv

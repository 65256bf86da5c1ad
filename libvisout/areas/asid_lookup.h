// What the hardware layer asks of the table of frame-buffer areas.
#pragma once
#include "lib/util/types.h"

namespace mv {

s32 asid_of_lsid(u16 lsid);  // the area that holds the stream, or -1

}  // namespace mv

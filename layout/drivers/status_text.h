// The items of an input's status that a label can show, each under the name that layouts have for it.
#pragma once
#include "layout/objects/short_text.h"
#include "libvisin/input_status.h"

namespace mv {

// An audience code is seen only for a moment, so its label remembers it.
struct CodeLatch {
    u32 time = 0;
    u16 code = 0;  // 0: none
    u8 type = 0;
    u64 uptime = 0;  // when it came
};

using StatusText = ShortText<32>;

// False: the item has no text now, and the label is to keep its own. `input` is that of the status.
bool statusText(u32 mode, u32 input, const input_status_t& status, CodeLatch& latch, StatusText& out);

}  // namespace mv

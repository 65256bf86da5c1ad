// The texts of the result codes of control requests, and the names of the network stack's errors. Any number
// may be asked for.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct ctlerr_row {
    u32 code;
    const char* text;
    const char* description = nullptr;
};
const ctlerr_row* ctlerr_entry(u32 code);  // null: there is no such code
const char* ctlerr_text(u32 code);
const char* ctlerr_description(u32 code);         // the text, where there is nothing longer
void ctlerr_print(const char* prefix, u32 code);  // the prefix may be null

const char* errno_name(int code);

}  // namespace mv

// The layouts that every card has in its flash.
#pragma once
#include "lib/util/types.h"

namespace mv {

void load_default_layout(s32 display, s32 layout);  // both counted from 1

}  // namespace mv

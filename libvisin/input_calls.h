// What the hardware layer asks of the monitored inputs. One that is not initialised answers false and 0.
#pragma once
#include "lib/util/types.h"

namespace mv {

bool visin_signal_present(u32 input);
u32 visin_rate_class(u32 input);  // of its input standard

}  // namespace mv

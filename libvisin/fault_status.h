// Which raw condition feeds which fault. The faults of the picture are sampled once a frame by the input's
// interrupt; the thread "fault_status" polls the others, about 30 times a second for each input.
#pragma once
#include "lib/util/types.h"

namespace mv {

void fault_status_start();

void fault_status_update_video(u32 input);
void fault_status_poll(u32 input);  // caption services, ancillary data, Nielsen codes and sound

}  // namespace mv

// The processor's local access windows: which unit an address of the processor goes to.
#pragma once
#include "board/processor/device.h"

namespace board {

enum LocalTarget : uint32_t { TARGET_PEX1 = 0, TARGET_PEX2 = 1 };

Device& local_access_windows();
bool local_access_leads_to(LocalTarget target, uint64_t address, uint64_t size);

}  // namespace board

// All that other threads share with an input's decoders.
#pragma once
#include <atomic>

#include "lib/util/types.h"

namespace mv {

struct AvmFlags {
    // Until they are taken
    std::atomic<bool> afdSeen = false, afdChanged = false, teletextSeen = false;
    std::atomic<u32> servicesSeen = 0;  // of digital captions; bit 0 for service 1
    // Until the next field
    std::atomic<bool> restartTeletext = true;  // with the input's page number
    std::atomic<bool> otherSignal = false;     // nothing of the last one stays
    std::atomic<u32> service = 0;              // of digital captions, to be drawn
};

}  // namespace mv

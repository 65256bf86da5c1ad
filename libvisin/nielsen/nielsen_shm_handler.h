// Takes the Nielsen messages of the protocol channel, on its thread, to the card's decoder. A message is the
// source's address (32 bits), the length of the data (16 bits), both big-endian, and the data.
#pragma once
#include "lib/util/types.h"

namespace mv {

class NielsenShmHandler {
  public:
    void resetAll();  // no input has a source; each would take the audio codes of channel 1
    // Returns 0, or 1 without a message. The reply is empty.
    u8 receive(u8 type, u16 length, const u8* message, u16& replyLength, bool debug);
};

}  // namespace mv

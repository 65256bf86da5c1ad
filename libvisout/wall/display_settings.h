// What the wall needs of the readers of documents, a floor above.
#pragma once
#include "fs/streams/stream_buf.h"

namespace mv {

// Hands the wall those values of a text of DisplayWallSys::writeJson that are not the active ones, up to a
// syntax error.
void read_display_settings(EStreamBuf* text);

}  // namespace mv

// Contexts on the one host thread. The firmware's side is in board/door.h; the card uses these to leave the
// host's stack and to come back to it.
#pragma once
#include "board/door.h"

namespace board {

extern door::context host_context;  // of whoever called card_run

}  // namespace board

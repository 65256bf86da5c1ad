// Contexts on the one host thread. The firmware's side is in board/door.h; the card uses these to leave the
// host's stack and to come back to it.
#pragma once
#include "board/door.h"

namespace board {

extern door::context host_context;  // of whoever called card_run

// Runs a context that is not the firmware's, from an event, until it calls `context_leave`.
void context_visit(door::context* guest);
void context_leave();

// For the report of a failed access: whether it can run on below this stack pointer, and where else.
bool stack_has_room(uintptr_t pointer);
alignas(16) extern uint8_t spare_stack[0x10000];

}  // namespace board

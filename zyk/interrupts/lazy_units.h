// Floating point and AltiVec registers change hands only when a thread uses the unit: every switch takes the
// unit away (MSR[FP], MSR[VEC]), the next use raises an exception. A unit's owner is the save area its values
// belong to.
#pragma once
#include "board/door.h"

namespace mv {

void float_unavailable(exception_frame* frame);   // vector 0x800
void vector_unavailable(exception_frame* frame);  // vector 0xF20

// With the unit on: save its values for their owner, or load an area, which becomes the owner.
void float_save();
void float_restore(float_registers* area);
void vector_save();
void vector_restore(vector_registers* area);

}  // namespace mv

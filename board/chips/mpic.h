// The interrupt controller, with the sources numbered as the kernel numbers them (0 to 79).
#pragma once
#include "board/processor/device.h"

namespace board {

void mpic_set_line(unsigned source, bool up);  // a level: the source stays pending while it is up
void mpic_pulse(unsigned source);              // an edge: taken once
Device& mpic();

}  // namespace board

// The processor's two I2C controllers. A byte with its acknowledge takes 90 us on the bus.
#pragma once
#include "board/processor/device.h"

namespace board {

Device& i2c(unsigned bus);
// Something else happens on the bus, another master for example: the byte under way is lost, and this is what
// the status register shows.
void i2c_disturb(unsigned bus, uint8_t status);

}  // namespace board

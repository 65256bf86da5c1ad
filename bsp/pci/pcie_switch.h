// The PCI Express switch by way of its I2C slave, which answers before the PCI buses do. Its registers belong
// to a port of a station.
#pragma once
#include "lib/util/types.h"

namespace mv {

void pex8624_i2c_write(u32 station, u32 port, u32 reg, u32 value);
u32 pex8624_i2c_read(u32 station, u32 port, u32 reg);  // 0 when the switch doesn't answer

}  // namespace mv

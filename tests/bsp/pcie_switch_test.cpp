/*
 * Writes one register of port 1 over I2C and checks that it reads back there while port 0's copy
 * stays zero.
 */
#include "bsp/pci/pcie_switch.h"

#include "tests/support/card_test.h"

namespace mv {

TEST_F(CardTest, ThePcieSwitchHasRegistersForEachPort) {
    run([] {
        pex8624_i2c_write(2, 1, 0x9A4, 0x12345678);
        EXPECT_EQ(pex8624_i2c_read(2, 1, 0x9A4), 0x12345678u);
        EXPECT_EQ(pex8624_i2c_read(2, 0, 0x9A4), 0u);
        EXPECT_EQ(pex8624_i2c_read(2, 0, 0), 0x862410B5u);
    });
}

}  // namespace mv

// A card whose PCI functions are found, placed and switched on, as the start-up leaves them.
#pragma once
#include "bsp/pci/pci_express.h"
#include "tests/support/card_test.h"
#include "tests/support/storage/card_slot.h"

namespace mv {

class PciTest : public CardTest {
  protected:
    void run_scanned(Body body) {
        run([&] {
            mpc86xx_pex_config(controller());
            clear_console();
            body();
        });
    }

    static PCI::tag_t find(u32 vendor, u32 device, u32 n = 0) {
        PCI::tag_t tag;
        EXPECT_EQ(pci_find_device(&tag, device, vendor, n), 0) << "no " << hex(device << 16 | vendor);
        return tag;
    }
};

}  // namespace mv

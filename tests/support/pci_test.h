// A card whose PCI functions are found, placed and switched on, as the start-up leaves them.
#pragma once
#include "bsp/pci_express.h"
#include "tests/support/card_test.h"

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

  public:
    // The second controller, ready to be configured, and an address map as large as `map_size`.
    static pex_controller* controller(u64 map_size = 0x10'00000000) {
        static space_t root{"root", 0, map_size}, main{}, io{};
        space_set_root(&root);
        space_reserve(&main, "main", 0, 0x80000000, &root);
        space_reserve(&io, "io", 0xE0000000, 0x20000000, &root);
        pex_register_controller(0x8000, 0, 0xC68, 0xC88, 0xCA8);
        return pex_register_controller(0x9000, 0x00100000, 0xCC8, 0xCE8, 0xD08);
    }

    static PCI::tag_t find(u32 vendor, u32 device, u32 n = 0) {
        PCI::tag_t tag;
        EXPECT_EQ(pci_find_device(&tag, device, vendor, n), 0) << "no " << hex(device << 16 | vendor);
        return tag;
    }
};

}  // namespace mv

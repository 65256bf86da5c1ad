// A card test with a CompactFlash card in the socket, a FAT volume on an image file, reached through its
// controller.
#pragma once
#include "board/ata_controller.h"
#include "fs/file_sys_handler.h"
#include "fs/media.h"
#include "fs/sii0680.h"
#include "tests/support/fat_test.h"
#include "tests/support/pci_test.h"
#include "zyk/clock.h"

namespace mv {

class CompactFlashTest : public FatTest {
  protected:
    static board::AtaSocket& socket() { return board::compact_flash_socket(); }

    // Starts the card as far as its controller.
    void run_attached(Body body) {
        run([&] {
            ioxpt_init();
            FileSysHandler::init(0, 0);
            mpc86xx_pex_config(PciTest::controller());
            clear_console();
            sii0680_attach(PciTest::find(0x1095, 0x0680));
            body();
        });
    }
    // And until the volume in the socket is mounted as "card1".
    void run_mounted(Body body) {
        socket().insert(image);
        run_attached([&] {
            iomedia_start();
            media_register(0, 0, 0, "ata1", "card1");
            media_wait_mounted();
            clear_console();
            body();
        });
    }

    static bool wait_for_device(bool there, u32 limit_s = 15) {
        for (u32 i = 0; i < limit_s * 10 && ata_device_present(0) != there; ++i) sleep_ms(100);
        return ata_device_present(0) == there;
    }
};

}  // namespace mv

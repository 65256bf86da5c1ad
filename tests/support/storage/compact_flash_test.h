// A card test with a CompactFlash card in the slot, a FAT volume on an image file, reached through its
// controller.
#pragma once
#include "board/chips/pci/ata_controller.h"
#include "fs/media/file_sys_handler.h"
#include "tests/support/storage/card_slot.h"
#include "tests/support/storage/fat_test.h"

namespace mv {

class CompactFlashTest : public FatTest {
  protected:
    static board::AtaSocket& socket() { return board::compact_flash_socket(); }

    // Starts the card as far as the slot's controller.
    void run_attached(Body body) {
        run([&] {
            attach_slot();
            body();
        });
    }
    // And until the volume on the image is mounted as "card1".
    void run_mounted(Body body) {
        socket().insert(image);
        run_attached([&] {
            mount_slot();
            clear_console();
            body();
        });
    }
};

}  // namespace mv

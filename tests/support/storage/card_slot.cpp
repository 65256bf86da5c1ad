/*
 * Brings the slot up in steps: an address map with two controllers, the PCI scan on the second,
 * the ATA controller found there, and at last the mounted volume. attach_slot() must come before
 * mount_slot().
 */
#include "tests/support/storage/card_slot.h"

#include <utility>

#include "fs/ata/sii0680.h"
#include "fs/media/file_sys_handler.h"
#include "fs/media/ioxpt.h"
#include "fs/media/media.h"

namespace mv {

pex_controller* controller(u64 map_size) {
    // Initialized once, so the `map_size` of the first call holds for later ones too.
    static space_t root{"root", 0, map_size}, main{}, io{};
    space_set_root(&root);
    space_reserve(&main, "main", 0, 0x80000000, &root);
    space_reserve(&io, "io", 0xE0000000, 0x20000000, &root);
    pex_register_controller(0x8000, 0, 0xC68, 0xC88, 0xCA8);
    return pex_register_controller(0x9000, 0x00100000, 0xCC8, 0xCE8, 0xD08);
}

void scan_pci() {
    // exchange returns the old value: false in the first call, which goes on, and true in later
    // ones, which return.
    if (static bool scanned; std::exchange(scanned, true)) return;
    mpc86xx_pex_config(controller());
}

void attach_slot() {
    ioxpt_init();
    FileSysHandler::init(0, 0);
    scan_pci();
    PCI::tag_t tag;
    pci_find_device(&tag, 0x0680, 0x1095, 0);
    sii0680_attach(tag);
}

void mount_slot() {
    iomedia_start();
    media_register(0, 0, 0, "ata1", "card1");
    media_wait_mounted();
}

}  // namespace mv

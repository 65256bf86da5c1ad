#include "sw/sdi/fpga/pci_drivers.h"

#include "fs/ata/sii0680.h"
#include "fs/media/media.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/fpga_windows.h"
#include "zyk/kprintf.h"

namespace mv {

static void enable(PCI::tag_t tag) {
    pci_set_memory_enable(tag, true);
    puts("enabled memspace");
}

int fpga_pci_attach(PCI::tag_t tag) {
    static u32 found;
    if (found >= cardinfo_num_banks()) return -1;
    const u32 fpga = cardinfo_num_banks() - ++found;  // the last one comes first on the bus
    kprintf("found an FPGA[%u]\n", fpga);
    FPGA::set_tag(fpga, tag);

    const u32 space = pci_map_bar(tag, 0x10);
    if (!space) {
        puts("couldn't map BAR1");
        return -1;
    }
    kprintf("mapped at %08lX\n", space);
    FPGA::map_space(fpga, space);

    // The whole memory fits in no window, and only DMA uses it.
    const u32 buffer = pci_map_bar_cached(tag, 0x18, 0, 0x100000);
    if (!buffer) {
        puts("couldn't map BAR2");
        return -1;
    }
    kprintf("mapped at %08lX\n", buffer);
    FPGA::map_buffer(fpga, buffer);
    enable(tag);
    return 0;
}

static u32 attach_bridge(const char* name, PCI::tag_t tag) {  // where its registers are, 0: nowhere
    kprintf("found a PLX %s (tag %08x)\n", name, tag);
    const u32 registers = pci_map_bar(tag, 0x10);
    if (!registers) {
        puts("couldn't map");
        return 0;
    }
    kprintf("mapped at %08x\n", registers);
    enable(tag);
    return registers;
}

int pex8624_pci_attach(PCI::tag_t tag) {
    const u32 registers = attach_bridge("PEX8624", tag), port = tag >> 11 & 0x1F;
    if (!registers) return -1;
    kprintf("port %u:\nregs at %p\n", port, registers + port * 0x1000);
    return 0;
}

int pex8112_pci_attach(PCI::tag_t tag) { return attach_bridge("PEX8112", tag) ? 0 : -1; }

struct pci_driver {
    u16 device, vendor;
    int (*attach)(PCI::tag_t tag);
};
static constexpr pci_driver drivers[] = {
    {0x8112, 0x10B5, pex8112_pci_attach},
    {0x8624, 0x10B5, pex8624_pci_attach},
    {0x0680, 0x1095, sii0680_attach},
    {0x0004, 0x1172, fpga_pci_attach},
};

void pci_attach_drivers() {
    PCI::tag_t tag;
    for (const pci_driver& d : drivers)
        for (u32 n = 0; pci_find_device(&tag, d.device, d.vendor, n) == 0; ++n)
            kprintf("%s driver for 0x%08x 0x%04x 0x%04x %u\n",
                    d.attach(tag) == 0 ? "attached" : "error attaching", tag, d.device, d.vendor, n);
    iomedia_start();
    media_register(0, 0, 0, "ata1", "card1");
    puts("PCI bus drivers attached");
}

}  // namespace mv

// A channel of an ATA controller with one device on it: a bus of fs/media/ioxpt.h. Its thread "ata_ch" alone
// gives the device commands; it brings the device up, serves the bus and notices when the device leaves.
#pragma once
#include "fs/media/ioxpt.h"
#include "zyk/kthread.h"

namespace mv {

struct ata_softc;

struct ata_controller_ops {  // the last three may be null
    void (*intr_mask)(ata_softc* ch);
    void (*intr_unmask)(ata_softc* ch);
    void (*set_timing)(ata_softc* ch, int pio, int mwdma, int udma);  // negative: not used
    int (*card_present)(ata_softc* ch);
    void (*device_enable)(ata_softc* ch, int on);
    void (*bus_reset)(ata_softc* ch, int asserted);
};

struct ata_softc {
    u32 sec_size;
    u32 num_sec;
    u16 cylinders;
    u8 heads, sectors;
    char serial[20 + 1];
    u32 unit;  // 0 for the first channel
    // The controller's driver fills in from here ...
    const ata_controller_ops* ops;
    u32 cmd_base, ctl_base, bm_base;   // command block, control block, bus master
    s16 max_pio, max_mwdma, max_udma;  // the fastest modes; negative: none
    // ... to here.
    int use_dma;
    u8* prd_table;
    procure_object irq_event;
    u32* irq_expected;  // null before ata_channel_init
    ioxpt_bus bus;
    ioxpt_req* queue_head;
    ioxpt_req** queue_tail;
    kmutex_t queue_lock;
    procure_object work_event;
    kthread_t thread;
};

void ata_channel_init(ata_softc* ch, int prio);
void ata_channel_intr(ata_softc* ch);  // the channel interrupts
int ata_device_present(u32 unit);      // 1 or 0; -1: there is no such unit

}  // namespace mv

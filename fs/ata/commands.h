// ATA commands to the device of a channel; only the channel's thread gives them. Each returns 0 or what went
// wrong: the device's status with its error register above it, or one of the results below.
#pragma once
#include "fs/ata/ata.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

enum : u8 {  // status
    ATA_BUSY = 0x80,
    ATA_FAULT = 0x20,
    ATA_DRQ = 0x08,  // it wants to move data
    ATA_ERR = 0x01,
};
enum : u32 {
    ATA_TIMEOUT = 0x10001,
    ATA_BUS_MASTER_ERROR = 0x20001,
    ATA_DMA_TIMEOUT = 0x40001,
    ATA_OTHER_DEVICE = 0x80001,  // not the one that is attached
};

struct ata_identity {
    u16 words[256];
    char serial[20 + 1], firmware[8 + 1], model[40 + 1];
    u32 num_sec;
};

u32 ata_attach_device(ata_softc* ch);  // brings it up
u32 ata_identify(ata_softc* ch, ata_identity* id);
u32 ata_read_sectors(ata_softc* ch, const io_scb* scb, u32 count, u32 lba);
u32 ata_write_sectors(ata_softc* ch, const io_scb* scb, u32 count, u32 lba);
bool ata_socket_empty(ata_softc* ch);

template <class... A>
void ata_printf(const ata_softc* ch, format_text<A...> f, A... a) {
    if (!ch->bus.known_bad) kprintf(f, a...);
}

// ---- The steps of a command

enum : u8 {
    ATA_READ_SECTORS = 0x20,
    ATA_READ_DMA_EXT = 0x25,  // the one command with 16 bits for the count and 32 for the sector
    ATA_WRITE_SECTORS = 0x30,
    ATA_IDLE = 0x97,
    ATA_READ_DMA = 0xC8,
    ATA_WRITE_DMA = 0xCA,
    ATA_IDENTIFY_DEVICE = 0xEC,
    ATA_SET_FEATURES = 0xEF,
};
u32 ata_issue(ata_softc* ch, u8 command, u32 count = 0, u32 lba = 0, u8 feature = 0, u32 device = 0);
// Commands without data, until their end.
u32 ata_command(ata_softc* ch, u8 command, u32 count, u32 lba = 0, u8 feature = 0, u32 device = 0);
u32 ata_set_features(ata_softc* ch, u8 feature, u32 device, u32 lba, u32 count);
u32 ata_wait(ata_softc* ch, u8 bits, u32 limit_ms);  // until they are clear in the status, which it returns
void ata_wait_intr(ata_softc* ch, u32 limit_us);
u32 ata_soft_reset(ata_softc* ch);  // 1: what answers is no ATA device

u32 ata_pio_in(ata_softc* ch, const io_scb* scb, u32 count);
u32 ata_pio_out(ata_softc* ch, const io_scb* scb, u32 count);

// Polls, for a moment at full speed and then once a millisecond: a device that hangs holds nobody else up.
template <class F>
bool ata_poll(u32 limit_ms, F done) {
    for (const u32 start = tb_now_ms32(); !done();) {
        const u32 waited = tb_now_ms32() - start;
        if (waited > limit_ms) return false;
        if (waited)
            sleep_ms(1);
        else
            cpu_relax();
    }
    return true;
}

}  // namespace mv

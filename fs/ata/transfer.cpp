// Sectors between memory and the device: by bus-master DMA where the device can, else word by word.
#include <assert.h>

#include "fs/ata/commands.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/kprintf.h"
#include "zyk/memory/pmem.h"

namespace mv {

constexpr u32 SECTOR = 512;

// ---- Word by word

u32 ata_pio_in(ata_softc* ch, const io_scb* scb, u32 count) {
    static constexpr char function[] = "unsigned int pio_in(ata_softc*, const io_scb*, unsigned int)";
    assert_in(function, scb->nvector == 1);
    assert_in(function, count * 512 <= scb->vector[0].length);
    auto* to = to_pointer<u8>(u32(scb->vector[0].address));
    for (; count; --count) {
        ata_wait_intr(ch, 500'000);
        const u32 result = ata_wait(ch, ATA_BUSY, 500);
        if (!(result & ATA_DRQ)) return max<u32>(result, ATA_ERR);
        for (u32 i = 0; i < SECTOR; i += 2, to += 2) store_be16(to, io_read16(ch->cmd_base));
        if (result & ATA_ERR) return result;
    }
    return 0;
}

u32 ata_pio_out(ata_softc* ch, const io_scb* scb, u32 count) {
    static constexpr char function[] = "unsigned int pio_out(ata_softc*, const io_scb*, unsigned int)";
    assert_in(function, scb->nvector == 1);
    assert_in(function, count * 512 <= scb->vector[0].length);
    const auto* from = to_pointer<const u8>(u32(scb->vector[0].address));
    for (; count; --count) {
        const u32 result = ata_wait(ch, ATA_BUSY, 1000);
        if ((result & (ATA_DRQ | ATA_ERR)) != ATA_DRQ) return max<u32>(result, ATA_ERR);
        for (u32 i = 0; i < SECTOR; i += 2, from += 2) io_write16(ch->cmd_base, load_be16(from));
        ata_wait_intr(ch, 1'000'000);
    }
    const u32 result = ata_wait(ch, ATA_BUSY, 1000);
    return result & (ATA_ERR | ATA_FAULT) ? result : 0;
}

// ---- By DMA

enum : u32 { BM_COMMAND = 0, BM_STATUS = 2, BM_TABLE = 4 };
enum : u8 { BM_STOP = 0, BM_WRITE = 1, BM_READ = 9 };
enum : u8 { BM_ACTIVE = 1, BM_ERROR = 2, BM_INTERRUPT = 4 };

constexpr u32 REGION = 0x10000;  // what an entry of the table covers at most, and never crosses

static u8 bm_read(const ata_softc* ch, u32 reg) { return io_read8(ch->bm_base + reg); }
static void bm_write(const ata_softc* ch, u32 reg, u8 value) { io_write8(ch->bm_base + reg, value); }

static void flush(const void* start, u32 bytes) {
    sync();
    cache_flush(start, bytes);
    sync();
}

static void dma_setup(ata_softc* ch, const io_scb* scb, u32 count) {
    static constexpr char function[] = "void dma_setup(ata_softc*, const io_scb*, unsigned int)";
    bm_write(ch, BM_STATUS, bm_read(ch, BM_STATUS));  // clears what is left of the last transfer
    u32 resid = count * SECTOR;
    u32 address = u32(scb->vector[0].address);
    assert_in(function, scb->nvector == 1);
    assert_in(function, (address & 3) == 0);
    assert_in(function, resid <= scb->vector[0].length);
    u8* entry = ch->prd_table;
    for (u32 bytes; resid; address += bytes, entry += 8) {
        bytes = min(resid, REGION - address % REGION);
        resid -= bytes;
        store_le32(entry, address);
        store_le16(entry + 4, u16(bytes));  // 0: all of a region
        store_le16(entry + 6, resid ? 0 : 0x8000);
    }
    flush(ch->prd_table, u32(entry - ch->prd_table));
    io_write32(ch->bm_base + BM_TABLE, swap32(to_address(ch->prd_table)));
}

static u32 dma_start(ata_softc* ch, u8 command, const io_scb* scb, u32 count, u32 lba) {
    dma_setup(ch, scb, count);
    if (const u32 result = ata_issue(ch, command, count, lba)) return result;
    flush(to_pointer(u32(scb->vector[0].address)), u32(scb->vector[0].length));
    return 0;
}

static u32 dma_stuck(ata_softc* ch) {
    bm_write(ch, BM_COMMAND, BM_STOP);
    auto reg = [ch](u32 number) { return io_read8(ch->cmd_base + number); };
    ata_printf(ch, "ata%u: %s: timeout %u us\n", ch->unit, "HDMA0", 500000);
    ata_printf(ch, "ata%u: %s: STATUS=%02x ERROR=%02x ADDR=%02x %02x %02x %02x COUNT=%02x\n", ch->unit,
               "HDMA0", reg(7), reg(1), reg(6), reg(5), reg(4), reg(3), reg(2));
    ata_printf(ch, "ata%u: %s: BMIC=%02x BMIS=%02x BMIDTP=%08x\n", ch->unit, "HDMA0", bm_read(ch, BM_COMMAND),
               bm_read(ch, BM_STATUS), swap32(io_read32(ch->bm_base + BM_TABLE)));
    return ATA_DMA_TIMEOUT;
}

static u32 dma_run(ata_softc* ch, u8 direction) {
    bm_write(ch, BM_COMMAND, direction);
    ata_wait_intr(ch, direction == BM_READ ? 500'000 : 1'000'000);
    u8 status;
    auto ended = [&] {
        status = bm_read(ch, BM_STATUS);
        return (status & BM_INTERRUPT) || !(status & BM_ACTIVE);
    };
    if (!ata_poll(500, ended)) return dma_stuck(ch);
    if (!(status & BM_INTERRUPT))
        ata_printf(ch, "ata%u: HDMA0: error condition (%02x)\n", ch->unit, status);
    else if (status & BM_ACTIVE)
        ata_printf(ch, "ata%u: HDMA0: ide interrupt (%02x)\n", ch->unit, status);
    bm_write(ch, BM_COMMAND, BM_STOP);
    u32 result = ata_wait(ch, ATA_BUSY | ATA_DRQ, 500);
    if (status & BM_ERROR) result |= ATA_BUS_MASTER_ERROR;
    sync();
    return result & ATA_ERR ? result : 0;
}

// ---- Either way

constexpr u32 MOST_SECTORS = 256;  // of a command with 8 bits for their number; then they are 0
constexpr u32 MOST_SECTORS_EXT = (PAGE_BYTES / 8 - 1) * (REGION / SECTOR);  // those that the table holds
constexpr u32 ABORTED = 0x0401;  // what a device answers to a command that it doesn't know

u32 ata_read_sectors(ata_softc* ch, const io_scb* scb, u32 count, u32 lba) {
    if (!count || count > (ch->use_dma ? MOST_SECTORS_EXT : MOST_SECTORS)) return ABORTED;
    if (ch->use_dma) {
        const bool ext = count > MOST_SECTORS || lba > 0xFFFFFF;
        const u32 result = dma_start(ch, ext ? ATA_READ_DMA_EXT : ATA_READ_DMA, scb, count, lba);
        return result ? result : dma_run(ch, BM_READ);
    }
    const u32 result = ata_issue(ch, ATA_READ_SECTORS, count, lba);
    return result ? result : ata_pio_in(ch, scb, count);
}

u32 ata_write_sectors(ata_softc* ch, const io_scb* scb, u32 count, u32 lba) {
    if (!count || count > MOST_SECTORS) return ABORTED;
    for (u32 retry = 0; ch->use_dma;) {
        u32 result = dma_start(ch, ATA_WRITE_DMA, scb, count, lba);
        if (result && retry) kprintf("retry %u failed %04x\n", retry, result);
        if (!result) result = dma_run(ch, BM_WRITE);
        if (result != ATA_DMA_TIMEOUT) return result;
        result = ata_attach_device(ch);
        if (result) {
            kprintf("dma write timeout, reset error %04x\n", result);
            return result;
        }
        if (++retry > 4) {
            kprintf("try PIO write sector %u count %u\n", lba, count);
            break;
        }
        kprintf("retry %u of write sector %u count %u\n", retry, lba, count);
    }
    const u32 result = ata_issue(ch, ATA_WRITE_SECTORS, count, lba);
    return result ? result : ata_pio_out(ch, scb, count);
}

}  // namespace mv

#include "fs/ata/sii0680.h"

#include "lib/util/bytes.h"
#include "zyk/clock.h"
#include "zyk/interrupts/extintr_pic.h"
#include "zyk/kprintf.h"

namespace mv {

namespace {
struct sii0680_softc;
struct channel_record : ata_softc {
    sii0680_softc* controller;
};
struct sii0680_softc {
    PCI::tag_t tag;
    u32 bm_base, mmio;
    int vector;
    kmutex_t lock;  // of the system configuration
    channel_record channels[2];
};
}  // namespace
static sii0680_softc softc;
ata_softc* sii0680_channel(u32 channel) { return &softc.channels[channel]; }

enum : u32 { SYSTEM = 0x48, MASK_INTERRUPT = 1 << 22 };  // of channel 0, channel 1 has the next bit
enum : u32 {                                             // of channel 0, channel 1 has them 0x40 behind
    CONFIGURATION = 0xA0,
    PIO_TIMING = 0xA4,
    MWDMA_TIMING = 0xA8,
    UDMA_TIMING = 0xAC,
    MODE = 0xB4,
};
enum : u32 { INTERRUPTS = 1 << 11, DISABLE = 1 << 3, RESET = 1 << 2 };  // channel configuration

static u32 read(const sii0680_softc* s, u32 reg) { return swap32(io_read32(s->mmio + reg)); }
static void write(const sii0680_softc* s, u32 reg, u32 value) { io_write32(s->mmio + reg, swap32(value)); }
static void change(const sii0680_softc* s, u32 reg, u32 clear, u32 set) {
    write(s, reg, (read(s, reg) & ~clear) | set);
}

// ---- What the channel's driver asks for

namespace {
struct place {
    sii0680_softc* controller;
    u32 channel;
    u32 reg(u32 of_channel_0) const { return of_channel_0 + 0x40 * channel; }
};
}  // namespace
static place place_of(ata_softc* ch) {
    auto* const channel = static_cast<channel_record*>(ch);
    return {channel->controller, u32(channel - channel->controller->channels)};
}

static void mask_interrupt(ata_softc* ch, bool mask) {
    const place p = place_of(ch);
    const u32 bit = MASK_INTERRUPT << p.channel;
    mutex_guard guard(&p.controller->lock);
    change(p.controller, SYSTEM, bit, mask ? bit : 0);
}
static void sii0680_intr_mask(ata_softc* ch) { mask_interrupt(ch, true); }
static void sii0680_intr_unmask(ata_softc* ch) { mask_interrupt(ch, false); }

static void sii0680_set_timing(ata_softc* ch, int pio, int mwdma, int udma) {
    static constexpr u16 task_file[] = {0x328A, 0x2283, 0x1281, 0x10C3, 0x10C1};
    static constexpr u16 data[] = {0x328A, 0x2283, 0x1104, 0x10C3, 0x10C1};
    static constexpr u16 multiword[] = {0x2208, 0x10C2, 0x10C1};
    static constexpr u16 ultra[] = {0x400F, 0x400B, 0x4007, 0x4005, 0x4003, 0x4002, 0x4001};
    const place p = place_of(ch);
    auto set_both_devices = [&](u32 reg, u32 value) { write(p.controller, p.reg(reg), value << 16 | value); };
    change(p.controller, p.reg(CONFIGURATION), 0xFFFF0000, u32(task_file[pio]) << 16);
    set_both_devices(PIO_TIMING, data[pio]);
    if (mwdma >= 0) set_both_devices(MWDMA_TIMING, multiword[mwdma]);
    if (udma >= 0) set_both_devices(UDMA_TIMING, ultra[udma]);
    const u32 mode = udma >= 0 ? 3 : mwdma >= 0 ? 2 : pio > 1 ? 1 : 0;
    change(p.controller, p.reg(MODE), 0x33, mode << 4 | mode);
}

static void switch_bit(ata_softc* ch, u32 bit, bool on) {
    const place p = place_of(ch);
    change(p.controller, p.reg(CONFIGURATION), bit, on ? bit : 0);
}
static void sii0680_device_enable(ata_softc* ch, int on) { switch_bit(ch, DISABLE, !on); }
static void sii0680_bus_reset(ata_softc* ch, int asserted) { switch_bit(ch, RESET, asserted); }

static constexpr ata_controller_ops operations = {
    sii0680_intr_mask, sii0680_intr_unmask,   sii0680_set_timing,
    nullptr,           sii0680_device_enable, sii0680_bus_reset,
};

// Channel 0 is never started and has nobody to wait for its interrupt.
static void sii0680_intr(void* controller) {
    auto* const s = static_cast<sii0680_softc*>(controller);
    for (channel_record& ch : s->channels)
        if ((read(s, place_of(&ch).reg(CONFIGURATION)) & INTERRUPTS) && ch.irq_expected)
            ata_channel_intr(&ch);
}

// ---- Start

// Two bits of the configuration choose the clock.
static void select_clock(const sii0680_softc* s, u32 clock) {
    pci_config_write(s->tag, 0x88, (pci_config_read(s->tag, 0x88) & ~0x00300000) | clock << 20);
}

static void survey_clocks(const sii0680_softc* s) {
    for (u32 clock = 0; clock < 4; ++clock) {
        select_clock(s, clock);
        auto byte = [s](u32 i) { return io_read8(s->mmio + SYSTEM + i); };
        kprintf("%u: %08x %08x (%02x %02x %02x %02x)\n", clock, pci_config_read(s->tag, 0x88),
                read(s, SYSTEM), byte(0), byte(1), byte(2), byte(3));
    }
}

static void reset_chip(const sii0680_softc* s) {
    change(s, SYSTEM, 0, MASK_INTERRUPT | MASK_INTERRUPT << 1);
    change(s, SYSTEM, 0, 0xF3);
    sleep_ms(2);
    change(s, SYSTEM, 0xF3, 0);
    sleep_ms(2);
}

static void set_up_channel(sii0680_softc* s, u32 channel) {
    channel_record& ch = s->channels[channel];
    ch.controller = s;
    ch.ops = &operations;
    ch.cmd_base = pci_map_bar(s->tag, 0x10 + 8 * channel);
    ch.ctl_base = pci_map_bar(s->tag, 0x14 + 8 * channel);
    ch.bm_base = s->bm_base + 8 * channel;
    ch.max_pio = 4;
    ch.max_mwdma = 2;
    ch.max_udma = 4;
    kprintf("channel %u: %08x %08x %08x\n", channel, ch.cmd_base, ch.ctl_base, ch.bm_base);
}

int sii0680_attach(PCI::tag_t tag) {
    sii0680_softc* const s = &softc;
    kprintf("SiI0680 tag %08x\n", tag);
    s->tag = tag;
    mutex_init(&s->lock);
    pci_set_memory_enable(tag, true);
    pci_set_io_enable(tag, true);
    pci_set_bus_master(tag, true);
    s->mmio = pci_map_bar(tag, 0x24, 0, 256);
    kprintf("memory map virtual: %p\n", s->mmio);
    survey_clocks(s);
    select_clock(s, 1);  // 133 MHz
    reset_chip(s);
    s->bm_base = pci_map_bar(tag, 0x20);
    kprintf("bus master: %08x\n", s->bm_base);
    for (u32 channel = 0; channel < 2; ++channel) set_up_channel(s, channel);

    const u32 line = pci_get_interrupt_line(tag);
    s->vector = intr_establish(int(line), 12, sii0680_intr, s);
    kprintf("interrupt %d vector %d\n", line, s->vector);
    intr_enable(s->vector);
    ata_channel_init(&s->channels[1], 20);
    return 0;
}

// ---- Diagnosis

void sii0680_dma_error_dump(ata_softc* ch, const void* buffer, u32 sectors) {
    constexpr u32 SHOWN = 0x30;
    const sii0680_softc* const s = place_of(ch).controller;
    puts("SiI0680 DMA error:");
    kprintf("  PCI status is: %08x\n", pci_config_read(s->tag, 4));
    kprintf("memory space at %p, %02x bytes\n", s->mmio, SHOWN);
    for (u32 reg = 0; reg < SHOWN; reg += 4) {
        if (reg % 32 == 0) kprintf("%02x:", reg);
        kprintf(" %08x%s", read(s, reg), reg % 32 == 28 || reg == SHOWN - 4 ? "\n" : "");
    }
    const u8* const bytes = static_cast<const u8*>(buffer);
    for (u32 i = 0; i < sectors * 512; ++i) {
        if (i % 16 == 0) kprintf("%04x:", i);
        kprintf(" %02x%s", bytes[i], i % 16 == 15 ? "\n" : "");
    }
}

}  // namespace mv

/*
 * Runs commands on an ATA device through its channel's registers. ata_issue waits for the device
 * to be idle, loads the parameters and writes the command register last, which starts the work.
 * Commands without data then wait for the interrupt and judge by the status, while ata_identify
 * takes in one sector and decodes it. ATA_TIMEOUT has the bit of ATA_ERR set, so one test of that
 * bit catches both kinds of failure.
 */
#include "fs/ata/commands.h"

#include <cstring>

#include "lib/util/bytes.h"

namespace mv {

enum : u32 { FEATURES = 1, ERROR = 1, COUNT, LBA_LOW, LBA_MID, LBA_HIGH, DEVICE, COMMAND, STATUS = 7 };
enum : u32 { DEVICE_CONTROL = 2 };                     // in the control block
enum : u8 { SOFT_RESET = 4, NO_INTERRUPTS = 2 };       // device control
enum : u8 { LBA_ADDRESSING = 0x40, DEVICE_1 = 0x10 };  // device

static u8 read(const ata_softc* ch, u32 reg) { return io_read8(ch->cmd_base + reg); }
static void write(const ata_softc* ch, u32 reg, u32 value) { io_write8(ch->cmd_base + reg, u8(value)); }
static void control(const ata_softc* ch, u8 value) { io_write8(ch->ctl_base + DEVICE_CONTROL, value); }

// ---- Steps

u32 ata_wait(ata_softc* ch, u8 bits, u32 limit_ms) {
    // ata_poll calls the lambda at least once, so this is set however the poll ends. Status 0x51
    // with error 0x04 is returned as 0x0451.
    u8 status;
    if (!ata_poll(limit_ms, [&] { return !((status = read(ch, STATUS)) & bits); })) return ATA_TIMEOUT;
    return status & ATA_ERR ? status | u32(read(ch, ERROR)) << 8 : status;
}

// Whoever finds `irq_expected` set, this function or the interrupt, answers for the event's signal.
void ata_wait_intr(ata_softc* ch, u32 limit_us) {
    timeout_t limit;
    // Set before the interrupt is unmasked, so that one which comes at once finds it.
    __atomic_exchange_n(ch->irq_expected, 1, __ATOMIC_ACQ_REL);
    timeout_in_us(&limit, limit_us);
    ch->ops->intr_unmask(ch);
    const bool interrupted = procure_until(&ch->irq_event, &limit, "procure_one");
    ch->ops->intr_mask(ch);
    // If the wait timed out but the flag is already down, the interrupt has claimed the event. Its
    // signal is then taken below, or it would end the next wait too early.
    const u32 still_expected = __atomic_exchange_n(ch->irq_expected, 0, __ATOMIC_ACQ_REL);
    if (interrupted) return;
    if (still_expected)
        ata_printf(ch, "ata%u: timeout waiting for interrupt\n", ch->unit);
    else
        procure_one(&ch->irq_event, "procure");
}

// The error of the command before stays in the status until this one begins, so it counts for nothing here.
u32 ata_issue(ata_softc* ch, u8 command, u32 count, u32 lba, u8 feature, u32 device) {
    if (ata_wait(ch, ATA_BUSY | ATA_DRQ, 10) == ATA_TIMEOUT) return ATA_TIMEOUT;
    if (command == ATA_READ_DMA_EXT) {  // each register takes its high byte first
        // For sector 0x12345678, LBA_LOW takes 0x12 and then 0x78, LBA_MID 0 and then 0x56,
        // LBA_HIGH 0 and then 0x34.
        write(ch, COUNT, count >> 8);
        write(ch, LBA_LOW, lba >> 24);
        write(ch, LBA_MID, 0);
        write(ch, LBA_HIGH, 0);
    }
    write(ch, FEATURES, feature);
    write(ch, COUNT, count);
    write(ch, LBA_LOW, lba);
    write(ch, LBA_MID, lba >> 8);
    write(ch, LBA_HIGH, lba >> 16);
    write(ch, DEVICE, LBA_ADDRESSING | device * DEVICE_1 | (lba >> 24 & 0xF));
    write(ch, COMMAND, command);
    return 0;
}

u32 ata_command(ata_softc* ch, u8 command, u32 count, u32 lba, u8 feature, u32 device) {
    if (const u32 result = ata_issue(ch, command, count, lba, feature, device)) return result;
    ata_wait_intr(ch, 10'000);
    // A missed interrupt is no failure by itself; the status decides.
    const u32 result = ata_wait(ch, ATA_BUSY, 10);
    return result & ATA_ERR ? result : 0;
}

// ---- Commands

u32 ata_set_features(ata_softc* ch, u8 feature, u32 device, u32 lba, u32 count) {
    return ata_command(ch, ATA_SET_FEATURES, count, lba, feature, device);
}

u32 ata_soft_reset(ata_softc* ch) {
    control(ch, SOFT_RESET | NO_INTERRUPTS);
    sleep_ms(1);
    control(ch, 0);
    sleep_ms(2);
    const u32 result = ata_wait(ch, ATA_BUSY, 32'000);
    if (result & ATA_ERR) return result;
    // An ATA device leaves this signature after a reset. A packet device shows other values in
    // LBA_MID and LBA_HIGH.
    const u8 device = read(ch, DEVICE);
    return read(ch, COUNT) == 1 && read(ch, LBA_LOW) == 1 && read(ch, LBA_MID) == 0 &&
                   read(ch, LBA_HIGH) == 0 && (device == 0 || device == 0xA0)
               ? 0
               : 1;
}

bool ata_socket_empty(ata_softc* ch) {  // nothing drives the bus
    for (u32 reg = COUNT; reg <= DEVICE; ++reg)
        if (read(ch, reg) != 0x7F) return false;
    return true;
}

// The high byte of each word comes first. Blanks and zeros around the text go, zeros inside become blanks.
static void take_text(char* text, const u16* words, u32 bytes) {
    // The words 0x2041 and 0x0042 give "A B". The caller has cleared the text, which supplies the
    // final zero when all bytes are used.
    u32 length = 0;
    for (u32 i = 0; i < bytes; ++i) {
        const char c = char(i % 2 ? words[i / 2] : words[i / 2] >> 8);
        if (length || (c && c != ' ')) text[length++] = c ? c : ' ';
    }
    while (length && text[length - 1] == ' ') text[--length] = 0;
}

u32 ata_identify(ata_softc* ch, ata_identity* id) {
    *id = {};
    alignas(4) u8 sector[512] = {};
    io_segment segment{to_address(sector), sizeof sector};
    const io_scb scb{nullptr, 0, &segment, 1, 0, 0};
    if (const u32 result = ata_issue(ch, ATA_IDENTIFY_DEVICE)) return result;
    if (const u32 result = ata_pio_in(ch, &scb, 1)) return result;
    for (u32 i = 0; i < 256; ++i) id->words[i] = load_le16(sector + 2 * i);
    take_text(id->serial, id->words + 10, 20);
    take_text(id->firmware, id->words + 23, 8);
    take_text(id->model, id->words + 27, 40);
    // The low word comes first: 0x5678 and 0x1234 make 0x12345678 sectors.
    id->num_sec = id->words[60] | u32(id->words[61]) << 16;
    const bool same = id->num_sec == ch->num_sec && !std::strcmp(id->serial, ch->serial);
    // A mismatch matters only while a device is marked present; `id` is filled in either way.
    if (ch->bus.present[0] && !same) return ATA_OTHER_DEVICE;
    return 0;
}

}  // namespace mv

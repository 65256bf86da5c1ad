/*
 * Reads, writes and identifies a card through memory-mapped registers, moving data 16 bits at a
 * time. ata_read and ata_write split a request into commands of at most 256 sectors. Each is
 * started by ata_command_lba, and a data loop then waits for INTRQ sector by sector, polling a bit
 * of the board's status register. Inside these steps a good result is usually not zero, as it
 * carries the status, so they test for ERR, DRQ or TIMEOUT and turn success into 0 at the end.
 * ata_probe resets the card first, and that reset ends by letting it raise INTRQ.
 */
#include "fs/ata/local_bus/pio.h"

#include <algorithm>

#include "bsp/board_support.h"
#include "fs/ata/commands.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/quotient.h"

namespace mv::local_ata {

int verbosity;
timing read_timing, insl_timing;

// ---- Registers

enum : u32 { WINDOW = 0xF500'0000, BOARD_STATUS = 0xF200'003C, BOARD_INTRQ = 0x4 };
// Register 7 gives the status when read and takes a command when written.
enum : u32 { DATA, ERROR, COUNT, LBA_LOW, LBA_MID, LBA_HIGH, DEVICE, STATUS, COMMAND = STATUS };
constexpr u32 DEVICE_CONTROL = 6;  // of the control block
enum : u8 { CONTROL = 0x08, SOFT_RESET = 0x04, NO_INTERRUPTS = 0x02 };
enum : u8 { DRIVE_0 = 0xA0, BY_LBA = 0x40, DRIVE_1 = 0x10 };
constexpr u8 ATA_READY = 0x40;

constexpr u32 READY_MS = 20, SECTOR_MS = 150;
constexpr u32 MAX_COUNT = 256;  // sectors of one command

// Registers are four bytes apart: with the default bases the status is at 0xF500001C and device
// control at 0xF5002018.
static u32 address(u32 base, u32 r) { return WINDOW + 4 * (base + r); }
static u8 get(const ata_device* dev, u32 r) { return u8(io_read32(address(dev->cmd_base, r))); }
static void set(const ata_device* dev, u32 r, u8 value) { io_write32(address(dev->cmd_base, r), value); }
static void control(const ata_device* dev, u8 bits) {
    io_write32(address(dev->ctl_base, DEVICE_CONTROL), CONTROL | bits);
}

static void sector_in(const ata_device* dev, u8* to) {
    // The low byte of each word is the earlier one on the card, so storing little-endian keeps the
    // sector in the card's byte order.
    for (u32 i = 0; i < SECTOR_BYTES; i += 2) {
        store_le16(to + i, io_read16(address(dev->cmd_base, DATA) + 2));
        sync();
    }
}
static void sector_out(const ata_device* dev, const u8* from) {
    for (u32 i = 0; i < SECTOR_BYTES; i += 2)
        io_write16(address(dev->cmd_base, DATA) + 2, load_le16(from + i));
}

// ---- Waits

static int result_of(const ata_device* dev, u8 status) {
    // Status 0x51 with error 0x04 gives 0x5104, and status 0x58 gives 0x5800. The shifted status
    // bits line up with ERR (0x100) and DRQ (0x800).
    return status << 8 | (status & ATA_ERR ? get(dev, ERROR) : 0);
}

// Prints the text and returns the result.
template <class... A>
static int fail(int result, format_text<A...> f, A... a) {
    say(ERRORS, f, a...);
    return result;
}

int ata_wait_intrq(const ata_device* dev, u32 ms) {
    if (!ata_poll(ms, [] { return io_read32(BOARD_STATUS) & BOARD_INTRQ; }))
        return fail(TIMEOUT, "%s: timeout\n", __func__);
    // Reading the status also makes the card drop INTRQ, so that the next wait sees a new one.
    return result_of(dev, get(dev, STATUS));
}

int ata_wait(const ata_device* dev, u8 mask, u8 value, u32 ms) {
    u8 status;
    // Mask 0xC0 with value 0x40 accepts status 0x50 and keeps polling on 0xD0. ERR outside the
    // mask neither ends the wait nor fails it; the caller finds it in the result.
    if (ata_poll(ms, [&] { return ((status = get(dev, STATUS)) & mask) == value; })) {
        const int result = result_of(dev, status);
        say(PROGRESS, "%s: error 0x%04x\n", __func__, result);
        return result;
    }
    // `status` is the last one polled. The registers are read at every verbosity, because the
    // arguments are evaluated before say() compares the level.
    say(REGISTERS, "status = %02x cfsts = %02x\n", status, io_read32(BOARD_STATUS));
    say(TRACE, "%s: SDH=%02x CYL=%02x:%02x SEC=%02x CNT=%02x\n", __func__, get(dev, DEVICE),
        get(dev, LBA_HIGH), get(dev, LBA_MID), get(dev, LBA_LOW), get(dev, COUNT));
    say(TRACE, "%s: mask %02x value %02x status %02x error %02x timeout\n", __func__, mask, value, status,
        get(dev, ERROR));
    say(PROGRESS, "%s: error timeout\n", __func__);
    return TIMEOUT;
}

// ---- Commands

int ata_reset(const ata_device* dev) {
    constexpr u32 ROUNDS_OF_10_MS = 8'000'000;
    // Busy must be seen to rise before the wait for it to fall, or a card that ignored the reset
    // would pass for one that had finished it.
    control(dev, SOFT_RESET | NO_INTERRUPTS);
    delay_iterations(ROUNDS_OF_10_MS);
    // A timeout has the bit ERR too.
    if (const int result = ata_wait(dev, ATA_BUSY, ATA_BUSY, 10); result & ERR)
        return fail(result, "%s: failed, error %d, busy not set\n", __func__, result);
    control(dev, NO_INTERRUPTS);
    delay_iterations(ROUNDS_OF_10_MS);
    if (const int result = ata_wait(dev, ATA_BUSY, 0, 32'000); result & ERR)
        return fail(result, "%s: failed, error %d, busy not clear\n", __func__, result);
    set(dev, DEVICE, DRIVE_0);
    if (const int result = ata_wait(dev, ATA_READY, ATA_READY, READY_MS); result & ERR)
        return fail(result, "%s: failed, error %d, not ready\n", __func__, result);

    set(dev, LBA_HIGH, 0xAA);
    set(dev, LBA_MID, 0x55);
    // Reading back two different patterns shows that the registers hold what is written, not just
    // whatever was last on the bus.
    const u8 high = get(dev, LBA_HIGH), mid = get(dev, LBA_MID);
    if (high != 0xAA || mid != 0x55)
        return fail(BAD_REGISTERS, "%s: failed, cylinder registers not working (%02x %02x)\n", __func__, high,
                    mid);
    // Only now may the card raise INTRQ, which ata_wait_intrq depends on.
    control(dev, 0);
    return 0;
}

// The status keeps the last command's ERR until this one is given.
int ata_command_lba(const ata_device* dev, u8 command, u32 drive, u32 lba, u32 count) {
    if (ata_wait(dev, ATA_BUSY, 0, READY_MS) == TIMEOUT)
        return fail(TIMEOUT, "%s: failed, wait bsy\n", __func__);
    set(dev, DEVICE, u8(DRIVE_0 | BY_LBA | (drive ? DRIVE_1 : 0) | (lba >> 24 & 0xF)));
    // Asked after the drive is selected, so the answer is that drive's. Sector 0x1234567 on drive
    // 0 puts 0xE1 in DEVICE and 0x67, 0x45 and 0x23 in the LBA registers. A count of 256 is
    // written as 0, which ATA takes as 256. The command goes last because it starts the transfer.
    if (ata_wait(dev, ATA_BUSY | ATA_READY, ATA_READY, READY_MS) == TIMEOUT)
        return fail(TIMEOUT, "%s: failed, bsy and drdyn", __func__);
    set(dev, COUNT, u8(count));
    set(dev, LBA_LOW, u8(lba));
    set(dev, LBA_MID, u8(lba >> 8));
    set(dev, LBA_HIGH, u8(lba >> 16));
    set(dev, COMMAND, command);
    return 0;
}

int ata_pio_data_in(const ata_device* dev, u8* buffer, u32 count) {
    for (; count; --count, buffer += SECTOR_BYTES) {
        int result = ata_wait_intrq(dev, SECTOR_MS);
        // TIMEOUT is -1 and so has the DRQ bit too; it must be sorted out before the test below.
        if (result == TIMEOUT) {
            say(ERRORS, "%s: timeout\n", __func__);
            ata_reset(dev);
            return TIMEOUT;
        }
        if (result & DRQ) {
            say(TRACE, "%s: reading buffer\n", __func__);
            sector_in(dev, buffer);
        } else {
            // The card signalled without offering data. Setting ERR makes 0x5000 come back as
            // 0x5100 instead of passing as a good sector.
            result |= ERR;
        }
        // A sector offered together with ERR has been taken from the card by now, but still counts
        // as failed.
        if (result & ERR) return fail(result, "%s: error %d\n", __func__, result);
    }
    return 0;
}

static int give_up_writing(const ata_device* dev) {
    // The registers are read before the reset, which changes them.
    say(TRACE, "ata: err=%02x cnt=%02x sec=%02x cyl=%02x %02x sdf=%02x sts=%02x\n", get(dev, ERROR),
        get(dev, COUNT), get(dev, LBA_LOW), get(dev, LBA_MID), get(dev, LBA_HIGH), get(dev, DEVICE),
        get(dev, STATUS));
    ata_reset(dev);
    return TIMEOUT;
}

// The interrupt after a sector tells how that one went, and asks for the next.
int ata_pio_data_out(const ata_device* dev, const u8* buffer, u32 count) {
    // The card raises no INTRQ before the first sector of a write, so DRQ is polled for here.
    int result = ata_wait(dev, ATA_BUSY | ATA_DRQ, ATA_DRQ, SECTOR_MS);
    if (result == TIMEOUT) {
        say(ERRORS, "%s: timeout with BUSY asserted or DRQ negated\n", __func__);
        return give_up_writing(dev);
    }
    // For two sectors, the wait above shows DRQ and the first goes out; its interrupt shows DRQ
    // again and the second goes out; the last interrupt tells only how that one ended.
    for (; count && result & DRQ; --count, buffer += SECTOR_BYTES) {
        say(PROGRESS, "%s: ATA_STATUS_DRQ -> transfering data\n", __func__);
        sector_out(dev, buffer);
        if (result & ERR) break;
        result = ata_wait_intrq(dev, SECTOR_MS);
        if (result == TIMEOUT) {
            say(ERRORS, "%s: timeout waiting for INTRQ\n", __func__);
            return give_up_writing(dev);
        }
    }
    // A count left over means that the card stopped asking too soon or reported an error. ERR is
    // added so that the result is marked as failed even when the status lacks it.
    return count || result & ERR ? fail(result | ERR, "%s: ATA_STATUS_ERR\n", __func__) : 0;
}

static int command_in(const char* name, const ata_device* dev, u8 command, u32 lba, u8* to, u32 count) {
    if (const int result = ata_command_lba(dev, command, 0, lba, count))
        return fail(result, "%s: error %d executing command\n", name, result);
    if (const int result = ata_pio_data_in(dev, to, count))
        return fail(result, "%s: error %d reading data\n", name, result);
    return 0;
}

int ata_read(const ata_device* dev, u32 lba, void* buffer, u32 count) {
    const u64 start = tb_now();
    for (u32 done = 0; done < count; done += MAX_COUNT) {
        u8* const to = static_cast<u8*>(buffer) + done * SECTOR_BYTES;
        // 600 sectors go as 256, 256 and 88, at lba, lba + 256 and lba + 512.
        const u32 n = min(count - done, MAX_COUNT);
        if (const int result = command_in(__func__, dev, ATA_READ_SECTORS, lba + done, to, n)) return result;
    }
    // Reached only when every command succeeded, so failed reads do not enter the average.
    read_timing.ticks += tb_elapsed(start);
    read_timing.count += count;
    return 0;
}

int ata_write(const ata_device* dev, u32 lba, const void* buffer, u32 count) {
    for (u32 done = 0; done < count; done += MAX_COUNT) {
        const u32 n = min(count - done, MAX_COUNT);
        int result = ata_command_lba(dev, ATA_WRITE_SECTORS, 0, lba + done, n);
        if (!result) result = ata_pio_data_out(dev, static_cast<const u8*>(buffer) + done * SECTOR_BYTES, n);
        // Stops at the first failure; the commands before it have already been carried out.
        if (result) return fail(result, "%s: error %d writing data\n", __func__, result);
    }
    return 0;
}

// ---- The card's identity

enum : u32 { CYLINDERS = 1, HEADS = 3, SECTORS = 6, SERIAL = 10, MODEL = 27, LBA_SIZE = 60 };  // words
enum : u32 { SERIAL_LENGTH = 20, MODEL_LENGTH = 40 };

// A text that fills its field gets no final zero, which is why print_identity limits the length in
// its formats.
static void tidy(u8* text, u32 length) {
    std::replace(text, text + length, '\0', ' ');
    while (length && text[length - 1] == ' ') text[--length] = 0;
}
static void drop_leading_space(u8* text, u32 length) {
    u8* const end = text + length;
    const u8* const first = std::find_if(text, end, [](u8 c) { return c != ' ' && (c < '\t' || c > '\r'); });
    // In a field of blanks `first` equals `end`: nothing is copied and the whole field becomes
    // zero.
    if (first != text) std::fill(std::copy<const u8*>(first, end, text), end, 0);
}

// Expects the big-endian form that ata_probe makes, where at[1] is the low byte of a word and
// load_be32 can take two words at once.
static void print_identity(const u8* identity) {
    enum kind { WORD, LOW_BYTE, TWO_WORDS, TEXT };
    static constexpr struct {
        const char* line;
        u32 word;
        kind as = WORD;
    } lines[] = {
        {"  general configuration: 0x%x\n", 0},
        {"  cylinders: %u\n", CYLINDERS},
        {"  heads: %u\n", HEADS},
        {"  sectors: %u\n", SECTORS},
        {"  serial: %20.20s\n", SERIAL, TEXT},
        {"  buffertype: %d\n", 20},
        {"  buffersize: %d\n", 21},
        {"  model: %40.40s\n", MODEL, TEXT},
        {"  atavalid: %d\n", 53},
        {"  currcyls: %d\n", 54},
        {"  currheads: %d\n", 55},
        {"  currsectors: %d\n", 56},
        {"  currsize0: %d\n", 57},
        {"  currsize1: %d\n", 58},
        {"  lbasize: %d\n", LBA_SIZE, TWO_WORDS},
        {"  opiomode: %d\n", 51, LOW_BYTE},
        {"  dmasword: 0x%x\n", 62},
        {"  dmamword: 0x%x\n", 63},
        {"  eidepiomodes: 0x%x\n", 64},
        {"  eidedmamin: %d\n", 65},
        {"  eidepioacked: %d\n", 68},
        {"  udmamode: 0x%x\n", 88},
    };
    say(ERRORS, "drive identification:\n");
    for (const auto& [line, word, as] : lines) {
        const u8* const at = identity + 2 * word;
        if (as == TEXT)
            say(ERRORS, runtime_format{line}, at);
        else
            say(ERRORS, runtime_format{line},
                as == WORD       ? load_be16(at)
                : as == LOW_BYTE ? at[1]
                                 : load_be32(at));
    }
}

int ata_probe(ata_device* dev, u8* identity) {
    const auto word = [identity](u32 n) { return identity + 2 * n; };
    if (const int result = ata_reset(dev))
        return fail(result, "%s: reset failed error %d\n", __func__, result);
    if (const int result = command_in("ata_identify", dev, ATA_IDENTIFY_DEVICE, 0, identity, 1))
        return fail(result, "%s: identify failed error %d\n", __func__, result);

    // Numbers arrive low byte first, but the first character of a text is in the high byte of its
    // word. One swap makes the numbers big-endian and puts the texts in reading order.
    for (u32 n = 0; n < SECTOR_BYTES / 2; ++n) store_be16(word(n), load_le16(word(n)));
    // The size comes low word first: 0x5678 and 0x1234 trade places so that load_be32 gives
    // 0x12345678.
    std::swap_ranges(word(LBA_SIZE), word(LBA_SIZE + 1), word(LBA_SIZE + 1));
    tidy(word(MODEL), MODEL_LENGTH);
    drop_leading_space(word(SERIAL), SERIAL_LENGTH);
    tidy(word(SERIAL), SERIAL_LENGTH);
    print_identity(identity);

    // A failed probe returns before this and leaves these fields as they were, though `identity`
    // may have been written.
    dev->sec_size = SECTOR_BYTES;
    dev->num_sec = load_be32(word(LBA_SIZE));
    dev->cylinders = load_be16(word(CYLINDERS));
    dev->heads = u8(load_be16(word(HEADS)));
    dev->sectors = u8(load_be16(word(SECTORS)));
    return 0;
}

// ---- Timing

static void report_timing(const char* name, u64 ticks, u32 count, const char* unit) {
    // On a 100 MHz bus, 250 ticks for one sector are 1000 clocks: n is 10^12, d is 10^8, and the
    // quotient 10000 ns. Multiplying first keeps the fraction that dividing early would lose.
    const u64 n = ticks * 4'000'000'000, d = u64(count) * bus_frequency;  // a tick is four clocks of the bus
    say(ERRORS, "n=%qu, d=%qu\n", n, d);
    say(ERRORS, "%s: %qu ns/%s (%qu ticks, %u counts)\n", name, quotient(n, d), unit, ticks, count);
}

void report_read_timing() { report_timing("read", read_timing.ticks, read_timing.count, "sector"); }

void report_insl_timing() {
    report_timing("insl", insl_timing.ticks, insl_timing.count, "word");
    // A sector is 128 of these four-byte words.
    report_timing("insl", insl_timing.ticks, insl_timing.count / (SECTOR_BYTES / 4), "sector");
}

}  // namespace mv::local_ata

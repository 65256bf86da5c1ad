// The older way to a CompactFlash card: one that is wired to a window of the local bus, polled and moved word
// by word. This board has no such card and nothing calls it. There is no lock: one thread uses it.
#pragma once
#include "lib/util/types.h"
#include "zyk/kprintf.h"

namespace mv::local_ata {

constexpr u32 SECTOR_BYTES = 512;

struct ata_device {
    u32 sec_size = 0, num_sec = 0;  // size and geometry are known after ata_probe
    u16 cylinders = 0;
    u8 heads = 0, sectors = 0;
    u32 unused[3] = {};
    u32 cmd_base = 0, ctl_base = 2048;  // command block and control block, in registers
};

// A result is the status register << 8, with the error register below it when the status has ERR.
enum : int { ERR = 0x100, DRQ = 0x800, BSY = 0x8000, TIMEOUT = -1, BAD_REGISTERS = -2 };

// These return 0 or the result that ended them.
int ata_reset(const ata_device* dev);
int ata_probe(ata_device* dev, u8* identity);  // leaves a sector of big-endian words and texts there
int ata_read(const ata_device* dev, u32 lba, void* buffer, u32 count);
int ata_write(const ata_device* dev, u32 lba, const void* buffer, u32 count);

// ---- The steps of a command
int ata_wait(const ata_device* dev, u8 mask, u8 value, u32 ms);  // for these bits of the status
int ata_wait_intrq(const ata_device* dev, u32 ms);
int ata_command_lba(const ata_device* dev, u8 command, u32 drive, u32 lba, u32 count);
int ata_pio_data_in(const ata_device* dev, u8* buffer, u32 count);
int ata_pio_data_out(const ata_device* dev, const u8* buffer, u32 count);

// ---- What it tells the console
enum level : int { ERRORS = 0, PROGRESS = 1, REGISTERS = 4, TRACE = 5 };
extern int verbosity;  // the highest level that is printed

template <class... A>
void say(level l, format_text<A...> f, A... a) {
    if (verbosity >= l) kprintf(f, a...);
}

struct timing {
    u64 ticks;
    u32 count;
};
extern timing read_timing;  // counts sectors
extern timing insl_timing;  // counts the words of a 32-bit string input, which this bus does not have
void report_read_timing();
void report_insl_timing();

}  // namespace mv::local_ata

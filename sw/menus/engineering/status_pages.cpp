// What the card is, and what its hardware counts and measures.
#include <iterator>

#include "bsp/boot_env.h"
#include "bsp/spartan.h"
#include "lib/util/quotient.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/menus/engineering/pages.h"
#include "sw/menus/engineering/prompts.h"
#include "sw/sdi/data_ports.h"
#include "sw/sdi/fpga/fpga_capabilities.h"
#include "sw/sdi/fpga/temperatures.h"
#include "sw/sdi/reference/genlock.h"
#include "sw/sdi/tav_hardware.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- Versions

void version_show() {
    static constexpr const char* keys[] = {"PROD",    "ENET",    "MAC0",    "MAC1",    "UPGRADE",
                                           "BPS",     "BOOTVER", "BOOTREV", "BUSFREQ", "SN",
                                           "BRD",     "MODEL",   "BRDREV",  "BRDBLD",  "FRAME",
                                           "OPTIONS", "NPORTS",  "SFP0MAC", "SFP1MAC", "RUNTIMEZYK"};
    puts("7170 TAV FAMILY SOFTWARE");
    kprintf("Version: %s \nBuild: %u \nDate: %s\n", cardinfo_build_version(), cardinfo_build_number(),
            cardinfo_build_date());
    for (const char* key : keys)
        if (const char* value = boot_getenv(key)) kprintf("%s = %s\n", key, value);
}

static void print_characters(const char* label, u32 word) {
    kprintf("%s : %c%c%c%c\n", label, u8(word >> 24), u8(word >> 16), u8(word >> 8), u8(word));
}

void fpga_build_show() {
    const auto [date, time] = hw_get_fpga_build_date(0);
    puts("\n FPGA Build Info : ");
    kprintf("FPGA built from SVN revision: %u\n", hw_get_fpga_build_word(0));
    kprintf("FPGA build date:%u-%u-%u build time:%u:%u:%u\n", date[0], date[1], date[2], time[0], time[1],
            time[2]);
    kprintf("Spartan Version: %u\n", u16(spartan_read(0)));
    print_characters("Builder", hw_get_fpga_version_lo(0));
    print_characters("Build Server", hw_get_fpga_version_hi(0));
}

// ---- Signals

void genlock_status_show() {
    char standard[32];
    genlock_ref_standard_text(standard, sizeof standard);
    kprintf("Genlock Present  : %s\n", genlock_ref_present() ? "Yes" : "No");
    kprintf("Genlock Locked   : %s\n", genlock_is_locked() ? "Yes" : "No");
    kprintf("Genlock Standard : %s\n", standard);
    kprintf("Genlock Reference: %d\n", genlock_ref_select() + 1);
    for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out)
        kprintf("Output %d re-sync count : %d\n", out, hw_get_output_status(out));
}

void video_crc_show() {
    constexpr u32 CRC_ERRORS = 5;
    for (u32 input = 0; input < cardinfo_num_video_inputs(); ++input)
        kprintf("Input %02u : CRC Errors = %u\n", input, u16(fpga_read(hw_in_reg(input, CRC_ERRORS))));
}

// ---- The banks' memories

static void print_share(const char* label, u64 cycles) {
    constexpr u64 ALL_CYCLES = 250'000'000, WHOLE = 10'000;
    const u32 share = u32(cycles * WHOLE / ALL_CYCLES);
    kprintf("\tPercent %-12s= %u.%04u", label, u32(share / WHOLE), u32(share % WHOLE));
}

static void print_memory(u32 bank, u32 memory) {
    enum : u32 { FREE_CYCLES = 0x12, WRITE_REQUESTS, READ_REQUESTS, WRITE_TRANSFERS, READ_TRANSFERS };
    const auto count = [&](u32 r) { return u64(u32(fpga_read({bank, r + 5 * memory}))); };
    const u64 free = count(FREE_CYCLES), rq = count(READ_REQUESTS), wq = count(WRITE_REQUESTS);
    const u64 rt = count(READ_TRANSFERS), wt = count(WRITE_TRANSFERS);
    kprintf("\tSDRAM Bank %d\n", memory);
    kprintf("\tTotal req     = %llu  (read = %llu write = %llu)\n", rq + wq, rq, wq);
    kprintf("\tTotal trans   = %llu  (read = %llu write = %llu)\n", rt + wt, rt, wt);
    kprintf("\tAvg trans/req = %llu  (read = %llu write = %llu)\n", quotient(rt + wt, rq + wq),
            quotient(rt, rq), quotient(wt, wq));
    print_share("Used", rt + wt);
    putchar('\n');
    print_share("Available", free);
    kprintf(" %llu\n", free);
}

// Each flag has a bit for each of the arbiters.
static void print_arbiters(u32 word, u32 arbiters, const char* before_each) {
    static constexpr const char* flags[] = {
        "Write arbiter command overflow", "Write arbiter command underflow", "Write arbiter data overflow",
        "Write arbiter data underflow",   "Read arbiter overflow",           "Read arbiter underflow"};
    for (u32 arbiter = 0; arbiter < arbiters; ++arbiter) {
        kprintf("%s", before_each);
        for (u32 i = 0; i < std::size(flags); ++i)
            kprintf("%s %d\n ", flags[i], word >> (arbiter + i * arbiters) & 1);
    }
}

void sdram_performance_show() {
    constexpr u32 MEMORIES = 4, ARBITER_FLAGS = 15;
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) {
        kprintf("FPGA %d\n", bank);
        for (u32 memory = 0; memory < MEMORIES; ++memory) print_memory(bank, memory);
    }
    putchar('\n');
    const u32 word = u32(fpga_read({0, ARBITER_FLAGS}));
    print_arbiters(word, 2, "");
    print_arbiters(word, 4, "\n");
}

// ---- Data ports

static u64 bit_rate(u32 port, u32 counter) { return fpga_read(hw_port_reg(port, counter)) * 8; }

static void print_streams(u32 port, const char* direction, u32 first_counter, u32 streams) {
    putchar('\n');
    for (u32 stream = 0; stream < streams; ++stream)
        if (const u64 rate = bit_rate(port, first_counter + stream))
            kprintf("\t%s Stream %d\t= %llu\n", direction, stream, rate);
}

void xge_performance_show() {
    constexpr u32 SENDERS = 4, TX_STREAMS = 4, RX_STREAMS = 6;
    const u32 per_bank = cardinfo_data_ports_per_bank();
    for (u32 port = 0; port < per_bank * cardinfo_num_banks(); ++port) {
        const bool sends = port % per_bank < SENDERS;
        kprintf("Data Port %u%s\n", port_of_side(port), side_letter(port));
        if (sends) kprintf("\tTotal Tx     = %llu\n", bit_rate(port, TOTAL_TX_RATE));
        kprintf("\tTotal Rx     = %llu\n", bit_rate(port, TOTAL_RX_RATE));
        print_streams(port, "TX", STREAM_TX_RATE, sends ? TX_STREAMS : 0);
        print_streams(port, "RX", STREAM_RX_RATE, RX_STREAMS);
    }
}

// ---- Temperatures

void temperatures_show() {
    puts("Device                  | Measurment | Temperature");
    puts("--------------------------------------------------");
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank)
        kprintf("FPGA[%u]                  Junction     %3d C\n", bank, hw_get_fpga_temperature(bank));
    kprintf("Sensor (u63) - CPU       Ambient      %3d C\n", hw_get_temp_u63());
    kprintf("Sensor (u88) - Top-Rear  Ambient      %3d C\n", hw_get_temp_u88());
    kprintf("Sensor (u40) - Mid-Rear  Ambient      %3d C\n", hw_get_temp_u40());
}

void temperatures_measure() {
    const PollingPause pause;
    hw_read_temp_u63();
    hw_read_temp_u88();
    hw_read_temp_u40();
    temperatures_show();
}

}  // namespace mv

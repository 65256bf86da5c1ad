#include "sw/sdi/interlinks.h"

#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

enum : u32 { TOP, BOT };  // the banks, as the console calls them
static constexpr const char* bank_names[] = {"TOP", "BOT"};

struct link_kind {
    const char *name, *align_name;
    bool numbered;       // there can be several
    u32 status, errors;  // registers; bit i of the status: link i is aligned
};
// clang-format off
static constexpr link_kind kinds[] = {
    {"REG", "REG", false,  17, 180},
    {"SC",  "VID", true,   16, 182},
    {"TS",  "TS",  true,   38, 181},
    {"AUD", "AUD", false, 225, 226},
};
// clang-format on
enum : u32 { REGISTERS, VIDEO, STREAMS, AUDIO };

static u32 read(u32 bank, u32 reg) { return u32(fpga_read({bank, reg})); }

static void print_status() {
    for (const link_kind& kind : kinds)
        for (const u32 bank : {BOT, TOP})
            kprintf(" %-3s Link %s Status : %04x\n", kind.name, bank_names[bank], read(bank, kind.status));
}
static void print_errors() {
    for (const link_kind& kind : kinds)
        for (const u32 bank : {TOP, BOT})
            kprintf("%-3s Link %s Error  : %04x\n", kind.name, bank_names[bank], read(bank, kind.errors));
}

// ---- Alignment

static void print_link(const char* text, u32 bank, const link_kind& kind, u32 link) {
    kprintf("%s %s %s Link", text, bank_names[bank], kind.align_name);
    if (kind.numbered) kprintf(" %d", link);
    puts("");
}

static void align_link(u32 bank, const link_kind& kind, u32 link, u32 request_bit) {
    constexpr u32 REQUEST = 53, TRIES = 100;
    for (u32 tries = 0; !(read(bank, kind.status) >> link & 1); ++tries) {
        if (tries == TRIES) return print_link("not aligned:", bank, kind, link);
        print_link("re-aligning", bank, kind, link);
        fpga_write({bank, REQUEST}, u64(1) << request_bit);
        sleep_ms(5);
        fpga_write({bank, REQUEST}, 0);
        sleep_ms(5);
    }
}

static void align_links(u32 kind, u32 count, u32 first_request_bit) {
    for (const u32 bank : {BOT, TOP})
        for (u32 link = 0; link < count; ++link)
            align_link(bank, kinds[kind], link, first_request_bit + link);
}

static void switch_links_on() {
    static constexpr struct {
        u32 reg, value, first, second;
    } writes[] = {{50, 0xFFF, BOT, TOP}, {52, 0xF, TOP, BOT}, {51, 1, TOP, BOT}, {98, 1, TOP, BOT}};
    for (const auto& w : writes) {
        fpga_write({w.first, w.reg}, w.value);
        fpga_write({w.second, w.reg}, w.value);
    }
}

void hw_check_interlinks() {
    if (cardinfo_num_banks() < 2) return;
    hw_interlink_pulse();
    sleep_ms(5);
    print_status();
    const u32 videos = cardinfo_scalers_per_bank();
    const u32 streams = cardinfo_num_data_ports()
                            ? (cardinfo_num_video_outputs() + cardinfo_num_encoders()) / cardinfo_num_banks()
                            : 0;
    align_links(REGISTERS, 1, videos);
    align_links(VIDEO, videos, 0);
    align_links(STREAMS, streams, videos + 1);
    align_links(AUDIO, 1, videos + 2);
    print_status();
    print_errors();
    for (const u32 bank : {BOT, TOP}) hw_interlink_reset_pulse(bank);
    for (const u32 bank : {BOT, TOP}) fpga_write({bank, 53}, 0);
    sleep_ms(10);
    switch_links_on();
}

u32 hw_num_interlink_channels() {
    return cardinfo_scalers_per_bank() + cardinfo_num_encoders() / cardinfo_num_banks() + 2;
}

// ---- Resets

void hw_interlink_reset_pulse(u32 bank) {
    static constexpr struct { u32 reg, links; } resets[] = {{58, 0xFF}, {56, 1}, {57, 0xF}, {99, 1}};
    for (const auto& r : resets) fpga_write({bank, r.reg}, r.links);
    for (const auto& r : resets) fpga_write({bank, r.reg}, 0);
}

enum : u32 { INTERLINK_MODULE = 0x22, RECEIVER_RESET = 0x42, RESET = 0x85 };  // behind the indirect port

void hw_interlink_rx_reset() {
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank)
        hw_indirect_write(bank, INTERLINK_MODULE, RECEIVER_RESET, 2);
}

void hw_interlink_pulse() {
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank)
        for (const u32 level : {1, 0}) hw_indirect_write(bank, INTERLINK_MODULE, RESET, level);
}

}  // namespace mv

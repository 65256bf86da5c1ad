#include "sw/sdi/tav_hardware.h"

#include <assert.h>

#include "bsp/spartan.h"
#include "lib/output/output_calls.h"
#include "lib/util/number.h"
#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "sw/sdi/interlinks.h"
#include "sw/sdi/tav_xcvr_reconfig.h"
#include "sw/standards/raster_std.h"
#include "zyk/clock.h"
#include "zyk/kprintf.h"

namespace mv {

enum output_register : u32 {
    STATUS = 2,
    FIELD = 3,
    CLOCK_FAMILY = 0x11,
    GENLOCK_MODE = 0x12,
    OSD_PAGE = 0x1b,
    LINE_LENGTH = 0x1c,
    LINE_RANGE = 0x1d,  // the first active line, and the one after the last
};
static void write(u32 out, u32 reg, u64 value) { fpga_write(hw_out_reg(out, reg), value); }
static u32 read(u32 out, u32 reg) { return u32(fpga_read(hw_out_reg(out, reg))); }

// ---- Start

void hw_init() {
    hw_osd_init();
    hw_xcvr_init();
    puts("interlink");
    if (cardinfo_num_banks() > 1) hw_check_interlinks();
}

void hw_osd_init() {
    constexpr u32 FIRST_PAGE = 72, PAGES = 4, MAX_OUT_SDRAM_PAGES = 128;
    for (u32 out = 0; out < cardinfo_num_video_outputs(); ++out) {
        const u32 wpage = FIRST_PAGE + PAGES * hw_out_idx_from_out(out);
        assert(wpage < MAX_OUT_SDRAM_PAGES);
        write(out, OSD_PAGE, wpage << 24);
        write(out, LINE_LENGTH, 0x500);
        write(out, LINE_RANGE, 26 << 16 | 746);
    }
}

void hw_xcvr_init() {
    TavXcvrReconfig& transceivers = TavXcvrReconfig_instance();
    transceivers.init(cardinfo_inputs_per_bank());
    for (u32 port = 0; port < cardinfo_num_data_ports(); ++port) transceivers.setXgeRxEq(port, 10, 4);
}

// ---- Registers

void hw_set_output_raster(u32 out) {
    const RasterStd& raster = raster_std_entry(display_output_standard(out));
    const u32 start = output_v_act_start(out, 0);
    write(out, LINE_LENGTH, (raster.aspl + 15) / 16 - 1);
    write(out, LINE_RANGE, start << 16 | (start + raster.alpf[0]));
}
void hw_set_output_reg1a(u32 out, bool on) { write(out, 0x1a, on); }
void hw_set_output_genlock(u32 out, bool resync) {
    fpga_write_all(OUT_REGS | hw_out_idx_from_out(out) << OUT_SHIFT | GENLOCK_MODE, resync ? 3 : 1);
}
void hw_set_output_timing_words(u32 out, u32, u32 c, u32 h0, u32 l0, u32 h1, u32 l1, u32 h2, u32 l2, u32 h3,
                                u32 l3) {
    const u32 words[] = {h0 << 16 | l0, h1 << 16 | l1, h2 << 16 | l2, h3 << 16 | l3};
    for (u32 i = 0; i < 4; ++i) write(out, 0x0b + i, words[i]);
    fpga_write({hw_out_to_bank(out), 0}, c & 0xFF);
}
u32 hw_get_output_field_bit(u32 out) { return read(out, FIELD) & 1; }
u32 hw_get_output_status(u32 out) { return read(out, STATUS); }

// ---- Interrupts. Bit t of a bank's registers is output t of that bank; bit 32 + t enables it.

enum : u32 { INTERRUPT_CONTROL = 1, INTERRUPT_PENDING = 2 };
static u64 enabled_interrupts[MAX_BANKS];  // as last written

static void enable(u32 out, bool on) {
    const u32 bank = hw_out_to_bank(out);
    set_field(enabled_interrupts[bank], 32 + hw_out_idx_from_out(out), 1, on);
    fpga_write({bank, INTERRUPT_CONTROL}, enabled_interrupts[bank]);
}
void hw_enable_output_interrupt(u32 out) { enable(out, true); }
void hw_disable_output_interrupt(u32 out) { enable(out, false); }

u32 hw_get_output_interrupt(u32 out) {
    return fpga_read({hw_out_to_bank(out), INTERRUPT_PENDING}) >> hw_out_idx_from_out(out) & 1;
}
static u32 bank_outputs() { return (1u << cardinfo_outputs_per_bank()) - 1; }
bool hw_get_output_interrupt_src() {
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank)
        if (~fpga_read({bank, INTERRUPT_PENDING}) & bank_outputs()) return false;
    return true;
}

static void acknowledge(u32 bank, u32 bits) {
    assert(bank < MAX_BANKS);
    fpga_write({bank, INTERRUPT_CONTROL}, enabled_interrupts[bank] | bits);
    fpga_write({bank, INTERRUPT_CONTROL}, enabled_interrupts[bank]);
}
void hw_ack_output_interrupt(u32 out) { acknowledge(hw_out_to_bank(out), 1u << hw_out_idx_from_out(out)); }
void hw_ack_bank_output_interrupts(u32 bank) { acknowledge(bank, bank_outputs()); }

// ---- Clocks and transceivers

constexpr u32 TRANSCEIVER_RESET = 54;

static void reset_clocks(bool reset) {
    constexpr u32 CLOCK_CHANGE = 5;
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) {
        fpga_write({bank, CLOCK_CHANGE}, u64(reset) << 32);
        fpga_write({bank, TRANSCEIVER_RESET}, reset ? 3 : 0);
    }
}

void hw_set_output_clock_mode(u32 mode) {
    spartan_write(17, mode ? 15 : 11);
    spartan_write(56, mode);
    sleep_ms(500);
    reset_clocks(true);
    sleep_ms(1);
    reset_clocks(false);
    const u32 outputs = cardinfo_num_video_outputs();
    for (u32 out = 0; out < outputs; ++out) hw_reset_output_xcvr(out);
    for (u32 out = 0; out < outputs; ++out)
        fpga_write_all(OUT_REGS | out << OUT_SHIFT | CLOCK_FAMILY, mode == 0);
}

// Unlike their registers, the transceivers of the outputs fill one bank after the other.
void hw_reset_output_xcvr(u32 out) {
    assert(out < MAX_VID_OUTPUTS);
    const u32 per_bank = max(cardinfo_outputs_per_bank(), 1u), bank = out / per_bank;
    fpga_write({bank, TRANSCEIVER_RESET}, 1u << out % per_bank);
    fpga_write({bank, TRANSCEIVER_RESET}, 0);
    TavXcvrReconfig_instance().resetChannel(out);
    sleep_ms(1);
}

}  // namespace mv

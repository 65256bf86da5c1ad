#include "sw/sdi/visin/scalers.h"

#include "libvisout/areas/asid_lookup.h"
#include "sw/sdi/visin/registers.h"
#include "sw/sdi/visin_hardware.h"
#include "zyk/kprintf.h"

namespace mv::visin {

enum : u32 { INTERRUPT_CONTROL = 2, INTERRUPTS_PENDING = 3 };  // of a bank

static u32 in_bank(u32 scaler) { return scaler - visinit_bank_first_scaler(visinit_scaler_to_bank(scaler)); }

// ---- Interrupts

void hw_enable_scaler_interrupts(u32 bank) {
    u64& enabled = visin_scaler_interrupts(bank);
    enabled |= ((u64(1) << visinit_scalers_per_bank()) - 1) << 32;
    fpga_write({bank, INTERRUPT_CONTROL}, enabled);
}

bool hw_get_scaler_interrupt(u32 scaler) {
    assert(scaler < MAX_SCALERS);
    return bits(fpga_read({visinit_scaler_to_bank(scaler), INTERRUPTS_PENDING}), in_bank(scaler), 1);
}

static void acknowledge(u32 scaler) {
    const u32 bank = visinit_scaler_to_bank(scaler);
    fpga_write({bank, INTERRUPT_CONTROL}, visin_scaler_interrupts(bank) | 1u << in_bank(scaler));
    fpga_write({bank, INTERRUPT_CONTROL}, visin_scaler_interrupts(bank));
}

void hw_ack_scaler_interrupt(u32 scaler) {
    assert(scaler < MAX_SCALERS);
    acknowledge(scaler);
    if (!hw_get_scaler_interrupt(scaler)) return;
    kprintf("sc %d interrupt not cleared\n", scaler);
    acknowledge(scaler);
}

// ---- Registers

static void write(hw_reg block, u32 r, u32 value) { fpga_write({block.bank, block.index | r}, value); }

// The two kinds of block count the bursts of a line differently.
static void write_model_register(hw_reg block, u32 reg, u32 value, u32 last_burst) {
    enum : u32 { MODEL_WIDTHS = 1, MODEL_HEIGHTS = 2, MODEL_FIRST_PLAIN = 13, MODEL_LAST_PLAIN = 19 };
    enum : u32 { WIDTHS = 0, HEIGHTS = 1, FIRST_PLAIN = 2, LAST_BURST = 0x0C, HEIGHTS_AGAIN = 0x16 };
    if (reg == MODEL_WIDTHS) {
        write(block, WIDTHS, value);
        write(block, LAST_BURST, last_burst);
    } else if (reg == MODEL_HEIGHTS) {
        write(block, HEIGHTS, value);
        write(block, HEIGHTS_AGAIN, value);
    } else if (reg >= MODEL_FIRST_PLAIN && reg <= MODEL_LAST_PLAIN) {
        write(block, reg - MODEL_FIRST_PLAIN + FIRST_PLAIN, value);
    }
}

static hw_reg scaler_block(u32 scaler) {
    assert(scaler < visinit_num_scalers());
    const u32 bank = visinit_scaler_to_bank(scaler);
    assert(bank < visinit_num_banks());
    return {bank, SCALER_REGS | in_bank(scaler) << SCALER_SHIFT};
}

void hw_simp_intsc_write(u32 scaler, u32 reg, u32 value) {
    assert(scaler < visinit_num_inputs());
    write_model_register(hw_in_page_reg(scaler, 0), reg, value, bits(value, 11, 11) / 32);
}

void hw_intsc_write(u32 scaler, u32 reg, u32 value) {
    write_model_register(scaler_block(scaler), reg, value, (bits(value, 11, 12) + 31) / 32 - 1);
}

void hw_scaler_start(u32 scaler, u32 a, u32, u32, u32, u32, u32 lsid, bool skip_asid, bool) {
    constexpr u32 LAST_ASID = 124;
    const hw_reg block = scaler_block(scaler);
    const u32 asid = skip_asid ? 0 : u32(asid_of_lsid(u16(lsid)));
    if (asid > LAST_ASID) return;
    puts("DEBUG!!!!!!!!");
    write(block, 0x0A, 0);
    write(block, 0x0B, asid << 25);
    write(block, 0x09, a);
    write(block, 0x1E, 0);
}

}  // namespace mv::visin

// The FPGA banks and their 64-bit registers. A register is a bank and an index, and the functions named after
// a unit find it. What is not there (a bank without a window, a unit that the card doesn't have) reads 0 and
// drops what is written.
//     fpga_write(hw_out_reg(output, 0x1b), u64(page) << 24);
//     const u32 pending = u32(fpga_read({bank, 4}));
#pragma once
#include "lib/util/lock_scope.h"
#include "lib/util/types.h"

namespace mv {

enum : u32 {
    MAX_FPGAS = 2,
    MAX_BANKS = 2,
    MAX_VID_OUTPUTS = 4,
    MAX_VID_INPUTS = 36,
    MAX_XGE_PORTS = 32,
    MAX_J2K_ENCODERS = 2,
};

constexpr u32 WINDOW_REGISTERS = 0x40000;  // of a bank
struct hw_reg {
    u32 bank, index;
};
bool fpga_has(hw_reg r);  // it lies in the window of a bank
u64 fpga_read(hw_reg r);
void fpga_write(hw_reg r, u64 value);
void fpga_write_all(u32 index, u64 value);  // on each bank

// ---- Which register is r of a unit, by the card's number of the unit
u32 hw_out_to_bank(u32 out);
u32 hw_out_idx_from_out(u32 out);  // the output's block in its bank
hw_reg hw_out_reg(u32 out, u32 r);
hw_reg hw_in_reg(u32 input, u32 r);
hw_reg hw_in_page_reg(u32 input, u32 r);  // page registers and the input's own scaler
hw_reg hw_port_reg(u32 data_port, u32 r);
hw_reg hw_enc_reg(u32 encoder, u32 r);

// Where the blocks of a bank's units begin, and the size of one as a power of two.
enum : u32 {
    OUT_REGS = 0x8000,
    IN_REGS = 0x10000,
    PORT_REGS = 0x20000,
    ENC_REGS = 0x28000,
    IN_PAGE_REGS = 0x38000
};
enum : u32 { OUT_SHIFT = 14, IN_SHIFT = 10, PORT_SHIFT = 11, ENC_SHIFT = 12 };

// ---- 32-bit registers of the sub-modules inside an FPGA: one port a bank, which the hardware mutex guards
void hw_indirect_write(u32 bank, u32 base, u32 offset, u32 data);
u32 hw_indirect_read(u32 bank, u32 base, u32 offset);
void hw_lock();  // for other ports that take several registers; not recursive
void hw_unlock();
using hw_guard = LockScope<hw_lock, hw_unlock>;
// Gives such a port a command and waits while bit 0 of its other register is set. False: it stayed so.
bool hw_port_command(u32 bank, u32 command_index, u32 busy_index, u64 command);

}  // namespace mv

/*
 * Turns a bank and an index into an address and does the 64-bit access there. Start-up code stores
 * each bank's window first; address_of then checks bank, window and index in one place, so reads
 * and writes need no checks of their own. The unit functions compute bank and index from the
 * card's counts in cardinfo and give NOWHERE for a missing unit. Sub-module registers go through
 * one port a bank, with the whole exchange under the hardware mutex.
 */
#include "sw/fpga_reg_if.h"

#include <assert.h>

#include "sw/cardinfo.h"
#include "sw/fpga_windows.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The windows

enum : u32 { REGISTER_BAR = 0x10, BUFFER_BAR = 0x18 };

struct fpga_windows {
    fpga_reg_t space;
    u32 buffer;
    PCI::tag_t tag = PCI::NO_TAG;
};
static fpga_windows windows[MAX_FPGAS];

static fpga_windows& windows_of(u32 fpga) {
    assert(fpga < MAX_FPGAS);
    return windows[fpga];
}

void FPGA::map_space(u32 fpga, fpga_reg_t space) { windows_of(fpga).space = space; }
void FPGA::map_buffer(u32 fpga, u32 buffer) { windows_of(fpga).buffer = buffer; }
void FPGA::set_tag(u32 fpga, PCI::tag_t tag) { windows_of(fpga).tag = tag; }

mm_paddr_t FPGA::get_page_local(u32 fpga, u32 page) {
    // Widening page before the multiplication keeps pages from 0x100000 on from overflowing 32
    // bits.
    return pci_bar_local_address(windows_of(fpga).tag, BUFFER_BAR) + u64(page) * 4096;
}
mm_paddr_t FPGA::get_reg_local(u32 fpga) { return pci_bar_local_address(windows_of(fpga).tag, REGISTER_BAR); }

bool FPGA::check_space(u32 fpga) {
    const u32 address = windows_of(fpga).space;
    kprintf("Address fpga_reg[%u] = 0x%X\n", fpga, address);
    return address != 0;
}
bool FPGA::check_buffer(u32 fpga) {
    const u32 address = windows_of(fpga).buffer;
    kprintf("Address fpga_buffer[%u] = 0x%X\n", fpga, address);
    return address != 0;
}

// ---- Registers

static u32 address_of(hw_reg r) {  // 0: there is no such register
    // The bank is checked before it indexes windows. Registers are 8 bytes apart, so index 4 lies
    // 32 bytes into the window.
    const bool exists = r.bank < MAX_FPGAS && windows[r.bank].space && r.index < WINDOW_REGISTERS;
    return exists ? windows[r.bank].space + 8 * r.index : 0;
}

bool fpga_has(hw_reg r) { return address_of(r) != 0; }

u64 fpga_read(hw_reg r) {
    const u32 address = address_of(r);
    return address ? io_read64(address) : 0;
}

void fpga_write(hw_reg r, u64 value) {
    const u32 address = address_of(r);
    if (address) io_write64(address, value);
}
void fpga_write_all(u32 index, u64 value) {
    for (u32 bank = 0; bank < cardinfo_num_banks(); ++bank) fpga_write({bank, index}, value);
}

// ---- Units

constexpr hw_reg NOWHERE = {MAX_BANKS, 0};

u32 hw_out_to_bank(u32 out) {
    assert(out < MAX_VID_OUTPUTS);
    return out % cardinfo_num_banks();
}
u32 hw_out_idx_from_out(u32 out) {
    assert(out < MAX_VID_OUTPUTS);
    return out / cardinfo_num_banks();
}
// Outputs take turns on the banks; all other units fill one bank after the other.
hw_reg hw_out_reg(u32 out, u32 r) {
    // With two banks, output 3 is block 1 of bank 1: 0x8000 | 1 << 14 | r gives 0xC000 | r.
    const hw_reg found = {hw_out_to_bank(out), OUT_REGS | hw_out_idx_from_out(out) << OUT_SHIFT | r};
    return out < cardinfo_num_video_outputs() ? found : NOWHERE;
}

static hw_reg unit_reg(u32 unit, u32 units, u32 per_bank, u32 shift, u32 first_units_reg) {
    // The test of per_bank also prevents a division by zero. With 16 inputs a bank, input 20 is
    // number 4 of bank 1, and its registers start at 0x10000 | 4 << 10 = 0x11000.
    if (unit >= units || !per_bank) return NOWHERE;
    return {unit / per_bank, first_units_reg | unit % per_bank << shift};
}
hw_reg hw_in_reg(u32 input, u32 r) {
    return unit_reg(input, cardinfo_num_video_inputs(), cardinfo_inputs_per_bank(), IN_SHIFT, IN_REGS | r);
}
hw_reg hw_in_page_reg(u32 input, u32 r) {
    return unit_reg(input, cardinfo_num_video_inputs(), cardinfo_inputs_per_bank(), IN_SHIFT,
                    IN_PAGE_REGS | r);
}
hw_reg hw_port_reg(u32 data_port, u32 r) {
    return unit_reg(data_port, cardinfo_num_data_ports(), cardinfo_data_ports_per_bank(), PORT_SHIFT,
                    PORT_REGS | r);
}
hw_reg hw_enc_reg(u32 encoder, u32 r) {
    const u32 encoders = cardinfo_num_encoders();
    return unit_reg(encoder, encoders, encoders / cardinfo_num_banks(), ENC_SHIFT, ENC_REGS | r);
}

// ---- The port to the sub-modules

enum : u32 { INDIRECT_RESULT = 13, INDIRECT_BUSY = 14, INDIRECT_DATA = 29, INDIRECT_COMMAND = 30 };
constexpr u64 INDIRECT_WRITE = u64(1) << 62, INDIRECT_READ = u64(1) << 63;

static kmutex_t* hardware_mutex() {
    static ready_mutex mutex;
    return &mutex;
}
void hw_lock() { mutex_lock(hardware_mutex()); }
void hw_unlock() { mutex_unlock(hardware_mutex()); }

// Takes no lock, so callers hold the hardware mutex themselves. A bank without a window reads 0,
// which counts as done at once.
bool hw_port_command(u32 bank, u32 command_index, u32 busy_index, u64 command) {
    fpga_write({bank, command_index}, command);
    for (u32 round = 0; round < 10'000; ++round) {
        if (!(fpga_read({bank, busy_index}) & 1)) return true;
        cpu_relax();
    }
    kprintf("FPGA[%u]: indirect access 0x%qx does not end\n", bank, command);
    return false;
}
static bool indirect_command(u32 bank, u64 command) {
    return hw_port_command(bank, INDIRECT_COMMAND, INDIRECT_BUSY, command);
}

void hw_indirect_write(u32 bank, u32 base, u32 offset, u32 data) {
    const mutex_guard guard(hardware_mutex());
    // Data goes first, since the command starts the write. An offset of 0x10000 or more would run
    // into the bits of base.
    fpga_write({bank, INDIRECT_DATA}, data);
    indirect_command(bank, INDIRECT_WRITE | u64(base) << 16 | offset);
}

u32 hw_indirect_read(u32 bank, u32 base, u32 offset) {
    const mutex_guard guard(hardware_mutex());
    return indirect_command(bank, INDIRECT_READ | u64(base) << 16 | offset)
               ? u32(fpga_read({bank, INDIRECT_RESULT}))
               : 0;
}

}  // namespace mv

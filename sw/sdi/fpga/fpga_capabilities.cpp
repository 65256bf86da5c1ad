#include "sw/sdi/fpga/fpga_capabilities.h"

#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "zyk/kprintf.h"

namespace mv {

// All banks have the same design: the first one speaks for them.
static u32 on_all_banks(u32 reg) { return u32(fpga_read({0, reg})) * cardinfo_num_banks(); }
u32 hw_fpga_num_inputs() { return on_all_banks(9); }
u32 hw_fpga_num_scalers() { return on_all_banks(10); }
u32 hw_fpga_num_outputs() { return on_all_banks(11); }
u32 hw_fpga_num_data_ports() { return on_all_banks(222); }
u32 hw_fpga_num_encoders() { return on_all_banks(221); }

constexpr u32 TYPE_MAGIC = 0xFACE;
static constexpr struct { u32 a, b; } expected_type = {5, 1};

static u32 type_register(u32 fpga) { return u32(fpga_read({fpga, 279})); }
u32 hw_fpga_type_a(u32 fpga) { return type_register(fpga) & 0xFF; }
u32 hw_fpga_type_b(u32 fpga) { return type_register(fpga) >> 8 & 0xFF; }
u32 hw_fpga_type_magic(u32 fpga) { return type_register(fpga) >> 16; }

static bool accepted(u32 fpga) {
    const u32 a = hw_fpga_type_a(fpga), b = hw_fpga_type_b(fpga);
    if (a == 0 && b == 0) {
        kprintf("FPGA_TYPE: FPGA %u is of null type!\n", fpga);
        return true;
    }
    return a == expected_type.a && b == expected_type.b;
}

bool fpga_type_check() {
    const u32 banks = cardinfo_num_banks();
    for (u32 f = 0; f < banks; ++f)
        if (hw_fpga_type_magic(f) != TYPE_MAGIC) {
            kprintf("FPGA_TYPE: FPGA %u type register not found!\n", f);
            return false;
        }
    for (u32 f = 0; f < banks; ++f)
        kprintf("FPGA_TYPE: FPGA %u type read back as <%u, %u>.\n", f, hw_fpga_type_a(f), hw_fpga_type_b(f));
    bool all = true;
    for (u32 f = 0; f < banks; ++f) all &= accepted(f);
    return all;
}

u32 hw_get_fpga_build_word(u32 bank) { return u32(fpga_read({bank, 1})); }

fpga_build_date hw_get_fpga_build_date(u32 bank) {
    const u64 word = fpga_read({bank, 227});
    auto field = [word](u32 shift, u32 bits) { return u32(word >> shift) & ((1u << bits) - 1); };
    return {{field(0, 12), field(12, 6), field(18, 6)}, {field(24, 6), field(30, 6), field(36, 6)}};
}

u32 hw_get_fpga_version_lo(u32 bank) { return u32(fpga_read({bank, 228})); }
u32 hw_get_fpga_version_hi(u32 bank) { return u32(fpga_read({bank, 228}) >> 32); }

}  // namespace mv

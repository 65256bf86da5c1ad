#include "sw/sdi/visin/ancillary.h"

#include "lib/util/number.h"
#include "sw/sdi/visin/registers.h"
#include "sw/sdi/visin_hardware.h"

namespace mv {
namespace {
enum Read : u32 { VBI_FIFO = 0x1B, PRESENT = 0x1C, SD_WORDS = 0x1D };
enum Written : u32 { DID_FILTER = 0x1F, SDID_FILTER = 0x20, TELETEXT_PAGE = 0x22 };
}  // namespace

void hw_set_input_reg22(u32 src, u32 value) { fpga_write(hw_in_reg(src, TELETEXT_PAGE), value & 0x3FF); }

namespace visin {

bool hw_is_vitc_present(u32 src) { return bits(fpga_read(reg_in_bank_of(src, PRESENT)), 0, 1); }
bool hw_is_cc_present(u32 src) { return bits(fpga_read(reg_in_bank_of(src, PRESENT)), 1, 1); }

bool hw_dma_read_ancillary_sd(u32 src, u32* words, u32 count) {
    return read_24_bit_words(reg_of(src, SD_WORDS), words, count);
}

u32 hw_read_vbi_fifo(u32 src) { return u32(fpga_read(hw_in_reg(src, VBI_FIFO))); }

void hw_set_anc_did_filter(s32 did, s32 sdid, u32 slot) {
    if (slot >= ANC_FILTER_SLOTS) return;
    for (u32 src = 0; src < visinit_num_video_inputs(); ++src) {
        auto& [dids, sdids] = visin_state(src).filters;
        set_field(dids, 8 * slot, 8, u8(did));
        set_field(sdids, 8 * slot, 8, u8(sdid));
        fpga_write(reg_of(src, DID_FILTER), dids);
        fpga_write(reg_of(src, SDID_FILTER), sdids);
    }
}

}  // namespace visin
}  // namespace mv

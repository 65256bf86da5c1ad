#include "sw/sdi/visin/picture.h"

#include "lib/util/number.h"
#include "sw/sdi/visin/registers.h"
#include "sw/sdi/visin_hardware.h"

namespace mv::visin {
namespace {
enum Read : u32 { RESULTS = 0x12, STATISTICS_A = 0x18, STATISTICS_B = 0x19 };
enum Written : u32 { WINDOW = 0x13, NOISE = 0x14, TOLERANCES = 0x15, MACROBLOCK_THRESHOLD = 0x1B };
}  // namespace

bool hw_is_video_frozen(u32 src) { return bits(fpga_read(reg_of(src, RESULTS)), 2, 1); }
bool hw_is_video_black(u32 src) { return bits(fpga_read(reg_of(src, RESULTS)), 3, 1); }

static void set_window_line(u32 src, u32 shift, u32 line) {
    u64& window = visin_state(src).window;
    set_field(window, shift, 10, line);
    fpga_write(hw_in_reg(src, WINDOW), window);
}
void hw_set_frzblk_field_lo(u32 src, u32 line) { set_window_line(src, 0, line); }
void hw_set_frzblk_field_hi(u32 src, u32 line) { set_window_line(src, 10, line); }

void hw_set_frzblk_noise_threshold(u32 src, u32 threshold) {
    fpga_write(reg_of(src, NOISE), threshold & 0xFFFF);
}
void hw_set_frzblk_nomo_black_tolerance(u32 src, u32 nomotol, u32 blacktol) {
    fpga_write(reg_of(src, TOLERANCES), (nomotol & 0xFFF) | (blacktol & 0xFFF) << 12);
}

void hw_set_macroblk_src_thresh(u32 src, u32 threshold, u32 selector) {
    fpga_write(reg_of(src, MACROBLOCK_THRESHOLD), (threshold & 0x3FFFFF) | (selector & 1) << 22);
}

static u32 statistic(u32 src, Read reg, u32 place) {
    return bits(fpga_read(reg_in_bank_of(src, reg)), 21 * place, 21);
}
u32 hw_get_macroblk_qxl(u32 src) { return statistic(src, STATISTICS_A, 0); }
u32 hw_get_macroblk_qxs(u32 src) { return statistic(src, STATISTICS_A, 1); }
u32 hw_get_macroblk_qhvsl(u32 src) { return statistic(src, STATISTICS_A, 2); }
u32 hw_get_macroblk_qhvss(u32 src) { return statistic(src, STATISTICS_B, 0); }
u32 hw_get_macroblk_total(u32 src) { return statistic(src, STATISTICS_B, 1); }
u32 hw_get_macroblk_flat(u32 src) { return statistic(src, STATISTICS_B, 2); }

}  // namespace mv::visin

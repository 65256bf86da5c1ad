#include "sw/sources/vidcfg.h"

#include <assert.h>

#include "sw/fpga_reg_if.h"
#include "zyk/kmutex.h"

namespace mv {
namespace {

struct vidcfg_t {
    visin::rasstd_t standard, valid_standard;
    u32 read_page, word_a, word_b;
    bool parity, flag_c;
};
vidcfg_t records[MAX_VID_INPUTS];
kmutex_t mutex;

vidcfg_t& vidcfg(u32 src) {
    assert(src < MAX_VID_INPUTS);
    return records[src];
}

}  // namespace

void vidcfg_init(u32 inputs) {
    mutex_init(&mutex);
    for (u32 src = 0; src < inputs; ++src) vidcfg(src) = {};
}

u32 vidcfg_max_inputs() { return MAX_VID_INPUTS; }
void vidcfg_lock() { mutex_lock(&mutex); }
void vidcfg_unlock() { mutex_unlock(&mutex); }

void vidcfg_set_raster_standard(u32 src, visin::rasstd_t standard) { vidcfg(src).standard = standard; }
visin::rasstd_t vidcfg_get_raster_standard(u32 src) { return vidcfg(src).standard; }
void vidcfg_set_valid_raster_standard(u32 src, visin::rasstd_t standard) {
    vidcfg(src).valid_standard = standard;
}
visin::rasstd_t vidcfg_get_valid_raster_standard(u32 src) { return vidcfg(src).valid_standard; }
void vidcfg_set_read_page(u32 src, u32 page) { vidcfg(src).read_page = page; }
u32 vidcfg_get_read_page(u32 src) { return vidcfg(src).read_page; }
void vidcfg_set_repeat(u32 src, bool parity) { vidcfg(src).parity = parity; }
bool vidcfg_get_repeat(u32 src) { return vidcfg(src).parity; }

void vidcfg_set_word_a(u32 src, u32 value) { vidcfg(src).word_a = value; }
u32 vidcfg_get_word_a(u32 src) { return vidcfg(src).word_a; }
void vidcfg_set_word_b(u32 src, u32 value) { vidcfg(src).word_b = value; }
u32 vidcfg_get_word_b(u32 src) { return vidcfg(src).word_b; }
void vidcfg_set_flag_c(u32 src, bool value) { vidcfg(src).flag_c = value; }
bool vidcfg_get_flag_c(u32 src) { return vidcfg(src).flag_c; }

}  // namespace mv

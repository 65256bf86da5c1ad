#include "sw/sdi/visin/audio.h"

#include "lib/util/number.h"
#include "sw/sdi/visin/registers.h"
#include "sw/sdi/visin_hardware.h"

namespace mv::visin {
namespace {
enum Read : u32 {
    CHANNELS = 0x0E,
    DOLBY_STATUS = 0x14,
    BURST_STATUS = 0x16,
    BURST_HEADERS = 0x17,
    ENERGY = 0x1A,
    DOLBY_METADATA = 0x22E,
};
enum Written : u32 {
    LOUDNESS_PORT = 0x17,
    LOUDNESS_SETTINGS = 0x18,
    PROGRAM_LOUDNESS = 0x19,
    ENERGY_CHANNEL = 0x1A,
    DOLBY_CONTROL = 0x1C,
    BURST_CONTROL = 0x1D,
};
}  // namespace

bool hw_is_aud_pres(u32 src, visin_audgrp_t group, visin_audchan_t chan) {
    const hw_reg channels = reg_of(src, CHANNELS);
    assert(group < AUDIO_NUM_GROUPS_SUPPORTED);
    assert(chan < AUDIO_NUM_CHANS_PER_GROUP);
    return bits(fpga_read(channels), group * AUDIO_NUM_CHANS_PER_GROUP + chan, 1);
}

void hw_set_aud_deemb_grp(u32 src, u32 embedder, u32 grp) {
    assert(src < visinit_num_video_inputs());
    assert(embedder < AUDIO_NUM_GROUPS_SUPPORTED);
    assert(grp < AUDIO_MAX_GROUPS_SELECT_PER_INPUT);
}

static void set_control(u32 src, Written r, u32 shift, u32 width, u32 value) {
    const hw_reg control = reg_of(src, r);
    u32& word = r == DOLBY_CONTROL ? visin_state(src).dolby : visin_state(src).smpte337;
    set_field(word, shift, width, value);
    fpga_write(control, word);
}

// ---- Dolby metadata

void hw_dolby_rd_done(u32 src, bool done) { set_control(src, DOLBY_CONTROL, 0, 1, done); }
void hw_dolby_rd_enable(u32 src, bool enable) { set_control(src, DOLBY_CONTROL, 1, 1, enable); }
void hw_set_dolby_e_pair(u32 src, u32 pair) { set_control(src, DOLBY_CONTROL, 2, 4, pair); }

bool hw_is_dolby_avail(u32 src) {
    hw_dolby_rd_done(src, true);
    return fpga_read(reg_of(src, DOLBY_STATUS)) & 1;
}

bool hw_get_dolby_data(u32 src, u32 (&words)[DOLBY_METADATA_WORDS]) {
    return read_24_bit_words(reg_of(src, DOLBY_METADATA), words, DOLBY_METADATA_WORDS);
}

// ---- Bursts

void hw_set_aud_smpte337(u32 src, u32 grp) {
    assert(grp < AUDIO_MAX_GROUPS_SELECT_PER_INPUT);
    set_control(src, BURST_CONTROL, 1, 2, grp);
}

void hw_reset_aud_smpte337(u32 src) {
    set_control(src, BURST_CONTROL, 0, 1, 1);
    set_control(src, BURST_CONTROL, 0, 1, 0);
}

bool hw_aud_smpte337_enable(u32 src) { return bits(fpga_read(reg_of(src, BURST_STATUS)), 2, 3) == 7; }

static u32 of_pair(hw_reg r, u32 pair, u32 width) {
    assert(pair < AUDIO_NUM_PAIRS_PER_GROUP);
    return bits(fpga_read(r), pair * width, width);
}
bool hw_is_aud_smpte337_pres(u32 src, u32 pair) { return of_pair(reg_of(src, BURST_STATUS), pair, 1); }
u32 hw_get_aud_smpte337_header(u32 src, u32 pair) { return of_pair(reg_of(src, BURST_HEADERS), pair, 32); }

// ---- Loudness

u32 hw_get_amon_energy(u32 src, u32 chan) {
    fpga_write(reg_of(src, ENERGY_CHANNEL), chan & 0xF);
    return bits(fpga_read(reg_of(src, ENERGY)), 2, 32);
}

// The channel takes over what was written when the strobe goes away again.
static void strobe(u32 src, u32 chan, u32 strobe_bit) {
    fpga_write(reg_of(src, LOUDNESS_PORT), (chan & 0xF) | strobe_bit);
    fpga_write(reg_of(src, LOUDNESS_PORT), chan & 0xF);
}
void hw_set_amon_loudness(u32 src, u32 chan, u32 a, u32 b, u32 c) {
    fpga_write(reg_of(src, LOUDNESS_SETTINGS), (c & 0xF) | (b & 0xFFFFFF) << 4 | (a & 1) << 28);
    strobe(src, chan, 0x20);
}
void hw_set_amon_progam(u32 src, u32 chan, u32 value) {
    fpga_write(reg_of(src, PROGRAM_LOUDNESS), u64(value & 0x7FFF) << 24);
    strobe(src, chan, 0x80);
}

}  // namespace mv::visin

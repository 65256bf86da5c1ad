/*
 * Carries the register accesses of the encoder driver to the core chosen by set_encoder_number(),
 * which has to come first. configure() switches the output off, pulses both resets, loads the core
 * and only then lets the video in.
 */
#include "lib/j2k/encoder/tav_j2k_core.h"

#include "sw/cardinfo.h"
#include "sw/fpga_reg_if.h"
#include "zyk/clock.h"

namespace mv {

bool TAVJ2KCore::set_encoder_number(u32 bank, u32 index) {
    if (bank >= MAX_BANKS || index >= cardinfo_num_video_outputs()) return false;
    _bank = bank;
    _index = index;
    return true;
}

void TAVJ2KCore::write_reg(u32 offset, u32 value) {
    fpga_write({_bank, ENC_REGS | _index << ENC_SHIFT | offset}, value);
    // Paces all writes, which is why a configuration takes seconds.
    sleep_ms(4);
}
u32 TAVJ2KCore::read_reg(u32 offset) {
    return u32(fpga_read({_bank, ENC_REGS | _index << ENC_SHIFT | offset}));
}

void TAVJ2KCore::set_tiling(u32 tiles, u32 height, u32 last_height0, u32 last_height1) {
    _tiles = tiles;
    write_reg(J2K_TILES, tiles << 20 | height);
    write_reg(J2K_LAST_TILES, last_height1 << 12 | last_height0);
}

void TAVJ2KCore::switch_off() {
    write_reg(J2K_STREAM_MODE, 0);
    write_reg(J2K_VIDEO_ON, 0);
}

void TAVJ2KCore::pulse(j2k_register reset, u32 then_wait_ms) {
    write_reg(reset, 1);
    write_reg(reset, 0);
    sleep_ms(then_wait_ms);
}

void TAVJ2KCore::configure() {
    switch_off();
    pulse(J2K_MEMORY_RESET, 10);
    pulse(J2K_CORE_RESET, 1);
    set_weight_set(1);
    config();
    sleep_ms(500);
    // config() has set _tiles by now, through set_tiling().
    write_reg(J2K_STREAM_MODE, _tiles == 1 ? 4 : 12);
    write_reg(J2K_VIDEO_ON, 1);
}

void TAVJ2KCore::stop() {
    switch_off();
    // Both resets stay at 1 until the pulses in configure() release them.
    write_reg(J2K_MEMORY_RESET, 1);
    write_reg(J2K_CORE_RESET, 1);
}

}  // namespace mv

// The encoder cores in the FPGA banks: one object, which is pointed at one after the other.
#pragma once
#include "lib/j2k/encoder/j2kenc_cfg.h"

namespace mv {

// Of an encoder's block, around its core.
enum j2k_register : u32 {
    J2K_TS_RATE = 0x300,        // written
    J2K_MEMORY_STATUS = 0x300,  // read
    J2K_STATUS = 0x301,
    J2K_LATENCY = 0x303,
    J2K_VIDEO_ON = 0x305,
    J2K_CORE_RESET = 0x306,
    J2K_STREAM_MODE = 0x307,
    J2K_TILES = 0x308,
    J2K_MEMORY_RESET = 0x30A,
    J2K_CLEAR_STATUS = 0x318,
    J2K_LAST_TILES = 0x319,
    J2K_VIDEO_CODE = 0x31A,
};

class TAVJ2KCore final : public J2KEncCfg {
  public:
    TAVJ2KCore() : J2KEncCfg(333'333, 32) {}
    bool set_encoder_number(u32 bank, u32 index);
    void configure();  // and start; takes some seconds
    void stop();
    u32 tiles() const { return _tiles; }

  private:
    void write_reg(u32 offset, u32 value) override;
    u32 read_reg(u32 offset) override;
    void set_latency_ticks(u32 ticks) override { write_reg(J2K_LATENCY, ticks); }
    void set_tiling(u32 tiles, u32 height, u32 last_height0, u32 last_height1) override;
    void switch_off();
    void pulse(j2k_register reset, u32 then_wait_ms);

    u32 _bank = 0, _index = 0, _tiles = 0;
};

}  // namespace mv

// The read port that feeds a DisplayPort transmitter from its output: 40 registers of 64 bits, which are set
// as numbered attributes of one or two values. A subclass reaches the registers.
#pragma once
#include "lib/util/types.h"

namespace mv {

// Those whose meaning is known. Pairs are of field 1 and field 2; samples go in twos.
enum rport_attribute : u32 {
    RPORT_TOTAL_LINES = 1,
    RPORT_V_ACT_START = 2,
    RPORT_V_ACT_STOP = 3,
    RPORT_H_TOTAL = 6,
    RPORT_H_ACT_START = 7,
    RPORT_H_ACT_STOP = 8,
    RPORT_LINE_LENGTH = 13,
    RPORT_RESYNC_COUNT = 17,  // 17 to 19 can only be read
    RPORT_FIFO_LEVEL = 18,
    RPORT_ATTRIBUTES = 21,
};

class DPReadPortRegIntf {
  public:
    void set_attribute(u32 attribute, u32 first, u32 second = 0);
    u32 get_attribute(u32 attribute, u32* second = nullptr);  // as it was set; 17 to 19 from the hardware
    void set_burst_unit(u32 bytes) { _burst_unit = bytes; }   // in which RPORT_LINE_LENGTH is written
    u32 read_reg1() { return read32(1); }
    u32 read_reg2() { return read32(2); }
    u32 read_reg3() { return read32(3); }

    void set_reg33(u32 encoding) { write32(ENCODING, encoding); }
    void setAudioChannelMap(u32 dp_channel, u32 audio_channel) {
        write32(AUDIO_MAP, audio_channel << 16 | dp_channel);
    }

    void write32(u32 reg, u32 value) { write64(reg, 0, value); }
    u32 read32(u32 reg) { return u32(read64(reg)); }
    void write64_pass(u32 reg, u32 hi, u32 lo) { write64(reg, hi, lo); }
    u64 read64_pass(u32 reg) { return read64(reg); }

  protected:
    ~DPReadPortRegIntf() = default;
    virtual void write64(u32 reg, u32 hi, u32 lo) = 0;
    virtual u64 read64(u32 reg) = 0;

  private:
    enum : u32 { ENCODING = 33, AUDIO_MAP = 39 };
    struct {
        u32 first, second;
    } _attributes[RPORT_ATTRIBUTES] = {};
    u32 _burst_unit = 0;
};

}  // namespace mv

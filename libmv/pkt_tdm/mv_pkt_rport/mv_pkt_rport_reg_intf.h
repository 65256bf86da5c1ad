// The registers of an FPGA block that plays out a buffer of packets from memory. This card has none; one
// that does supplies readReg and writeReg.
#pragma once
#include "lib/util/types.h"

namespace mv {

class ZAQacketReadPortRegIntf {
  public:
    enum DebugFlag : u32 {
        DATA_OVERFLOW,
        DATA_UNDERFLOW,
        SKID_OVERFLOW,
        SKID_UNDERFLOW,
        SKID_POP_BACK_ERROR
    };

    virtual ~ZAQacketReadPortRegIntf() = default;
    virtual void readReg(u32 reg, u64* out) = 0;
    virtual void writeReg(u32 reg, u32 high, u32 low) = 0;

    void setAddress(u64 address) { write(ADDRESS, address); }
    void setSize(u64 size);  // 0 is reported, and nothing is written
    void start() { write(START, 1); }
    void setCount(u32 value, u32 count) { write(COUNT, (count - 1) << 16 | value); }

    u32 readFlushCount() { return u32(read(FLUSHES)); }
    u32 readAbortCount() { return u32(read(ABORTS)); }
    u32 readRtpSequenceErrors() { return u32(read(SEQUENCE_ERRORS)); }
    u32 readDropCountError() { return u16(read(DROPS)); }
    u32 readDropCountAny() { return u16(read(DROPS) >> 16); }
    u64 readDebugMemoryCount() { return read(MEMORY_COUNT); }
    u64 readDebugOutputCount() { return read(OUTPUT_COUNT); }

    bool getDebugFlag(DebugFlag flag);  // as all were when the first was asked for, until invalidateFlags
    void invalidateFlags() { _flagsValid = false; }
    void dump();

  private:
    enum Register : u32 {
        START = 3,
        FLAGS,
        ADDRESS,
        SIZE,
        FLUSHES,
        ABORTS,
        SEQUENCE_ERRORS,
        MEMORY_COUNT,
        OUTPUT_COUNT,
        COUNT,
        DROPS
    };

    u64 read(Register reg);
    void write(Register reg, u64 value) { writeReg(reg, u32(value >> 32), u32(value)); }

    bool _flagsValid = false;
    u32 _flags = 0;
};

}  // namespace mv

// The registers of an FPGA block that writes packet streams to memory. This card has none; one that does
// supplies readReg and writeReg. The block is asked for its layout at the first use. A stream that it lacks
// is reported, nothing is written, and the answer is 0.
#pragma once
#include <source_location>

#include "lib/util/types.h"

namespace mv {

class ZAQacketWritePortRegIntf {
  public:
    static constexpr u32 MAX_STREAMS = 64;  // that the enable mask has room for

    struct DebugFlags {
        bool dataOverflow, dataUnderflow, dataPushBackError, commandOverflow, commandUnderflow, dataStarved;
        bool irqOverflow, irqUnderflow, handshakeError;
        u32 interfaceDropped, interfaceDropFifoError, dataStarvedCount, invalidPacketTimes;
    };

    virtual ~ZAQacketWritePortRegIntf() = default;
    virtual void readReg(u32 reg, u64* out) = 0;
    virtual void writeReg(u32 reg, u32 high, u32 low) = 0;

    void readLayout();
    u32 getNumStreams() { return layout().streams; }
    u32 getBitmapWords() { return layout().bitmapWords; }
    u64 getCapability() { return layout().capability; }  // the port's clock in hertz
    bool checkStream(u32 s, std::source_location at = std::source_location::current());

    void setStreamStart(u32 s, u32 high, u32 low);
    u64 readCounterA(u32 s) { return readOfStream(COUNTER_A, s); }
    u32 readValue(u32 s) { return u32(readOfStream(VALUE, s)); }
    u64 readCounterB(u32 s) { return readOfStream(COUNTER_B, s); }
    u32 readLinkedStream(u32 s) { return u32(readOfStream(LINKED, s)); }
    int readAudioStatus(u32 s, u32* packetTime, u32* payloadBytes);  // -1: no such stream
    void requestStream(u32 s);                                       // takes effect with the apply strobe
    void setEnableMask(u32 high, u32 low);
    void enableStream(u32 s, bool on);
    void command(u32 s, u32 value);
    void setValidPacketTime(u32 value, u32 index);  // one of three
    u32 drainInterrupts(u64* out, u32 max);         // returns how many entries it stored

    // These change a shadow, which commitControl writes.
    void setInitialise() { setControl(INITIALISE, INITIALISE); }
    void setEnable(bool on) { setControl(ENABLE, on ? ENABLE : 0); }
    void setPacketTime(u32 ticks) { setControl(PACKET_TIME, u64(ticks) << PACKET_TIME_SHIFT); }
    void setApplyStrobe() { setControl(APPLY, APPLY); }
    void commitControl();

    // These answer what they read first, until invalidateFlags.
    bool getStreamGapError(u32 s) { return bitOfStream(GAP_ERRORS, s); }
    bool getStreamState(u32 s) { return bitOfStream(STATES, s); }
    const DebugFlags& getDebugFlags();
    void invalidateFlags();

  private:
    // After the static registers come five rows with a register for each stream, then three bitmaps.
    enum Row : u32 { START, COUNTER_A, VALUE, COUNTER_B, LINKED, ROWS };
    enum Bitmap : u32 { GAP_ERRORS, STATES, REQUESTS };
    static constexpr u32 PACKET_TIME_SHIFT = 2;
    static constexpr u64 ENABLE = 1, INITIALISE = 2, PACKET_TIME = 0xFFFFC, APPLY = u64(1) << 63;

    struct Layout {
        u32 statics, streams, bitmapWords;
        u64 capability;
        u32 commandReg, enableReg, statusReg;
    };
    struct CachedWord {
        u64 bits;
        u32 index;
        bool valid;
    };

    const Layout& layout();
    u32 rowReg(Row row, u32 s) { return layout().statics + row * layout().streams + s; }
    u32 bitmapReg(Bitmap bitmap, u32 s) { return rowReg(ROWS, 0) + bitmap * layout().bitmapWords + s / 64; }
    u64 read(u32 reg);
    void write(u32 reg, u64 value);
    u64 readOfStream(Row row, u32 s) { return checkStream(s) ? read(rowReg(row, s)) : 0; }
    bool bitOfStream(Bitmap bitmap, u32 s);
    void setControl(u64 mask, u64 bits);

    bool _layoutRead = false, _controlDirty = false, _flagsValid = false;
    Layout _layout = {};
    u64 _control = 0, _enabled = 0, _packetTimes = 0;
    CachedWord _bitmaps[REQUESTS] = {};  // those that are read
    DebugFlags _flags = {};
};

}  // namespace mv

// The controller that changes the transceivers of a Stratix V FPGA while they run: the analog settings of a
// channel, and the monitor that scans its eye. How its words are reached is left to the derived class, and so
// are the turns that its callers take. An error of the controller stops the card.
#pragma once
#include "sw/HWAccessControl.h"

namespace mv {

class StratixV_AltXcvrReconfig : public HWAccessControl {
  public:
    virtual void write(u32 reg, u32 value) = 0;
    virtual u32 read(u32 reg) = 0;
    // For who needs no feature block.
    void writeWord(u32 reg, u32 value) { write(reg, value); }
    u32 readWord(u32 reg) { return read(reg); }
    // Errors of the channel's link at the sampling point that the monitor has set; negative: no link.
    virtual s32 channelPortCheck(u32 channel) = 0;

    // A field of a feature block: blocks have a base and the same words from there on.
    void ctrlWrite(u32 base, u32 channel, u32 offset, u32 data);
    u32 ctrlRead(u32 base, u32 channel, u32 offset);

    // clang-format off
    u32 getVod(u32 channel)          { return ctrlRead(ANALOG, channel, 0); }
    u32 getPreEmphPost1(u32 channel) { return ctrlRead(ANALOG, channel, 1); }
    u32 getPreEmphPost2(u32 channel) { return ctrlRead(ANALOG, channel, 2); }
    u32 getPreEmphPre(u32 channel)   { return ctrlRead(ANALOG, channel, 3); }
    u32 getRxDcGain(u32 channel)     { return ctrlRead(ANALOG, channel, 16); }
    u32 getRxEqCtrl(u32 channel)     { return ctrlRead(ANALOG, channel, 17); }
    void setVod(u32 channel, u32 value)          { ctrlWrite(ANALOG, channel, 0, value); }
    void setPreEmphPost1(u32 channel, u32 value) { ctrlWrite(ANALOG, channel, 1, value); }
    void setPreEmphPost2(u32 channel, u32 value) { ctrlWrite(ANALOG, channel, 2, value); }
    void setPreEmphPre(u32 channel, u32 value)   { ctrlWrite(ANALOG, channel, 3, value); }
    void setRxDcGain(u32 channel, u32 value)     { ctrlWrite(ANALOG, channel, 16, value); }
    void setRxEqCtrl(u32 channel, u32 value)     { ctrlWrite(ANALOG, channel, 17, value); }

    u32 getEyeEnable(u32 channel)    { return ctrlRead(EYE, channel, 0) & 1; }
    u32 getEyeHPhase(u32 channel)    { return ctrlRead(EYE, channel, 1) & 63; }
    u32 getEyeVHeight(u32 channel)   { return ctrlRead(EYE, channel, 2) & 63; }
    u32 getEyeVPolarity(u32 channel) { return ctrlRead(EYE, channel, 3) >> 2 & 1; }
    u32 getEyeRateBand(u32 channel)  { return ctrlRead(EYE, channel, 3) >> 9 & 3; }
    u32 getEyeBit13(u32 channel)     { return ctrlRead(EYE, channel, 3) >> 13 & 1; }
    void setEyeEnable(u32 channel, u32 value)    { ctrlWrite(EYE, channel, 0, value); }
    void setEyeHPhase(u32 channel, u32 value)    { ctrlWrite(EYE, channel, 1, value); }
    void setEyeVHeight(u32 channel, u32 value)   { ctrlWrite(EYE, channel, 2, value); }
    void setEyeVPolarity(u32 channel, u32 value) { setEyeBits(channel, 1u << 2, value << 2); }
    void setEyeRateBand(u32 channel, u32 value)  { setEyeBits(channel, 3u << 9, value << 9); }
    void setEyeBit13(u32 channel, u32 value)     { setEyeBits(channel, 1u << 13, value << 13); }
    // clang-format on

    // Prints a map of the errors in the eye of a channel, and its openings. Horizontal steps are 1 to 64,
    // vertical ones 2 to 128; 1 and 4 take 2048 samples.
    void eyeScan(u32 channel, u32 h_step, u32 v_step, u32 rate_mbps);

  protected:
    ~StratixV_AltXcvrReconfig() = default;

    enum : u32 { ANALOG = 8, EYE = 16, PLL = 48, STREAMER = 56 };   // feature blocks
    enum : u32 { CHANNEL = 0, CONTROL = 2, OFFSET = 3, DATA = 4 };  // their words
    enum : u32 { WRITE = 1, READ = 2, BUSY = 0x100, FAILED = 0x200 };

    // Writes a field with the block in a mode of its own. 0: done, else FAILED, or BUSY when it does not end.
    u32 tryWrite(u32 base, u32 channel, u32 offset, u32 data, u32 mode);

  private:
    void startWrite(u32 base, u32 channel, u32 offset, u32 data, u32 mode);
    u32 result(u32 base, u32 end);
    void expectDone(u32 base, u32 channel);
    void setEyeBits(u32 channel, u32 bits, u32 value);
};

}  // namespace mv

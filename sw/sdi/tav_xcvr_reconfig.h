// The transceivers of the FPGA banks: which one carries which port, its receive equalizer, its eye and its
// rate. Ports are numbered over the whole card. Everybody uses TavXcvrReconfig_instance(), whose init comes
// first; its operations take turns by themselves.
#pragma once
#include "sw/StratixV_AltXcvrReconfig.h"
#include "zyk/kmutex.h"

namespace mv {

class TavXcvrReconfig final : public StratixV_AltXcvrReconfig {
  public:
    TavXcvrReconfig() { mutex_init(&_mutex); }
    void init(u32 max_sdi_rx);  // SDI receivers used per bank, when the FPGA has more

    // Interlinks, SDI receivers and data ports. Equalizer 0 to 15, gain 0 to 4.
    void setIconRxEq(u32 port, u32 eq, u32 dc_gain);
    void setSdiRxEq(u32 port, u32 eq, u32 dc_gain);
    void setXgeRxEq(u32 port, u32 eq, u32 dc_gain);

    // See eyeScan. A sample waits for errors during `dwell_ms`.
    void iconCheckEye(u32 port, u32 dwell_ms, u32 h_step, u32 v_step);
    void sdiCheckEye(u32 port, u32 dwell_ms, u32 h_step, u32 v_step);
    void CheckEye(u32 port, u32 dwell_ms, u32 h_step, u32 v_step);

    void reconfigureStandard(u32 input, u32 rate_class);  // of an SDI receiver; classes are 0 to 4
    void resetChannel(u32 output);                        // selects the clock of an SDI transmitter anew

    // For the base class: they act on the port that the operation in progress has selected.
    void write(u32 reg, u32 value) override;
    u32 read(u32 reg) override;
    s32 channelPortCheck(u32 channel) override;

  private:
    kmutex_t _mutex;
};

TavXcvrReconfig& TavXcvrReconfig_instance();

}  // namespace mv

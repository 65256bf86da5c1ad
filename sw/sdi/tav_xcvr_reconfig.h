// The transceivers of the FPGA banks: a port's receive equalizer, its eye and its rate. Ports are numbered
// over the whole card: what a bank doesn't have is left alone, an equalizer or eye past the second bank is a
// panic. Everybody uses TavXcvrReconfig_instance(), whose init comes first; its operations take turns.
#pragma once
#include "sw/links/StratixV_AltXcvrReconfig.h"
#include "sw/sdi/transceiver_map.h"
#include "zyk/kmutex.h"

namespace mv {

class TavXcvrReconfig final : public StratixV_AltXcvrReconfig {
  public:
    void init(u32 max_sdi_rx);  // SDI receivers used per bank, when the FPGA has more

    // Interlinks, SDI receivers and data ports. Equalizer 0 to 15, gain 0 to 4.
    void setIconRxEq(u32 port, u32 eq, u32 dc_gain) { setRxEq(map::ICON, port, eq, dc_gain); }
    void setSdiRxEq(u32 port, u32 eq, u32 dc_gain) { setRxEq(map::SDI_RX, port, eq, dc_gain); }
    void setXgeRxEq(u32 port, u32 eq, u32 dc_gain) { setRxEq(map::XGE, port, eq, dc_gain); }

    // See eyeScan. A sample counts errors during `dwell_ms`.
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
    using map = TransceiverMap;
    bool select(map::kind_t kind, u32 port);
    void setRxEq(map::kind_t kind, u32 port, u32 eq, u32 dc_gain);
    void checkEye(map::kind_t kind, u32 port, u32 dwell_ms, u32 h_step, u32 v_step, u32 rate_mbps);
    u32 port_of(u32 channel) const;

    ready_mutex _mutex;
    map _map;
    map::kind_t _sel_kind = map::XGE;
    u32 _sel_bank = 0;
    map::place _at;
    u32 _dwell_ms = 0;
};

TavXcvrReconfig& TavXcvrReconfig_instance();

}  // namespace mv

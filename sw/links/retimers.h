// The retimers between data ports and pluggable modules, four channels each, and the DisplayPort converters
// beside them on the board's I2C multiplexer. There is no lock: stop the card status thread's polling before
// another thread uses them. A retimer that the card doesn't have takes no writes and its reads fail.
#pragma once
#include "lib/util/types.h"

namespace mv {

class DS100DF410Dev {
  public:
    enum : u32 { RETIMERS = 2, CHANNELS = 4 };

    // The byte read or 0, else a negative code of hw_i2c_read.
    int read(u32 retimer, u32 reg);
    int write(u32 retimer, u32 reg, u32 value);

    // ---- One channel, which stays selected
    void selectChannel(u32 retimer, u32 channel);
    void setCtle(u32 retimer, u32 channel, bool enable);  // the equalizer adapts itself
    void setPrbsGenerator(u32 retimer, u32 channel, bool enable, bool prbs31);
    void configureRate(u32 retimer, u32 channel, u32 rate, u32 flag);
    void eomEyeMap(u32 retimer, u32 channel);  // prints the eye, 64 by 64 points
    void dumpRegisters(u32 retimer, u32 channel);

    // ---- The channel that is selected, whatever `channel` says
    void setVod(u32 retimer, u32 channel, u32 millivolts);  // 600 to 1300
    void writeReg2d(u32 retimer, u32 channel, u32 value);

    // ---- Clock and data recovery starts anew, on all channels
    void resetCdr(u32 retimer);
    void resetAllCdr();

    // ---- Status: polls latch what they see
    void pollChannelStatus(u32 retimer);
    void updateStatus();                          // of all retimers
    bool takeLockLost(u32 retimer, u32 channel);  // since the last call
    bool takeSignalLost(u32 retimer, u32 channel);
    // PPM count met, auto adapt complete, fail lock check, lock, single bit limit, comp LPF high and low.
    void getChannelStatus(u32 retimer, u32 channel, u8 (&flags)[7]);

  private:
    struct latch {
        u8 status;  // register 2
        bool lock_lost, signal_lost;
    };
    latch* latched(u32 retimer, u32 channel);  // null: there is no such channel

    latch _latches[RETIMERS][CHANNELS] = {};
};

DS100DF410Dev& retimer_table();
void retimers_init();

// Converters 0 to 3; results as above.
int dp_converter_i2c_read(u32 converter, u32 reg);
int dp_converter_i2c_write(u32 converter, u32 reg, u32 value);

// A retimer that is on a bus of its own: output enable 0 to 3 in bank 0 or 1. Results as above.
int retimer_i2c_read(u32 device, u32 bank, u32 oe, u32 address);
int retimer_i2c_write(u32 device, u32 bank, u32 oe, u32 address, u32 data);

}  // namespace mv

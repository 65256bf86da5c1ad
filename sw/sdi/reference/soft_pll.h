// A phase-locked loop in software: it compares the card's own time with that of a reference and steers a
// control value from 0 to 65535 so that the two stay together. Derived classes bring the times and apply the
// value.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct pll_time {  // base * 300 + extension periods of 27 MHz
    u32 base;
    u16 extension;
    bool operator==(const pll_time&) const = default;
};

class SoftPll {
  public:
    virtual void setMode(u32 mode);
    virtual void reset();   // the next sample resynchronises
    virtual bool update();  // takes a sample, if there is one; true: it has resynchronised

  protected:
    enum : u32 { MID_SCALE = 0x8000 };
    constexpr SoftPll() = default;
    ~SoftPll() = default;

    virtual void captureOff() = 0;  // holds the sampled times while they are read
    virtual void captureOn() = 0;
    virtual bool sample() = 0;  // false: there is none
    virtual u32 sequence() = 0;
    virtual pll_time referenceTime() = 0;
    virtual void filterReset();
    virtual void filterStep(s64 error);
    virtual pll_time localTime() = 0;
    virtual void trace(u32 sequence_step, pll_time local, pll_time reference, s64 error) = 0;
    virtual bool holdover() = 0;
    virtual void resync(pll_time local, pll_time reference) = 0;  // sets the local time to the reference's
    virtual void applyOutput() = 0;
    virtual u64 spare() = 0;

    u32 _control = 0;
    s64 _output = 0;  // of the filter, in 2^-30 of a control step

  private:
    u32 _mode = 0;
    u32 _sequence = 0;  // of the last sample, with its times
    pll_time _local = {}, _reference = {};
    bool _outlier = false, _first = false;
    s64 _smoothed = 0, _sum = 0;  // errors: low-passed, in 2^-16; accumulated
    s64 _smoothing = 0, _gain = 0, _sum_gain = 0;
    s64 _boost = 0;  // of the gains after a reset: decays from 0x8000, where they are twice as high
};

}  // namespace mv

// The reference that arrives as a stream with time stamps, on one of two inputs. A parameter out of range is
// refused; a change of what is received starts the PLL anew.
#pragma once
#include "sw/sdi/reference/soft_pll.h"

namespace mv {

class TavReference final : public SoftPll {
  public:
    void init(u32 stream);
    void timeMonitor();  // once every output frame, while a reference is present

    bool referencePresent() const { return _absent < ABSENT; }
    bool timePresent() const { return _stale < ABSENT; }
    u32 streamNumber() const { return _stream; }
    s32 controlOffset() const { return s32(_averaged - MID_SCALE); }

    // ---- The two inputs. Results: 0, or -1 when refused.
    void selectRef(u32 ref);
    u32 selectedRef() const { return _selected; }
    int setRefPid(u32 ref, u32 pid);
    u32 getRefPid(u32 ref) const { return input(ref).pid; }
    void setRefAddress(u32 ref, u32 ipv4_address);
    void setRefAddress(u32 ref, const char* text);
    u32 getRefAddress(u32 ref) const { return input(ref).address; }
    void printRefAddress(u32 ref) const;
    int setRefUdpPort(u32 ref, u32 port);
    u32 getRefUdpPort(u32 ref) const { return input(ref).udp_port; }
    void setRefByte(u32 ref, u32 value);
    u32 getRefByte(u32 ref) const { return input(ref).byte; }

  private:
    enum : u32 { INPUTS = 2, ABSENT = 7 };
    struct ref_input {
        u32 pid, address, udp_port, byte;
    };
    ref_input input(u32 ref) const { return ref < INPUTS ? _inputs[ref] : ref_input{}; }
    void restart();

    void captureOff() override;
    void captureOn() override;
    bool sample() override;
    u32 sequence() override { return _samples++; }
    pll_time referenceTime() override { return _reference; }
    pll_time localTime() override { return _local; }
    void trace(u32, pll_time, pll_time, s64) override {}
    bool holdover() override { return _holdover; }
    void resync(pll_time, pll_time) override;
    void applyOutput() override;
    u64 spare() override { return 0; }

    pll_time _local = {}, _reference = {};  // of the sample
    u64 _time = 0;
    u8 _holdover = 0;
    u32 _samples = 0, _stream = 0;
    ref_input _inputs[INPUTS] = {};
    u32 _selected = 0;
    u32 _absent = ABSENT, _stale = ABSENT;  // frames without a sample, and without a new time
    u32 _averaged = 0;                      // control value
};

TavReference& tav_reference();

}  // namespace mv

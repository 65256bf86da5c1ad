// Debouncers: they turn the raw samples of a condition into a fault that rises when the condition has lasted
// for its wait and falls when it has been gone for its hold, in milliseconds. The kinds differ in how they
// wait. One thread feeds a debouncer.
#pragma once
#include "libvisin/faults/arena_object.h"
#include "libvisin/faults/fault_ids.h"
#include "libvisin/faults/time_stamp.h"

namespace mv {

// A stopwatch.
class HystTimer {
  public:
    void init(const visin::TimeStamp* source);
    void start();
    void stop() { _running = false; }
    bool running() const { return _running; }
    bool expired(u32 limit_ms);  // then it stops

  private:
    const visin::TimeStamp* _source = nullptr;
    u32 _start = 0;
    bool _running = false;
};

class FaultHysteresis : public ArenaObject<FaultHysteresis> {
  public:
    explicit FaultHysteresis(const visin::TimeStamp* source) { _holdTimer.init(source); }

    virtual void update(bool raw, u32 wait, u32 hold);
    bool isSet() const { return _state; }
    virtual bool test(bool raw, u32 wait) = 0;  // the kind's wait alone, without a hold
    virtual void reset();
    virtual void clear() = 0;  // the kind's part of a reset

  protected:
    bool _state = false;

  private:
    bool _latched = false;  // from the rise to the end of the hold
    HystTimer _holdTimer;
};

// Rises with the sample after `wait` true ones.
class FaultHystCount final : public FaultHysteresis {
  public:
    using FaultHysteresis::FaultHysteresis;
    bool test(bool raw, u32 wait) override;
    void clear() override { test(false, 0); }

  private:
    u32 _count = 0;
};

// Does not wait.
class FaultHystImmediate : public FaultHysteresis {
  public:
    using FaultHysteresis::FaultHysteresis;
    bool test(bool raw, u32) override { return _state = raw; }
    void clear() override { _state = false; }
};

// Waits `wait` milliseconds from the first true sample, so it needs two at least.
class FaultHystTime final : public FaultHysteresis {
  public:
    explicit FaultHystTime(const visin::TimeStamp* source) : FaultHysteresis(source) {
        _waitTimer.init(source);
    }
    bool test(bool raw, u32 wait) override;
    void clear() override { _waitTimer.stop(); }

  private:
    HystTimer _waitTimer;
};

// Tells when there have been `wait` true samples in a row, one at least. A new wait counts at once.
class FrameCount {
  public:
    explicit constexpr FrameCount(bool lastsAlready) { reset(lastsAlready); }
    constexpr void reset(bool lastsAlready) { _count = lastsAlready ? LONG_ENOUGH : 0; }
    bool lasts(bool raw, u32 wait);

  private:
    static constexpr u32 LONG_ENOUGH = UINT32_MAX;
    u32 _count = 0;
};

// Rises with the last of `wait` true samples. Inverted, it rises with a false sample, and its hold begins
// with the last of `wait` true ones.
template <bool INVERTED>
class FaultHystFramesOf final : public FaultHystImmediate {
  public:
    using FaultHystImmediate::FaultHystImmediate;
    void update(bool raw, u32 wait, u32 hold) override {
        FaultHysteresis::update(_frames.lasts(raw, wait) != INVERTED, wait, hold);
    }
    void reset() override {
        _frames.reset(INVERTED);
        FaultHysteresis::reset();
    }

  private:
    FrameCount _frames{INVERTED};
};
using FaultHystFrames = FaultHystFramesOf<false>;
using FaultHystFramesInverted = FaultHystFramesOf<true>;

struct FaultHystFactory {
    // Null when the pool is empty.
    static FaultHysteresis* create(visin_fault_id_t id, const visin::TimeStamp* source);
};

}  // namespace mv

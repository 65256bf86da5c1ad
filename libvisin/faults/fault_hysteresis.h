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

// Rises with the last of `wait` true samples, one at least.
class FaultHystFrames final : public FaultHystImmediate {
  public:
    using FaultHystImmediate::FaultHystImmediate;
    void update(bool raw, u32 wait, u32 hold) override;
    void reset() override;

  private:
    u32 _countdown = 0, _lastWait = 0;
};

// Rises with a false sample; its hold begins with the last of `wait` true ones, one at least.
class FaultHystFramesInverted final : public FaultHystImmediate {
  public:
    using FaultHystImmediate::FaultHystImmediate;
    void update(bool raw, u32 wait, u32 hold) override;
    void reset() override;

  private:
    u32 _countdown = 0;
};

struct FaultHystFactory {
    // Null when the pool is empty.
    static FaultHysteresis* create(visin_fault_id_t id, const visin::TimeStamp* source);
};

}  // namespace mv

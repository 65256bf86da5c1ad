// Notices an output scaler that has work but has not finished a frame for ten seconds.
#pragma once
#include "zyk/clock.h"
#include "zyk/critical.h"

namespace mv {

class FreezeWatch {
  public:
    struct Verdict {
        bool kick, frozen;
        u64 now, silence;  // us
    };

    void finished() {  // from the bank's interrupt thread; all else from the output's
        const critical_section whole;
        _lastSign = uptime_us();
    }
    void idle() { _working = false; }
    u32 freezes() const { return _freezes; }

    // Once in each frame with work. A frozen scaler is kicked once more, then left alone for some frames.
    Verdict work() {
        const critical_section whole;
        const u64 now = uptime_us();
        if (!_working) _lastSign = now;
        _working = true;
        const u64 silence = now - _lastSign;
        const bool frozen = silence > PATIENCE_US, rests = !frozen && _rest;
        if (frozen) {
            ++_freezes;
            _lastSign = now;
            _rest = REST_FRAMES;
        }
        if (rests) --_rest;
        return {!rests, frozen, now, silence};
    }

  private:
    static constexpr u64 PATIENCE_US = 10'000'000;
    static constexpr u32 REST_FRAMES = 4;

    bool _working = false;
    u64 _lastSign = 0;
    u32 _freezes = 0, _rest = 0;
};

}  // namespace mv

// The settings of one fault of one input. The setters only store; `refresh` hands the values to whatever
// detects the condition, where that has a use for them; the level only when it was written since the last
// time, for a detector may work at another one until then.
#pragma once
#include "libvisin/faults/arena_object.h"

namespace mv {

class QoslWriter;

class FaultType : public ArenaObject<FaultType> {
  public:
    void setWait(u32 wait) { _wait = wait; }
    void setHold(u32 hold) { _hold = hold; }
    void setLevel(s32 level) {
        _level = level;
        _levelWritten = true;
    }
    u32 getWait() const { return _wait; }
    u32 getHold() const { return _hold; }
    s32 getLevel() const { return _level; }

    void refresh();
    virtual void writeSettings(QoslWriter& writer) const;

  protected:
    virtual void applyWait() {}
    virtual void applyHold() {}
    virtual void applyLevel() {}

  private:
    u32 _wait = 0, _hold = 0;
    s32 _level = 0;
    bool _levelWritten = false;
};

}  // namespace mv

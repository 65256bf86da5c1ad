// Which frame-buffer area each one follows when it turns its pages, and whether it keeps step. AsidMgr sets
// the masters; this card's FPGAs tell no page phases, so nothing checks the locks.
#pragma once
#include "zyk/kmutex.h"

namespace mv {

constexpr u32 MAX_NUM_ASIDS = 128, FIRST_GRAPHICS_ASID = 124;

class AsidMasterTable {
  public:
    constexpr AsidMasterTable() { init(); }
    constexpr void init() {
        for (u32 asid = 0; asid < MAX_NUM_ASIDS; ++asid) setMaster(asid, asid);
    }
    constexpr int setMaster(u32 asid, u32 master) {
        if (asid >= MAX_NUM_ASIDS || master >= MAX_NUM_ASIDS) return -1;
        _entries[asid] = {.master = u16(master), .isGraphics = asid >= FIRST_GRAPHICS_ASID};
        return 0;
    }
    u32 getMaster(u32 asid) const { return asid < MAX_NUM_ASIDS ? _entries[asid].master : asid; }
    bool isLocked(u32 asid) const { return asid < MAX_NUM_ASIDS && _entries[asid].locked; }

    // Once a frame, for the areas that have space (frbufctrl.h). One is locked when its page, 0 to 3, has
    // kept its distance from its master's for LOCK_FRAMES.
    static constexpr u32 LOCK_FRAMES = 120;
    void checkLocks(u32 (*page_phase)(u32 asid), bool verbose);
    void dump() const;

  private:
    struct Entry {
        u16 master = 0;
        bool isGraphics = false;
        bool locked = false;
        u8 lockCount = 0;
        u8 phase = 0, masterPhase = 0;  // at the last check
    };
    Entry _entries[MAX_NUM_ASIDS];
};
AsidMasterTable& asid_masters();

// A byte for each output, which one thread sets and another applies.
class OutputBytes {
  public:
    static constexpr u32 ALL = 4;

    void set(u32 output, u8 value);  // 0 to 3, or ALL
    void enable(bool on);
    bool apply(u8 (&values)[ALL], bool& enabled);  // false: nothing has changed since the last time

  private:
    ready_mutex _mutex;
    u8 _values[ALL] = {};
    bool _enabled = false, _changed = false;
};

}  // namespace mv

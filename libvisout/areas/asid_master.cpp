#include "libvisout/areas/asid_master.h"

#include "lib/util/number.h"
#include "libvisout/areas/frbufctrl.h"
#include "zyk/kprintf.h"

namespace mv {

AsidMasterTable& asid_masters() {
    static constinit AsidMasterTable table;
    return table;
}

void AsidMasterTable::checkLocks(u32 (*page_phase)(u32 asid), bool verbose) {
    constexpr u32 PHASES = 4;
    for (u32 asid = 0; asid < MAX_NUM_ASIDS; ++asid) {
        if (asid_space_base(asid) < 0) continue;
        Entry& e = _entries[asid];
        const u32 phase = page_phase(asid) % PHASES, masterPhase = page_phase(e.master) % PHASES;
        const u32 distance = (phase - masterPhase) % PHASES, before = u32(e.phase - e.masterPhase) % PHASES;
        e.phase = phase;
        e.masterPhase = masterPhase;
        e.lockCount = distance == before ? min(e.lockCount + 1u, LOCK_FRAMES) : 0;
        e.locked = e.lockCount == LOCK_FRAMES;
        if (!verbose) continue;
        kprintf("%03d(%03d) %01d-%01d=%01d(%01d) ", asid, e.master, phase, masterPhase, distance, before);
        kprintf("%01d+%01d=", masterPhase, before);
        const char* const verdict = distance == before ? " S" : " R";  // same, reset
        kprintf("%01d%s\n", (masterPhase + before) % PHASES, verdict);
        kprintf("%03d %s\n", asid, e.locked ? "yes" : "no");
        kprintf("%03d %01d\n", asid, e.lockCount);
    }
}

void AsidMasterTable::dump() const {
    puts("Asid  Master  Locked?");
    puts("---------------------");
    for (u32 asid = 0; asid < MAX_NUM_ASIDS; ++asid)
        kprintf("%03d   %03d      %s\n", asid, getMaster(asid), isLocked(asid) ? "yes" : "no");
}

// ---- OutputBytes

void OutputBytes::set(u32 output, u8 value) {
    mutex_guard guard(&_mutex);
    for (u32 i = 0; i < ALL; ++i)
        if (output == i || output == ALL) {
            _values[i] = value;
            _changed = true;
        }
}

void OutputBytes::enable(bool on) {
    mutex_guard guard(&_mutex);
    _enabled = on;
    _changed = true;
}

bool OutputBytes::apply(u8 (&values)[ALL], bool& enabled) {
    mutex_guard guard(&_mutex);
    if (!_changed) return false;
    for (u32 i = 0; i < ALL; ++i) values[i] = _values[i];
    enabled = _enabled;
    _changed = false;
    return true;
}

}  // namespace mv

/*
 * Keeps the two output words and the trigger table, which don't affect each other here. Changes to
 * an output word run in a critical section, because they read the word and write it back. The
 * table is emptied before each load and then filled by readGpioConfig; statuses gather in it until
 * they are cleared.
 */
#include "libmv/protocols/gpo_mgr.h"

#include "fs/media/cf_file.h"
#include "lib/util/number.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"

namespace mv {

// ---- The outputs

static struct Outputs {
    u32 bits, driven;

    void set(u32 n, bool on) {
        critical_section guard;
        if (n < 32) set_field(bits, n, 1, on);
    }
    void drive(u32 now_driven, u32 on) {
        critical_section guard;
        // With bits 0xF and driven 3, a call with (6, 2) gives 0xA: output 0 is let go and off, 1
        // is on, 2 is driven but off, and 3 stays as it was set. Bits in on that are not driven
        // are ignored.
        bits = (bits & ~(driven | now_driven)) | (on & now_driven);
        driven = now_driven;
    }
} gpos, vgpos;

u32 GPOMgr::getGpoBits() { return gpos.bits; }
u32 GPOMgr::getVgpoBits() { return vgpos.bits; }
void GPOMgr::setGpoBit(u32 n, bool on) { gpos.set(n, on); }
void GPOMgr::setVgpoBit(u32 n, bool on) { vgpos.set(n, on); }
void GPOMgr::driveGpos(u32 driven, u32 on) { gpos.drive(driven, on); }
void GPOMgr::driveVgpos(u32 driven, u32 on) { vgpos.drive(driven, on); }

// ---- The triggers

static GPOEntry entries[GPOMgr::NUM_ENTRIES];

void GPOMgr::init(u32 errorSize, char* errorText) {
    puts("init GPO_MGR ");
    // If the file can't be opened, the table stays empty with the modes set here.
    resetAll();
    exclusiveMode = true;
    latchingMode = false;
    puts("GPO_MGR::Openning File");
    CFFileStream file;
    if (file.open("cf:gpio.json", 'r') < 0)
        puts("Failed to open gpio file for reading. ");
    else if (loadConfig(file.rdbuf(), errorSize, errorText) < 0)
        puts("Failed to load gpio file ");
}

int GPOMgr::loadConfig(EStreamBuf* stream, u32 errorSize, char* errorText) {
    // The old triggers are gone even if the new ones then fail to load.
    resetAll();
    return readGpioConfig(stream, errorSize, errorText);
}

void GPOMgr::addFault(GPOEntry* entry, u32 index, u32 group) {
    if (entry->faultCount < GPOEntry::MAX_FAULTS) entry->faults[entry->faultCount++] = {group, index};
}

void GPOMgr::dump(const GPOEntry* entry, u32 n) {
    if (n >= NUM_ENTRIES) return;
    entries[n] = *entry;
    kprintf("GPO Index Data\n ________________\nfaultCount: %d\ntrigger mode: %s\n", entry->faultCount,
            entry->mode == GPO_MODE_OR ? "OR" : "AND");
    // Trusts faultCount, which must not exceed MAX_FAULTS; addFault keeps to that.
    for (u32 i = 0; i < entry->faultCount; ++i) kprintf("fault index: %d\n", entry->faults[i].index);
}

const GPOEntry* GPOMgr::getEntry(u32 n) { return n < NUM_ENTRIES ? &entries[n] : nullptr; }

void GPOMgr::resetAll() {
    // Faults and status go, but clearEntry carries the AND or OR mode over.
    for (GPOEntry& entry : entries) clearEntry(&entry);
}

void GPOMgr::resetEntry(u32 n) {
    if (n < NUM_ENTRIES) clearEntry(&entries[n]);
}

void GPOMgr::clearStatuses() {
    for (GPOEntry& entry : entries) clearStatus(&entry);
}

// An inactive fault doesn't undo an earlier active one: true, then false, leaves true until
// clearStatuses or a reset.
void GPOMgr::updateGPOCumulativeStatus(u32 n, bool active) {
    if (n < NUM_ENTRIES)
        orStatus(&entries[n], active);
    else
        kprintf("GPOMgr::%s(): gpo index %u undefined\n", __func__, n);
}

bool GPOMgr::getStatus(u32 n) { return n < NUM_ENTRIES && entryStatus(&entries[n]); }

void GPOMgr::dumpStatus() {
    kprintf("GPO: %04x %08x\n", 0, 0);  // the outputs that the table drives: none, as nothing evaluates it
    kprintf("Latching Mode: %s   Exclusive Mode: %s \n", latchingMode ? "On" : "Off",
            exclusiveMode ? "On" : "Off");
}

}  // namespace mv

// The general-purpose outputs, real and virtual: two words that layouts set, from any thread, and that the
// other core asks for. Beside them lies a table of triggers from "cf:gpio.json", without a lock; the runtime
// neither loads nor evaluates it.
#pragma once
#include "lib/util/types.h"

namespace mv {

class EStreamBuf;

enum : u32 { GPO_MODE_AND, GPO_MODE_OR };
enum : u32 { GPO_GROUP_VGPI = 1, GPO_GROUP_GPI = 2 };

struct GPOEntry {
    static constexpr u32 MAX_FAULTS = 16;
    struct Fault {
        u32 group, index;
    };

    u32 faultCount = 0;
    u32 mode = GPO_MODE_AND;
    bool status = false;  // one of the faults has been active
    Fault faults[MAX_FAULTS] = {};
};

class GPOMgr {
  public:
    // ---- The outputs. Bit n is output n; there is none from 32 on.
    static u32 getGpoBits();
    static u32 getVgpoBits();
    static void setGpoBit(u32 n, bool on);
    static void setVgpoBit(u32 n, bool on);
    // What the layouts drive, from now on, and which of these are on. Those that they have let go are off,
    // and the others stay as they were set.
    static void driveGpos(u32 driven, u32 on);
    static void driveVgpos(u32 driven, u32 on);

    // ---- The triggers, by the number of their output
    static constexpr u32 NUM_ENTRIES = 48;
    static inline bool exclusiveMode, latchingMode;

    // Both load the table. The last error's message goes into the buffer, which may be null.
    static void init(u32 errorSize, char* errorText);
    static int loadConfig(EStreamBuf* stream, u32 errorSize, char* errorText);  // -1: it is no JSON

    static void dump(const GPOEntry* entry, u32 n);  // stores the entry as that of output n, and prints it
    static const GPOEntry* getEntry(u32 n);          // null past the table
    static void resetAll();
    static void resetEntry(u32 n);
    static void clearStatuses();
    static void updateGPOCumulativeStatus(u32 n, bool active);
    static bool getStatus(u32 n);
    static void dumpStatus();

    // ---- One entry
    static void clearEntry(GPOEntry* entry) { *entry = {.mode = entry->mode}; }
    static void addFault(GPOEntry* entry, u32 index, u32 group);  // a full entry stays as it is
    static void clearStatus(GPOEntry* entry) { entry->status = false; }
    static void orStatus(GPOEntry* entry, bool active) { entry->status |= active; }
    static bool entryStatus(const GPOEntry* entry) { return entry->status; }
};

// What the manager needs of the layout's documents: reads the triggers into it. Returns as loadConfig.
int readGpioConfig(EStreamBuf* stream, u32 errorSize, char* errorText);

}  // namespace mv

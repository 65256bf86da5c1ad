// The log, which keeps the tables in the flash (fs/sffs/records.h). Of the records for one name or allocation
// id the last counts. When the log is full, or the flash has failed, changes stay in memory until copyFS, and
// the log goes on naming the files as they were: their blocks are kept, and their moves are recorded.
#pragma once
#include "fs/sffs/records.h"
#include "fs/sffs/tables.h"

namespace mv::sffs {

extern u32 fileSysLastAddr;  // where the next record goes
extern u64 fileSysVersion;
extern bool fileSysOverflow;  // the log is behind the tables
extern bool fileSysDamaged;   // a mount would not get as far as the next record
extern bool relocateFS;       // its block is to be erased

inline u32 fsid() { return calcPrimBlockId(fileSysLastAddr); }
inline u32 nextFSBlk() { return 1 - fsid(); }
inline u32 fileSysEnd() { return fsid() * PRIM_BLK_SIZE + FS_AREA_SIZE; }

void resetLog();  // there is none: it counts as a full one in primary 1

bool isFSOverflow(u32 bytes);            // no change of that size can be added; sets fileSysOverflow then
bool canLogMove(u32 bytes, u32 toPrim);  // sets it likewise, but moves have a reserve
// These return the offset behind the record. When the flash fails, the log is behind and damaged.
u32 writeDirEntry(dirEntry_t& entry, u32 offset);
u32 writeFATEntry(fileAllocEntry_t& entry, u32 offset, u32 id);
bool writeTerminator(u32 offset);
void markDeleted(u32 recordOffset, recordType_t type);  // NONE is fine

// They mark the entry's record, and free the entry.
void dropDirEntry(dirEntry_t& entry);
void dropFATEntry(fileAllocEntry_t& entry);
// Its blocks too: those with the first `written` bytes become stale, the others are still erased.
void deallocFATEntry(fileAllocEntry_t& entry, u32 written);

void copyFS();  // writes the tables as a new log into the other FS area, which must be erased

// ---- Headers
bool isHeaderValid(u32 p);
void validateHeader(u32 p);

// ---- Reading it back (replay.cpp)
bool readFSBlock();  // finds the log; false: there is none
bool replayLog();    // into the tables; false: it is damaged, and what came before the damage is there

}  // namespace mv::sffs

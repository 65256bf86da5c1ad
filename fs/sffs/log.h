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
bool hasRoomForMove();                   // of any file's block
// These return the offset behind the record. When the flash fails, the log is behind and damaged.
u32 writeDirEntry(dirEntry_t& entry, u32 offset);
u32 writeFATEntry(fileAllocEntry_t& entry, u32 offset, u32 id);
bool writeTerminator(u32 offset);
bool markDeleted(u32 recordOffset, recordType_t type);  // NONE is fine. False: the flash failed
bool isNamedInLog(const fileAllocEntry_t& entry);       // though it may be behind

// They mark the entry's record, and free the entry.
bool dropDirEntry(dirEntry_t& entry);  // false: the log still has the name
void dropFATEntry(fileAllocEntry_t& entry);
// Its blocks too: those with the first `written` bytes become stale, the others are still erased.
void deallocFATEntry(fileAllocEntry_t& entry, u32 written);

void copyFS();           // writes the tables as a new log into the other FS area, which must be erased
void avoidFSBlk(u32 p);  // it is out of use: the first log of a store goes into the other one

// ---- Headers
bool isHeaderValid(u32 p);
bool validateHeader(u32 p);

// ---- Reading it back (replay.cpp)
bool readFSBlock();  // finds the log; false: there is none
bool replayLog();    // into the tables; false: it is damaged, and what came before the damage is there

}  // namespace mv::sffs

// The store's names and the contents that they stand for, in memory. These tables, the blocks, the log and
// the page cache are used only under a StoreGuard.
#pragma once
#include "fs/sffs/blocks.h"
#include "fs/sffs/region.h"

namespace mv::sffs {

class StoreGuard {  // its holder may take another
  public:
    StoreGuard();
    ~StoreGuard();
    StoreGuard(const StoreGuard&) = delete;
};

constexpr u32 MAX_DIR_ENTRIES = 500, MAX_FAT_ENTRIES = 500, NAME_LENGTH = 16;

struct dirEntry_t {
    char filename[NAME_LENGTH + 1];
    u32 FATId;  // 0: no contents
    bool isFree;
    bool beingWritten;  // a handle will give it new contents
    u32 recordOffset;   // in the log, or NONE

    void clear();
    void take(const char* name, u32 id);
};

enum openMode_t : u32 { READING, WRITING };

struct fileAllocEntry_t {
    u32 num;  // of blkId
    u32 size;
    bool isFree;
    bool superseded;  // no name has it any more, but in the log one still does
    u32 openCount;
    openMode_t openMode;  // while openCount is not 0
    u32 recordOffset;
    u32 blkId[MAX_BLKS_PER_FILE];

    void clear();
    bool isUnfinished() const { return openCount && openMode == WRITING; }
    u32 capacity() const;
};

extern dirEntry_t dirTable[MAX_DIR_ENTRIES];
extern fileAllocEntry_t FATTable[MAX_FAT_ENTRIES];
extern u32 tableGeneration;  // handles from before a reset are void

void resetTables();
dirEntry_t* findDirEntry(const char* name);
dirEntry_t* findFreeDirEntry();
fileAllocEntry_t* findFreeFATEntry();
fileAllocEntry_t* contentsOf(const dirEntry_t& name);  // or null
inline u32 idOf(const fileAllocEntry_t& entry) { return u32(&entry - FATTable) + 1; }
u32 countNames(const fileAllocEntry_t& entry);

}  // namespace mv::sffs

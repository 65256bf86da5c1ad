// The blocks of the store. Primary blocks are what is erased; a file takes them whole, or as 128 secondary
// blocks. The first halves of primaries 0 and 1, their FS areas, take turns at holding the log. States and
// counts change only through the functions here.
#pragma once
#include "fs/sffs/sf2.h"

namespace mv::sffs {

constexpr u32 PRIM_BLK_SIZE = SF2_BLOCK_SIZE, SEC_BLK_SIZE = 0x1000;
constexpr u32 SEC_BLKS_PER_PRIM_BLK = PRIM_BLK_SIZE / SEC_BLK_SIZE;
constexpr u32 MAX_NUM_PRIMARY_BLOCKS = 256;
constexpr u32 NUM_FILE_SYS_BLOCKS = 2, NUM_FILE_SYS_SEC_BLOCKS = 64;
constexpr u32 FS_AREA_SIZE = NUM_FILE_SYS_SEC_BLOCKS * SEC_BLK_SIZE;
constexpr u32 MAX_BLKS_PER_FILE = MAX_NUM_PRIMARY_BLOCKS - NUM_FILE_SYS_BLOCKS + SEC_BLKS_PER_PRIM_BLK;

// ---- A block id has the primary in its low byte, and above it the secondary or WHOLE.
constexpr u32 WHOLE = 0xFF;
constexpr u32 blockId(u32 p, u32 s) { return s << 8 | p; }
constexpr u32 primOf(u32 id) { return id & 0xFF; }
constexpr u32 secOf(u32 id) { return id >> 8; }
constexpr bool isWhole(u32 id) { return secOf(id) == WHOLE; }
constexpr u32 capacityOf(u32 id) { return isWhole(id) ? PRIM_BLK_SIZE : SEC_BLK_SIZE; }
constexpr u32 addressOf(u32 id) {
    return primOf(id) * PRIM_BLK_SIZE + (isWhole(id) ? 0 : secOf(id) * SEC_BLK_SIZE);
}
constexpr u32 calcPrimBlockId(u32 address) { return address / PRIM_BLK_SIZE; }
constexpr u32 firstDataSecBlk(u32 p) { return p < NUM_FILE_SYS_BLOCKS ? NUM_FILE_SYS_SEC_BLOCKS : 0; }
bool isValidBlkId(u32 id);  // one that a file may have

enum blkState_t : u8 {
    BLK_ALLOCATED,
    BLK_DEALLOCATED,  // stale, until its primary is erased
    BLK_ERASED,
    BLK_SECONDARY,  // a primary whose secondaries each have their own state
};
struct blkCount_t {  // of a primary's secondaries; an FS area counts only while it is stale
    u32 alloc, dealloc, erased;
    bool operator==(const blkCount_t&) const = default;
};

extern u32 numPrimaryBlocks, maxBlocksPerFile, numErasedSecBlocks;
extern blkState_t primBlkState[MAX_NUM_PRIMARY_BLOCKS];
extern blkState_t secBlkState[MAX_NUM_PRIMARY_BLOCKS][SEC_BLKS_PER_PRIM_BLK];
extern blkCount_t primBlkCount[MAX_NUM_PRIMARY_BLOCKS];

void resetBlocks();  // as many as the driver has, all erased; none when two logs don't fit
void checkCounts(u32 p);

void allocPrimBlk(u32 p);
void deallocPrimBlk(u32 p);
void erasePrimBlk(u32 p);   // it was erased, or allocated and never written
void retirePrimBlk(u32 p);  // out of use: it is allocated, and no file's
void allocSecBlk(u32 id);
void deallocSecBlk(u32 id);
void eraseSecBlk(u32 id);                                 // it was never written
void reuseSecBlk(u32 id);                                 // it holds, stale, what is wanted
int findFirstSecBlock(u32* id, u32 p, blkState_t state);  // outside the FS area; 1: there is none

// For ids of both kinds.
bool isBlkFree(u32 id);
void allocBlk(u32 id);
void releaseBlk(u32 id, bool written);

bool isFSErased(u32 p);
void allocFSArea(u32 p);
void deallocFSArea(u32 p);

}  // namespace mv::sffs

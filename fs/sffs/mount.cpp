// How the tables come about: from the log and a look at every block that no file has, or empty by a format.
#include <assert.h>

#include "bsp/board_support.h"
#include "fs/sffs/file_handler.h"
#include "fs/sffs/log.h"
#include "fs/sffs/service.h"

static bool init;

namespace mv {

using namespace sffs;

static void resetStore() {
    resetTables();
    resetBlocks();
    resetLog();
    resetRegion();
    resetService();
}

static bool overlap(u32 a, u32 b) { return primOf(a) == primOf(b) && (a == b || isWhole(a) || isWhole(b)); }

// False, with none taken, when one of them is another file's or comes twice.
static bool claimBlocks(const fileAllocEntry_t& entry) {
    for (u32 i = 0; i < entry.num; ++i) {
        if (!isBlkFree(entry.blkId[i])) return false;
        for (u32 before = 0; before < i; ++before)
            if (overlap(entry.blkId[before], entry.blkId[i])) return false;
    }
    for (u32 i = 0; i < entry.num; ++i) allocBlk(entry.blkId[i]);
    return true;
}

static void pruneFATAndDir() {
    for (fileAllocEntry_t& entry : FATTable)
        if (!entry.isFree && !(countNames(entry) && claimBlocks(entry))) dropFATEntry(entry);
    for (dirEntry_t& name : dirTable)
        if (name.FATId && contentsOf(name)->isFree) dropDirEntry(name);
}

static bool secBlksErased(u32 p, u32 first, u32 count) {
    bool erased = true;
    for (u32 s = first; s < first + count && erased; ++s) {
        bsp_idle_hook();
        erased = isErased(addressOf(blockId(p, s)), SEC_BLK_SIZE);
        bsp_idle_hook();
    }
    return erased;
}

static void verifySecBlks(u32 p) {
    if (p < NUM_FILE_SYS_BLOCKS && isFSErased(p) && !secBlksErased(p, 0, NUM_FILE_SYS_SEC_BLOCKS))
        deallocFSArea(p);
    for (u32 s = firstDataSecBlk(p); s < SEC_BLKS_PER_PRIM_BLK; ++s) {
        if (secBlkState[p][s] != BLK_ERASED || secBlksErased(p, s, 1)) continue;
        allocSecBlk(blockId(p, s));
        deallocSecBlk(blockId(p, s));
    }
}

// What no file has is stale, unless it proves to be erased.
static void verifyErasedState() {
    for (u32 p = 0; p < numPrimaryBlocks; ++p) {
        if (primBlkState[p] == BLK_ERASED && !secBlksErased(p, 0, SEC_BLKS_PER_PRIM_BLK)) deallocPrimBlk(p);
        if (primBlkState[p] == BLK_SECONDARY) verifySecBlks(p);
    }
}

int FileHandler::init() {
    const StoreGuard guard;
    assert(!::init);
    ::init = true;
    resetStore();
    if (numPrimaryBlocks == 0) return -1;
    if (readFSBlock()) {
        if (!replayLog() || fileSysVersion != VERSION) fileSysOverflow = fileSysDamaged = true;
        pruneFATAndDir();
    }
    verifyErasedState();
    return 0;
}

void FileHandler::format() {
    const StoreGuard guard;
    resetStore();
    for (u32 p = 0; p < numPrimaryBlocks; ++p) deallocPrimBlk(p);
}

}  // namespace mv

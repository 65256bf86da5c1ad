#include "fs/sffs/service.h"

#include <assert.h>

#include <algorithm>
#include <utility>

#include "fs/sffs/file_handler.h"
#include "fs/sffs/log.h"
#include "zyk/kprintf.h"

namespace mv {

using namespace sffs;

// ---- Erasing

static bool eraseInProgress;  // started, and not yet checked
static u32 erasePrimId;
static u8 failedErases[MAX_NUM_PRIMARY_BLOCKS];
static bool isFirstPass;

void sffs::resetService() {
    eraseInProgress = false;
    isFirstPass = true;
    std::ranges::fill(failedErases, 0);
}

static void findDeallocPrimBlks() {
    for (u32 p = 0; p < numPrimaryBlocks; ++p) {
        checkCounts(p);
        if (primBlkCount[p].alloc || !primBlkCount[p].dealloc) continue;
        if (p == fsid()) {
            relocateFS = true;
        } else {
            deallocPrimBlk(p);
        }
    }
}

// A block that the erase has not cleared stays deallocated, and so gets another, but not for ever.
static void checkErase() {
    constexpr u32 MOST_FAILURES = 5;
    if (eraseRunning() || !std::exchange(eraseInProgress, false)) return;
    const u32 id = erasePrimId;
    assert(primBlkState[id] == BLK_DEALLOCATED);
    if (isErased(id * PRIM_BLK_SIZE, PRIM_BLK_SIZE)) {
        erasePrimBlk(id);
        failedErases[id] = 0;
    } else if (++failedErases[id] == MOST_FAILURES) {
        kprintf("sffs: block %u can't be erased and is out of use\n", id);
        retirePrimBlk(id);
        if (id < NUM_FILE_SYS_BLOCKS) avoidFSBlk(id);
    }
}

// False when no block waits for one.
static bool startNextErase() {
    bool waiting = false;
    for (u32 p = 0; p < numPrimaryBlocks && !eraseInProgress; ++p) {
        if (primBlkState[p] != BLK_DEALLOCATED) continue;
        waiting = true;
        if (p == fsid()) continue;  // until the log has left it
        erasePrimId = p;
        startErase(p * PRIM_BLK_SIZE);
        eraseInProgress = true;
    }
    return waiting || eraseInProgress;
}

// ---- Choosing a move

// A move that the log can't take must not be followed by an erase before there is a new one.
static bool movesAreSafe() { return isFSErased(nextFSBlk()) || hasRoomForMove(); }

// Whether the others have room for all that lives in it: moves that end half-way only use up the room. The
// primary that the next log waits for has to be emptied in any case.
static bool canBeEmptied(u32 source, u32 spare = 0) {
    return (source == nextFSBlk() || movesAreSafe()) &&
           numErasedSecBlocks - primBlkCount[source].erased >= primBlkCount[source].alloc + spare;
}

namespace {

// The primary blocks that a move may go from or to; NONE where there is no such block.
struct Candidates {
    u32 source = NONE;        // the one with the fewest live, of those with stale ones that can be emptied
    u32 secondChoice = NONE;  // of the others of these, the same among those that have room
    u32 fullest = NONE;       // of those with room and nothing stale
    u32 lightest = NONE;      // of the same, if it holds anything
    u32 lastResort = NONE;    // the log's, when it has room and all else in it is stale
    u32 erased = NONE;
    bool eraseToCome = false;

    static u32 live(u32 p) { return p == NONE ? NONE : primBlkCount[p].alloc; }
    static u32 fill(u32 p) { return live(p) ? live(p) + firstDataSecBlk(p) : 0; }

    // A log that waits to be renewed keeps its primary from being erased, so that is the last source. When it
    // is full it has room for few moves, so the next log's primary is the first.
    static u32 rank(u32 p) {
        if ((fileSysOverflow || relocateFS) && p == fsid()) return SEC_BLKS_PER_PRIM_BLK;
        constexpr u32 SPARE = 32;  // each move that the flash refuses costs a block
        return fileSysOverflow && p == nextFSBlk() && canBeEmptied(p, SPARE) ? 0 : live(p);
    }

    void consider(u32 p) {
        const blkCount_t& count = primBlkCount[p];
        if (primBlkState[p] == BLK_DEALLOCATED) {
            eraseToCome = true;
        } else if (primBlkState[p] == BLK_ERASED) {
            erased = p;
        } else if (count.alloc && count.dealloc) {
            const bool better = canBeEmptied(p) && rank(p) < rank(source);
            const u32 other = better ? std::exchange(source, p) : p;
            if (live(other) < live(secondChoice) && primBlkCount[other].erased) secondChoice = other;
        } else if (!count.dealloc && count.erased) {
            if (fullest == NONE || fill(p) > fill(fullest)) fullest = p;
            if (count.alloc && canBeEmptied(p) && live(p) <= live(lightest)) lightest = p;
        } else if (p == fsid() && count.erased) {
            lastResort = p;
        }
    }
};

}  // namespace

static bool getGarbageCollectBlks(u32* from, u32* to) {
    Candidates c;
    for (u32 p = 0; p < numPrimaryBlocks; ++p) c.consider(p);
    *to = c.fullest != NONE ? c.fullest : c.erased;
    if (*to == NONE && !c.eraseToCome) *to = c.secondChoice != NONE ? c.secondChoice : c.lastResort;
    *from = c.source != NONE ? c.source : c.lightest;
    return *from != NONE && *to != NONE && *from != *to;
}

// ---- Moving

static fileAllocEntry_t* replaceBlkId(u32 oldId, u32 newId) {
    for (fileAllocEntry_t& entry : FATTable) {
        for (u32 i = 0; i < entry.num; ++i) {
            if (entry.blkId[i] != oldId) continue;
            entry.blkId[i] = newId;
            return &entry;
        }
    }
    return nullptr;
}

static void updateFATEntry(u32 oldId, u32 newId) {
    fileAllocEntry_t* const pFATEntry = replaceBlkId(oldId, newId);
    assert(pFATEntry != NULL);
    const u32 oldRecord = pFATEntry->recordOffset;
    if (oldRecord == NONE || !canLogMove(FATRecordSize(pFATEntry->num), primOf(newId))) return;
    fileSysLastAddr = writeFATEntry(*pFATEntry, fileSysLastAddr, idOf(*pFATEntry));
    if (!fileSysDamaged) markDeleted(oldRecord, ALLOCATION);
}

static u8 movedBytes[SEC_BLK_SIZE];

static void finishMove(u32 oldId, u32 newId) {
    if (!programFirmly(addressOf(newId), movedBytes, SEC_BLK_SIZE)) return deallocSecBlk(newId);
    deallocSecBlk(oldId);
    updateFATEntry(oldId, newId);
}

static void moveSecBlk(u32 from, u32 to) {
    u32 oldId = 0, newId = 0;
    const int ret =
        findFirstSecBlock(&newId, to, BLK_ERASED) | findFirstSecBlock(&oldId, from, BLK_ALLOCATED);
    assert(ret == 0);
    const ErasePause pause;
    allocSecBlk(newId);
    cachedRead(addressOf(oldId), movedBytes, SEC_BLK_SIZE);
    finishMove(oldId, newId);
}

// ---- A move that a power cut has ended. A store that is nearly full may have no room for another copy.

// Whether the moved bytes can still be programmed there.
static bool takesMovedBytes(u32 id) {
    u8 held[64];
    for (u32 at = 0; at < SEC_BLK_SIZE; at += sizeof held) {
        sf2_read(addressOf(id) + at, held, sizeof held);
        for (u32 i = 0; i < sizeof held; ++i)
            if (movedBytes[at + i] & ~held[i]) return false;
    }
    return true;
}

static bool findBegunCopy(u32* id) {
    for (u32 p = 0; p < numPrimaryBlocks; ++p)
        for (u32 s = firstDataSecBlk(p); s < SEC_BLKS_PER_PRIM_BLK && primBlkState[p] == BLK_SECONDARY; ++s)
            if (secBlkState[p][s] == BLK_DEALLOCATED && takesMovedBytes(*id = blockId(p, s))) return true;
    return false;
}

static bool resumeMove() {
    const ErasePause pause;
    for (u32 from = 0, oldId, newId; from < numPrimaryBlocks; ++from) {
        if (primBlkState[from] != BLK_SECONDARY || findFirstSecBlock(&oldId, from, BLK_ALLOCATED)) continue;
        cachedRead(addressOf(oldId), movedBytes, SEC_BLK_SIZE);
        if (!findBegunCopy(&newId)) continue;
        reuseSecBlk(newId);
        finishMove(oldId, newId);
        return true;
    }
    return false;
}

// The new log comes before the erase: the old one may still name blocks that have been given up since.
int FileHandler::service() {
    const StoreGuard guard;
    findDeallocPrimBlks();
    checkErase();
    if ((fileSysOverflow || relocateFS) && isFSErased(nextFSBlk())) copyFS();
    const bool erasing = startNextErase();
    const bool resumed = std::exchange(isFirstPass, false) && movesAreSafe() && resumeMove();
    if (u32 from, to; !resumed && getGarbageCollectBlks(&from, &to)) moveSecBlk(from, to);
    return erasing ? 0 : 1;
}

}  // namespace mv

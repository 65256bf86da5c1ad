/*
 * Tracks in memory which flash blocks are erased, allocated or deallocated; nothing here touches
 * the flash itself. A primary block is used either whole or split into secondary blocks, each with
 * a state of its own. Every change of state also updates the primary's counts and the total of
 * erased secondaries, so states must be changed through these functions. The leading secondaries
 * of the file system's primaries form an area that is handled as one.
 */
#include "fs/sffs/blocks.h"

#include <assert.h>

#include <algorithm>

namespace mv::sffs {

u32 numPrimaryBlocks, maxBlocksPerFile, numErasedSecBlocks;
blkState_t primBlkState[MAX_NUM_PRIMARY_BLOCKS];
blkState_t secBlkState[MAX_NUM_PRIMARY_BLOCKS][SEC_BLKS_PER_PRIM_BLK];
blkCount_t primBlkCount[MAX_NUM_PRIMARY_BLOCKS];

constexpr blkCount_t ALL_ALLOCATED{SEC_BLKS_PER_PRIM_BLK, 0, 0}, ALL_DEALLOCATED{0, SEC_BLKS_PER_PRIM_BLK, 0};
// Leaves out the secondaries before firstDataSecBlk(p), which are not for file data.
static blkCount_t allErased(u32 p) { return {0, 0, SEC_BLKS_PER_PRIM_BLK - firstDataSecBlk(p)}; }

bool isValidBlkId(u32 id) {
    const u32 p = primOf(id), s = secOf(id);
    if (p >= numPrimaryBlocks) return false;
    // The file system's primaries can't be given to a file whole, but their data secondaries can.
    return isWhole(id) ? p >= NUM_FILE_SYS_BLOCKS : s >= firstDataSecBlk(p) && s < SEC_BLKS_PER_PRIM_BLK;
}

void resetBlocks() {
    u32 size, blockSize;
    sf2_geometry(&size, &blockSize);
    // A flash too small for the file system counts as having no blocks, which makes every id
    // invalid.
    numPrimaryBlocks = size / blockSize < NUM_FILE_SYS_BLOCKS ? 0 : size / blockSize;
    assert(numPrimaryBlocks <= MAX_NUM_PRIMARY_BLOCKS);
    maxBlocksPerFile = numPrimaryBlocks + SEC_BLKS_PER_PRIM_BLK - NUM_FILE_SYS_BLOCKS;
    numErasedSecBlocks = 0;
    // Must come before the erasing below: setPrimBlk adds the difference to the old counts, and
    // leftovers would spoil the total just set to 0.
    std::ranges::fill(primBlkCount, blkCount_t{});
    for (u32 p = 0; p < numPrimaryBlocks; ++p) erasePrimBlk(p);
}

void checkCounts(u32 p) {
    const blkCount_t& count = primBlkCount[p];
    const u32 sum = count.alloc + count.dealloc + count.erased;
    // The smaller sum is that of a primary whose FS area is not counted; deallocFSArea adds the
    // area.
    assert(sum == SEC_BLKS_PER_PRIM_BLK || sum == allErased(p).erased);
    assert(primBlkState[p] != BLK_DEALLOCATED || count == ALL_DEALLOCATED);
    assert(primBlkState[p] != BLK_ERASED || count == allErased(p));
}

// ---- Primary blocks

static void setPrimBlk(u32 p, blkState_t state, blkCount_t count) {
    assert(p < numPrimaryBlocks);
    // Unsigned wrap is intended: going from 5 erased to 0 adds 2^32 - 5, which takes 5 off the
    // total.
    numErasedSecBlocks += count.erased - primBlkCount[p].erased;
    primBlkState[p] = state;
    primBlkCount[p] = count;
    std::ranges::fill(secBlkState[p], state);
}

void allocPrimBlk(u32 p) {
    assert(p >= NUM_FILE_SYS_BLOCKS && primBlkState[p] == BLK_ERASED);
    setPrimBlk(p, BLK_ALLOCATED, ALL_ALLOCATED);
}
void deallocPrimBlk(u32 p) { setPrimBlk(p, BLK_DEALLOCATED, ALL_DEALLOCATED); }
void erasePrimBlk(u32 p) { setPrimBlk(p, BLK_ERASED, allErased(p)); }
// Ends in the same state as allocPrimBlk but accepts any primary in any state; isBlkFree then
// refuses it until it is erased.
void retirePrimBlk(u32 p) { setPrimBlk(p, BLK_ALLOCATED, ALL_ALLOCATED); }

// ---- Secondary blocks

static void changeSecBlk(u32 id, blkState_t from, blkState_t to) {
    // Indexed by blkState_t, so the order must match the values of the allocated, deallocated and
    // erased states.
    static constexpr u32 blkCount_t::*counts[] = {&blkCount_t::alloc, &blkCount_t::dealloc,
                                                  &blkCount_t::erased};
    const u32 p = primOf(id), s = secOf(id);
    assert(isValidBlkId(id) && !isWhole(id));
    assert(primBlkState[p] == BLK_ERASED || primBlkState[p] == BLK_SECONDARY);
    assert(secBlkState[p][s] == from);
    // Stays so even when all its secondaries are erased again; only a change of the whole primary
    // ends the split.
    primBlkState[p] = BLK_SECONDARY;
    secBlkState[p][s] = to;
    --(primBlkCount[p].*counts[from]);
    ++(primBlkCount[p].*counts[to]);
    numErasedSecBlocks += u32(to == BLK_ERASED) - u32(from == BLK_ERASED);
}

void allocSecBlk(u32 id) { changeSecBlk(id, BLK_ERASED, BLK_ALLOCATED); }
void deallocSecBlk(u32 id) { changeSecBlk(id, BLK_ALLOCATED, BLK_DEALLOCATED); }
void eraseSecBlk(u32 id) { changeSecBlk(id, BLK_ALLOCATED, BLK_ERASED); }
void reuseSecBlk(u32 id) { changeSecBlk(id, BLK_DEALLOCATED, BLK_ALLOCATED); }

// Returns 0 when found; on 1, `id` is left unset.
int findFirstSecBlock(u32* id, u32 p, blkState_t state) {
    for (u32 s = firstDataSecBlk(p); s < SEC_BLKS_PER_PRIM_BLK; ++s) {
        if (secBlkState[p][s] != state) continue;
        *id = blockId(p, s);
        return 0;
    }
    return 1;
}

// ---- Both kinds

bool isBlkFree(u32 id) {
    return (isWhole(id) ? primBlkState[primOf(id)] : secBlkState[primOf(id)][secOf(id)]) == BLK_ERASED;
}

void allocBlk(u32 id) { isWhole(id) ? allocPrimBlk(primOf(id)) : allocSecBlk(id); }

// A block that was written can't be reused before a flash erase, so it becomes deallocated; an
// untouched one goes straight back to erased.
void releaseBlk(u32 id, bool written) {
    if (isWhole(id)) {
        written ? deallocPrimBlk(primOf(id)) : erasePrimBlk(primOf(id));
    } else {
        written ? deallocSecBlk(id) : eraseSecBlk(id);
    }
}

// ---- FS areas, whose secondaries all have one state

bool isFSErased(u32 p) { return secBlkState[p][0] == BLK_ERASED; }

// Leaves the counts alone, since the area is not part of the erased count.
static void setFSArea(u32 p, blkState_t state) {
    assert(primBlkState[p] == BLK_ERASED || primBlkState[p] == BLK_SECONDARY);
    primBlkState[p] = BLK_SECONDARY;
    std::fill_n(secBlkState[p], NUM_FILE_SYS_SEC_BLOCKS, state);
}

void allocFSArea(u32 p) {
    assert(isFSErased(p));
    setFSArea(p, BLK_ALLOCATED);
}

void deallocFSArea(u32 p) {
    setFSArea(p, BLK_DEALLOCATED);
    // The area now awaits erasing like the data, so it joins the count. A second call before the
    // primary is erased would count it twice and break checkCounts.
    primBlkCount[p].dealloc += NUM_FILE_SYS_SEC_BLOCKS;
}

}  // namespace mv::sffs

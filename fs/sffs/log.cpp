#include "fs/sffs/log.h"

#include <cstring>

#include "lib/util/bytes.h"
#include "zyk/libc/assert.h"

namespace mv::sffs {

u32 fileSysLastAddr;
u64 fileSysVersion;
bool fileSysOverflow, fileSysDamaged, relocateFS;

void resetLog() {
    fileSysLastAddr = PRIM_BLK_SIZE + FS_AREA_SIZE;
    fileSysVersion = VERSION;
    fileSysOverflow = fileSysDamaged = relocateFS = false;
}

// ---- Room

static bool fits(u32 bytes) { return fileSysLastAddr + bytes <= fileSysEnd(); }

// The next log's primary may have to be emptied and erased first. That takes a move for each of its 64 blocks
// of files, and in a full store up to as many again to make room for them.
static u32 reserveForMoves() {
    constexpr u32 MOVES = 2 * (SEC_BLKS_PER_PRIM_BLK - NUM_FILE_SYS_SEC_BLOCKS);
    return primBlkCount[nextFSBlk()].alloc ? MOVES * FATRecordSize(maxBlocksPerFile) : 0;
}

bool isFSOverflow(u32 bytes) {
    if (!fits(bytes + reserveForMoves())) fileSysOverflow = true;
    return fileSysOverflow;
}

// A move into a primary that is ready for the next log has no reserve, and needs none: that log is written
// before the block that it left is erased.
bool canLogMove(u32 bytes, u32 toPrim) {
    if (!isFSOverflow(bytes)) return true;
    return !fileSysDamaged && fits(bytes) && !(toPrim == nextFSBlk() && isFSErased(toPrim));
}

// ---- Records

static bool programGroup(u32 offset, u64 group) {
    u8 bytes[GROUP];
    store_be64(bytes, group);
    const ErasePause pause;
    return program(offset, bytes, GROUP);
}

bool writeTerminator(u32 offset) { return programGroup(offset, 0); }

// An allocation record's terminator goes first: it shows the end of one that the power has cut short.
static void writeRecord(u32 offset, recordType_t type, const u8* body, u32 n) {
    const ErasePause pause;
    const bool written = programGroup(offset, firstGroup(type, BEING_WRITTEN)) &&
                         (type != ALLOCATION || writeTerminator(offset + GROUP + n)) &&
                         program(offset + GROUP, body, n) && programGroup(offset, firstGroup(type, COMPLETE));
    if (!written) fileSysOverflow = fileSysDamaged = true;
}

u32 writeDirEntry(dirEntry_t& entry, u32 offset) {
    if (entry.isFree) return offset;
    u8 body[DIR_RECORD_SIZE - GROUP];
    std::memset(body, 0xFF, sizeof body);
    std::memcpy(body, entry.filename, NAME_LENGTH);
    store_be16(body + NAME_LENGTH, u16(entry.FATId));
    writeRecord(offset, DIRECTORY, body, sizeof body);
    entry.recordOffset = offset;
    return offset + DIR_RECORD_SIZE;
}

u32 writeFATEntry(fileAllocEntry_t& entry, u32 offset, u32 id) {
    if (entry.isFree) return offset;
    u8 body[FATRecordSize(MAX_BLKS_PER_FILE)] = {};
    store_be16(body, u16(id));
    store_be16(body + 2, u16(entry.num));
    store_be32(body + 4, entry.size);
    for (u32 i = 0; i < entry.num; ++i) store_be16(body + GROUP + 2 * i, u16(entry.blkId[i]));
    writeRecord(offset, ALLOCATION, body, FATRecordSize(entry.num) - 2 * GROUP);
    entry.recordOffset = offset;
    return offset + FATRecordSize(entry.num);
}

void markDeleted(u32 recordOffset, recordType_t type) {
    if (recordOffset != NONE && !programGroup(recordOffset, firstGroup(type, DELETED)))
        fileSysOverflow = true;
}

void dropDirEntry(dirEntry_t& entry) {
    markDeleted(entry.recordOffset, DIRECTORY);
    entry.clear();
}

void dropFATEntry(fileAllocEntry_t& entry) {
    markDeleted(entry.recordOffset, ALLOCATION);
    entry.clear();
}

void deallocFATEntry(fileAllocEntry_t& entry, u32 written) {
    for (u32 i = 0; i < entry.num; ++i) {
        releaseBlk(entry.blkId[i], written > 0);
        written -= min(written, capacityOf(entry.blkId[i]));
    }
    dropFATEntry(entry);
}

// ---- Headers

bool isHeaderValid(u32 p) {
    const u64 group = readGroup(p * PRIM_BLK_SIZE);
    return (group & ~u64(COMPLETE_BITS)) == firstGroup(HEADER, COMPLETE) &&
           group != firstGroup(HEADER, BEING_WRITTEN);
}

static bool beginHeader(u32 p) {
    u8 header[HEADER_SIZE];
    store_be64(header, firstGroup(HEADER, BEING_WRITTEN));
    store_be64(header + GROUP, VERSION);
    const ErasePause pause;
    return program(p * PRIM_BLK_SIZE, header, sizeof header);
}

void validateHeader(u32 p) { programGroup(p * PRIM_BLK_SIZE, firstGroup(HEADER, COMPLETE)); }

static bool retireHeader(u32 p) { return programGroup(p * PRIM_BLK_SIZE, 0) || !isHeaderValid(p); }

// ---- A new log

// Files that are being created reach the log when they are closed.
static u32 writeTables(u32 offset) {
    for (dirEntry_t& name : dirTable) {
        const fileAllocEntry_t* const contents = contentsOf(name);
        if (!contents || !contents->isUnfinished()) offset = writeDirEntry(name, offset);
    }
    for (fileAllocEntry_t& entry : FATTable)
        if (!entry.isUnfinished() && !entry.superseded) offset = writeFATEntry(entry, offset, idOf(entry));
    return offset;
}

static void releaseSuperseded() {
    for (fileAllocEntry_t& entry : FATTable) {
        if (!entry.superseded) continue;
        entry.recordOffset = NONE;
        deallocFATEntry(entry, entry.size);
    }
}

// The old log stays the one that a mount finds, until the area is erased for another try.
static void giveUpLog(u32 p) {
    deallocFSArea(p);
    for (dirEntry_t& name : dirTable) name.recordOffset = NONE;
    for (fileAllocEntry_t& entry : FATTable) entry.recordOffset = NONE;
    fileSysOverflow = true;
}

void copyFS() {
    const u32 oldFSBlk = fsid(), newFSBlk = nextFSBlk();
    const bool hadLog = secBlkState[oldFSBlk][0] == BLK_ALLOCATED;
    fileSysOverflow = fileSysDamaged = relocateFS = false;
    if (!beginHeader(newFSBlk)) return giveUpLog(newFSBlk);
    const u32 end = writeTables(newFSBlk * PRIM_BLK_SIZE + HEADER_SIZE);
    if (fileSysOverflow || (hadLog && !retireHeader(oldFSBlk))) return giveUpLog(newFSBlk);
    validateHeader(newFSBlk);

    fileSysLastAddr = end;
    assert(fileSysLastAddr <= fileSysEnd());
    fileSysVersion = VERSION;
    allocFSArea(newFSBlk);
    if (hadLog) deallocFSArea(oldFSBlk);
    releaseSuperseded();
}

}  // namespace mv::sffs

#include "fs/sffs/log.h"

#include <assert.h>

#include <cstring>

#include "lib/util/bytes.h"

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
bool hasRoomForMove() { return !fileSysDamaged && fits(FATRecordSize(maxBlocksPerFile)); }
bool canLogMove(u32 bytes, u32 toPrim) {
    if (!isFSOverflow(bytes)) return true;
    return !fileSysDamaged && fits(bytes) && !(toPrim == nextFSBlk() && isFSErased(toPrim));
}

// ---- Records

// Nothing can follow a record that is not whole.
static bool programGroup(u32 offset, u64 group) {
    u8 bytes[GROUP];
    store_be64(bytes, group);
    return programFirmly(offset, bytes, GROUP);
}

bool writeTerminator(u32 offset) { return programGroup(offset, 0); }

// An allocation record's terminator goes first: it shows the end of one that the power has cut short.
static bool writeRecord(u32 offset, recordType_t type, const u8* body, u32 n) {
    const ErasePause pause;
    const bool written = programGroup(offset, firstGroup(type, BEING_WRITTEN)) &&
                         (type != ALLOCATION || writeTerminator(offset + GROUP + n)) &&
                         programFirmly(offset + GROUP, body, n) &&
                         programGroup(offset, firstGroup(type, COMPLETE));
    if (!written) fileSysOverflow = fileSysDamaged = true;
    return written;
}

u32 writeDirEntry(dirEntry_t& entry, u32 offset) {
    if (entry.isFree) return offset;
    u8 body[DIR_RECORD_SIZE - GROUP];
    std::memset(body, 0xFF, sizeof body);
    std::memcpy(body, entry.filename, NAME_LENGTH);
    store_be16(body + NAME_LENGTH, u16(entry.FATId));
    if (writeRecord(offset, DIRECTORY, body, sizeof body)) entry.recordOffset = offset;
    return offset + DIR_RECORD_SIZE;
}

u32 writeFATEntry(fileAllocEntry_t& entry, u32 offset, u32 id) {
    if (entry.isFree) return offset;
    u8 body[FATRecordSize(MAX_BLKS_PER_FILE)] = {};
    store_be16(body, u16(id));
    store_be16(body + 2, u16(entry.num));
    store_be32(body + 4, entry.size);
    for (u32 i = 0; i < entry.num; ++i) store_be16(body + GROUP + 2 * i, u16(entry.blkId[i]));
    if (writeRecord(offset, ALLOCATION, body, FATRecordSize(entry.num) - 2 * GROUP))
        entry.recordOffset = offset;
    return offset + FATRecordSize(entry.num);
}

bool markDeleted(u32 recordOffset, recordType_t type) {
    const bool marked = recordOffset == NONE || programGroup(recordOffset, firstGroup(type, DELETED));
    if (!marked) fileSysOverflow = true;
    return marked;
}

bool dropDirEntry(dirEntry_t& entry) {
    const bool marked = markDeleted(entry.recordOffset, DIRECTORY);
    entry.clear();
    return marked;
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

bool isNamedInLog(const fileAllocEntry_t& entry) {
    if (!fileSysOverflow) return false;  // it says the same as the tables
    for (const dirEntry_t& name : dirTable) {
        if (name.isFree || name.recordOffset == NONE) continue;
        if (readGroup(name.recordOffset + GROUP + NAME_LENGTH) >> 48 == idOf(entry)) return true;
    }
    return false;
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
    return programFirmly(p * PRIM_BLK_SIZE, header, sizeof header);
}

bool validateHeader(u32 p) { return programGroup(p * PRIM_BLK_SIZE, firstGroup(HEADER, COMPLETE)); }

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

static bool hasLog() {
    return primBlkState[fsid()] == BLK_SECONDARY && secBlkState[fsid()][0] == BLK_ALLOCATED;
}

void avoidFSBlk(u32 p) {
    if (p == nextFSBlk() && !hasLog()) fileSysLastAddr = p * PRIM_BLK_SIZE + FS_AREA_SIZE;
}

namespace {
// The places of all records in the old log, which stays in force until the new one is whole.
class OldRecords {
  public:
    void keep() {
        each([](u32& kept, const u32& offset) { kept = offset; });
        _damaged = fileSysDamaged;
    }
    void restore() {
        each([](const u32& kept, u32& offset) { offset = kept; });
        fileSysDamaged = _damaged;
        fileSysOverflow = true;
    }

  private:
    template <class Action>
    void each(Action action) {
        for (u32 i = 0; i < MAX_DIR_ENTRIES; ++i) action(_names[i], dirTable[i].recordOffset);
        for (u32 i = 0; i < MAX_FAT_ENTRIES; ++i) action(_contents[i], FATTable[i].recordOffset);
    }

    u32 _names[MAX_DIR_ENTRIES], _contents[MAX_FAT_ENTRIES];
    bool _damaged;
};
}  // namespace

// False: the flash has failed, and the old log is still valid.
static bool writeLog(u32 p, u32* end) {
    fileSysOverflow = fileSysDamaged = false;
    if (!beginHeader(p)) return false;
    *end = writeTables(p * PRIM_BLK_SIZE + HEADER_SIZE);
    if (fileSysOverflow || (hasLog() && !retireHeader(fsid()))) return false;
    validateHeader(p);
    return true;
}

void copyFS() {
    static OldRecords oldRecords;
    const u32 oldFSBlk = fsid(), newFSBlk = nextFSBlk();
    const bool hadLog = hasLog();
    // A mount could not tell two headers apart that are both being written.
    if (hadLog && !isHeaderValid(oldFSBlk) && !validateHeader(oldFSBlk)) return;
    oldRecords.keep();
    u32 end;
    if (!writeLog(newFSBlk, &end)) {
        deallocFSArea(newFSBlk);  // until it is erased for another try
        return oldRecords.restore();
    }
    fileSysLastAddr = end;
    assert(fileSysLastAddr <= fileSysEnd());
    fileSysVersion = VERSION;
    relocateFS = false;
    allocFSArea(newFSBlk);
    if (hadLog) deallocFSArea(oldFSBlk);
    releaseSuperseded();
}

}  // namespace mv::sffs

// Reads the log back into the tables. fileSysLastAddr is the place of reading, and stays in the FS area.
#include "fs/sffs/log.h"

namespace mv::sffs {

// ---- Finding the log

static bool isHeaderBeingWritten(u32 p) {
    return readGroup(p * PRIM_BLK_SIZE) == firstGroup(HEADER, BEING_WRITTEN);
}

bool readFSBlock() {
    // With none valid, the power went between retiring the old header and validating the new one.
    // The new log was whole by then.
    const bool interrupted = !isHeaderValid(0) && !isHeaderValid(1);
    const auto counts = interrupted ? isHeaderBeingWritten : isHeaderValid;
    if (counts(0) == counts(1)) return false;
    const u32 p = counts(0) ? 0 : 1;
    const u64 version = readGroup(p * PRIM_BLK_SIZE + GROUP);
    if (version > VERSION) return false;
    if (interrupted) validateHeader(p);
    fileSysVersion = version;
    fileSysLastAddr = p * PRIM_BLK_SIZE + HEADER_SIZE;
    allocFSArea(p);
    return true;
}

// ---- Its records. Each function that reads one returns false for damage.

static bool pass(u32 bytes) {
    if (fileSysLastAddr + bytes > fileSysEnd()) return false;
    fileSysLastAddr += bytes;
    return true;
}

static bool isRestErased() { return isErased(fileSysLastAddr, fileSysEnd() - fileSysLastAddr); }

// One that was cut before its terminator gets one now, so that moves can still be recorded.
static bool passCutFATRecord() {
    if (!pass(FAT_FIXED_SIZE)) return false;
    if (fileSysLastAddr < fileSysEnd() && isRestErased()) {
        fileSysOverflow = true;
        writeTerminator(fileSysLastAddr);
    }
    while (pass(GROUP))
        if (readGroup(fileSysLastAddr - GROUP) == 0) return true;
    return false;
}

static bool isFatEntryOK(const fileAllocEntry_t& entry) {
    if (entry.num == 0 || entry.num > maxBlocksPerFile) return false;
    for (u32 i = 0; i < entry.num; ++i)
        if (!isValidBlkId(entry.blkId[i])) return false;
    return entry.size <= entry.capacity() &&
           entry.size > entry.capacity() - capacityOf(entry.blkId[entry.num - 1]);
}

// Returns the allocation id.
static u32 readFATEntryFixed(fileAllocEntry_t* entry, u32 offset) {
    const u64 group = readGroup(offset + GROUP);
    entry->clear();
    entry->isFree = false;
    entry->num = u16(group >> 32);
    entry->size = u32(group);
    entry->recordOffset = offset;
    return u32(group >> 48);
}

static void readFATEntryVariable(fileAllocEntry_t* entry) {
    for (u32 i = 0; i < min(entry->num, maxBlocksPerFile); ++i) {
        const u64 group = readGroup(entry->recordOffset + FAT_FIXED_SIZE + i / 4 * GROUP);
        entry->blkId[i] = u16(group >> (48 - i % 4 * 16));
    }
}

static bool readFATRecord(bool deleted) {
    fileAllocEntry_t entry;
    const u32 id = readFATEntryFixed(&entry, fileSysLastAddr);
    const bool terminated = pass(FATRecordSize(entry.num)) && readGroup(fileSysLastAddr - GROUP) == 0;
    if (terminated) readFATEntryVariable(&entry);
    if (deleted || !terminated || !isFatEntryOK(entry)) entry.clear();
    if (id >= 1 && id <= MAX_FAT_ENTRIES) FATTable[id - 1] = entry;
    return terminated;
}

static bool readDirRecord(bool deleted) {
    const u32 offset = fileSysLastAddr;
    if (!pass(DIR_RECORD_SIZE)) return false;
    char name[NAME_LENGTH + 1] = {};
    cachedRead(offset + GROUP, name, NAME_LENGTH);
    const u32 id = u32(readGroup(offset + GROUP + NAME_LENGTH) >> 48);

    dirEntry_t* entry = findDirEntry(name);
    if (!entry) entry = findFreeDirEntry();
    if (!entry) return true;
    if (deleted || id > MAX_FAT_ENTRIES) {
        entry->clear();
    } else {
        entry->take(name, id);
        entry->recordOffset = offset;
    }
    return true;
}

static bool readRecord() {
    const u64 group = readGroup(fileSysLastAddr);
    const u32 state = u32(group), type = state & ~STAGE_BITS;
    const auto untouched = [state](u32 bits) { return (state & bits) == bits; };
    if (group >> 32 != ONES || (type != DIRECTORY && type != ALLOCATION)) return false;
    if (untouched(COMPLETE_BITS)) {  // the power went while it was written
        if (untouched(BEGUN_BITS) || !untouched(DELETED_BITS)) return false;
        return type == DIRECTORY ? pass(DIR_RECORD_SIZE) : passCutFATRecord();
    }
    if (state & BEGUN_BITS || fileSysVersion != VERSION) return false;
    const bool deleted = !untouched(DELETED_BITS);
    return type == DIRECTORY ? readDirRecord(deleted) : readFATRecord(deleted);
}

bool replayLog() {
    while (fileSysLastAddr < fileSysEnd() && !isErased(fileSysLastAddr, GROUP))
        if (!readRecord()) return false;
    return isRestErased();
}

}  // namespace mv::sffs

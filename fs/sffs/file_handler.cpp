/*
 * Creates, reads, replaces, links and removes files by changing tables in memory and then adding
 * records to the log. All of a file's blocks are taken when it is created, transfers walk through
 * them in order, and closing either commits the contents under their name or gives the blocks
 * back. Each operation holds a StoreGuard for its whole length, since the tables and block counts
 * are shared. A handle points straight into the tables, so it must compare generations before it
 * uses them after a format.
 */
#include "fs/sffs/file_handler.h"

#include <assert.h>

#include <algorithm>
#include <cstring>
#include <utility>

#include "fs/sffs/log.h"

namespace mv {

using namespace sffs;

// ---- The blocks of a file

// These stay erased, so that the service pass can always empty a primary block.
constexpr u32 RESERVED_SEC_BLKS = SEC_BLKS_PER_PRIM_BLK - 1;
constexpr u32 MOST_IN_SEC_BLKS = PRIM_BLK_SIZE - SEC_BLK_SIZE;  // of a file; more takes a whole primary

// The first primary from `p` on in that state that has room, or NONE.
static u32 findPrimBlk(u32 p, blkState_t state) {
    // An FS area adds nothing to the erased count, so room found in primary 0 or 1 is room for
    // files.
    for (; p < numPrimaryBlocks; ++p)
        if (primBlkState[p] == state && primBlkCount[p].erased) return p;
    return NONE;
}

static bool appendBlk(fileAllocEntry_t& entry, u32 id) {
    // Checked before anything is taken: a secondary needs 127 + 1 = 128 erased blocks, a whole
    // primary 127 + 128 = 255.
    if (numErasedSecBlocks < RESERVED_SEC_BLKS + capacityOf(id) / SEC_BLK_SIZE) return false;
    assert(entry.num < maxBlocksPerFile);
    allocBlk(id);
    entry.blkId[entry.num++] = id;
    return true;
}

static bool allocFATEntry(fileAllocEntry_t& entry) {
    // 1,000,000 bytes take one whole primary (524,288); the 475,712 left are within 520,192 and
    // take 117 secondaries. On failure the blocks already appended stay in the entry, for the
    // caller to release.
    u32 left = entry.size;
    for (u32 p = NUM_FILE_SYS_BLOCKS; left > MOST_IN_SEC_BLKS; left -= min(left, PRIM_BLK_SIZE)) {
        p = findPrimBlk(p, BLK_ERASED);
        if (p == NONE || !appendBlk(entry, blockId(p, WHOLE))) return false;
    }
    for (u32 p = 0, id; left; left -= min(left, SEC_BLK_SIZE)) {
        p = findPrimBlk(p, BLK_SECONDARY);
        // Primaries that are already split are used up first; a whole erased one is broken into
        // only when none from `p` on has room.
        if (p == NONE) p = findPrimBlk(0, BLK_ERASED);
        if (p == NONE) return false;
        const int ret = findFirstSecBlock(&id, p, BLK_ERASED);
        assert(ret == 0);
        if (!appendBlk(entry, id)) return false;
    }
    return true;
}

// ---- Opening

static bool isOpenAtAll(const dirEntry_t& name) {
    // The count belongs to the contents, so a file opened under one name is also open under its
    // links.
    return name.beingWritten || (name.FATId && contentsOf(name)->openCount);
}

void FileHandler::begin(openMode_t mode, fileAllocEntry_t* entry) {
    _open = true;
    _generation = tableGeneration;
    _mode = mode;
    _entry = entry;
    if (!entry) return;
    entry->openMode = mode;
    ++entry->openCount;
}

int FileHandler::open(const char* name) {
    const StoreGuard guard;
    *this = {};
    const dirEntry_t* const found = findDirEntry(name);
    if (!found) return NOT_FOUND;
    // A name that is being replaced still has its old contents, but can't be opened until the
    // writer closes.
    if (found->beingWritten) return BUSY;
    begin(READING, contentsOf(*found));
    return 0;
}

int FileHandler::create(const char* name, u32 size) {
    const StoreGuard guard;
    *this = {};
    if (size == 0) return SIZE_ZERO;
    dirEntry_t* const found = findDirEntry(name);
    _name = found ? found : findFreeDirEntry();
    if (!_name) return NO_FREE_NAME;
    if (isOpenAtAll(*_name)) return BUSY;
    fileAllocEntry_t* const entry = findFreeFATEntry();
    if (!entry) return NO_FREE_ENTRY;
    if (size % GROUP) return SIZE_NOT_ALIGNED;
    entry->isFree = false;
    entry->size = size;
    if (!allocFATEntry(*entry)) {
        // Nothing was programmed, so with 0 bytes written the blocks go back as erased, not stale.
        deallocFATEntry(*entry, 0);
        return NO_SPACE;
    }
    _replacing = found;
    // An existing name keeps its old allocation id until commit, which is what lets a failed write
    // leave the old file in place.
    if (!found) _name->take(name, idOf(*entry));
    _name->beingWritten = true;
    begin(WRITING, entry);
    return 0;
}

// ---- Reading and writing

void FileHandler::transfer(u8* bytes, u32 n) {
    while (n && !_failed) {
        const u32 id = _entry->blkId[_blockIndex];
        // One piece never crosses a block: 200 bytes at offset 4000 of a secondary go as 96 and
        // then 104.
        const u32 addr = addressOf(id) + _blockOffset, doBytes = min(n, capacityOf(id) - _blockOffset);
        const ErasePause pause;
        if (_mode == READING) {
            cachedRead(addr, bytes, doBytes);
        } else {
            assert((addr % 8 == 0) && (doBytes % 8 == 0));
            // After a failure the counters stay at the start of this piece, so close() finds the
            // file incomplete and abandons it.
            _failed = !programErased(addr, bytes, doBytes);
            if (_failed) return;
        }
        bytes += doBytes;
        n -= doBytes;
        _transferred += doBytes;
        _blockOffset = (_blockOffset + doBytes) % capacityOf(id);
        if (_blockOffset == 0) ++_blockIndex;
    }
}

void FileHandler::write(u8* bytes, u32 n) {
    while (n && !_failed) {
        // Only whole groups are programmed. Of 20 bytes, 16 go directly and 4 are staged; a
        // following write of 10 completes that group with 4 and stages 6.
        const bool direct = !_staged && n >= GROUP;
        const u32 piece = direct ? n - n % GROUP : min(n, GROUP - _staged);
        if (direct) {
            transfer(bytes, piece);
        } else {
            std::memcpy(_staging + _staged, bytes, piece);
            _staged = (_staged + piece) % GROUP;
            if (!_staged) transfer(_staging, GROUP);
        }
        bytes += piece;
        n -= piece;
    }
}

int FileHandler::readWrite(void* buffer, u32 elementSize, u32 count, bool isRead) {
    const StoreGuard guard;
    if (formattedSince()) _open = false;
    if (!_open || !_entry || !buffer || !elementSize || isRead != (_mode == READING)) return 0;
    const u32 start = tell();
    assert(_entry->size >= tell());
    // Limiting the count before multiplying keeps the product within the file. With 10 bytes left
    // and elements of 4, a count of 5 becomes 2, or 8 bytes.
    const u32 n = min(count, (_entry->size - start) / elementSize) * elementSize;
    isRead ? transfer(static_cast<u8*>(buffer), n) : write(static_cast<u8*>(buffer), n);
    // Staged bytes count as moved. If their group then fails, tell() can fall below `start`, and
    // max keeps the difference from wrapping.
    return int((max(tell(), start) - start) / elementSize);  // a failure loses what was staged
}

// ---- Closing

// The log may go on giving contents to a name that the tables have taken them from.
static void releaseUnnamed(fileAllocEntry_t& entry, bool nameIsLeft = false) {
    if (countNames(entry)) return;
    // Contents that the log still names keep their blocks until copyFS has written a new log.
    // `nameIsLeft` covers a name whose record could not be marked: its entry is cleared, so a
    // search of the tables would miss it.
    entry.superseded = entry.recordOffset != NONE && (nameIsLeft || isNamedInLog(entry));
    if (!entry.superseded) deallocFATEntry(entry, entry.size);
}

// The old records are marked only once the new ones are complete.
void FileHandler::commit() {
    // The old contents and the old record's offset must be read first, as the lines below
    // overwrite both.
    fileAllocEntry_t* const old = _replacing ? contentsOf(*_name) : nullptr;
    const u32 oldNameRecord = _name->recordOffset;
    _name->FATId = idOf(*_entry);
    // Room is asked for both records at once, and the allocation goes first, so that no name in
    // the log refers to an allocation that is not there yet.
    if (!isFSOverflow(FATRecordSize(_entry->num) + DIR_RECORD_SIZE))
        fileSysLastAddr = writeFATEntry(*_entry, fileSysLastAddr, _name->FATId);
    if (!fileSysOverflow) fileSysLastAddr = writeDirEntry(*_name, fileSysLastAddr);
    const bool logged = !fileSysOverflow;
    if (old) releaseUnnamed(*old);
    if (logged) markDeleted(oldNameRecord, DIRECTORY);
}

void FileHandler::abandon() {
    // A replaced name still has its old contents and stays; only a name that create() added is
    // dropped.
    if (!_replacing) dropDirEntry(*_name);
    // A block that failed is not erased either.
    deallocFATEntry(*_entry, _failed ? _transferred + 1 : _transferred);
}

int FileHandler::close() {
    const StoreGuard guard;
    if (!std::exchange(_open, false)) return FAILED;
    // The format has reset the tables, so the entry's open count and the name must not be touched.
    if (formattedSince()) return _mode == READING ? 0 : FAILED;
    if (_entry) --_entry->openCount;
    if (_mode == READING) return 0;
    _name->beingWritten = false;
    // Bytes still staged are not in `_transferred`, so a file that ends in a partial group is not
    // whole.
    const bool whole = _transferred == _entry->size;
    whole ? commit() : abandon();
    return whole ? 0 : FAILED;
}

// ---- Names

int FileHandler::link(const char* newName, const char* existingName) {
    const StoreGuard guard;
    const dirEntry_t* const existing = findDirEntry(existingName);
    if (!existing || findDirEntry(newName)) return FAILED;
    if (existing->beingWritten) return IN_USE;
    dirEntry_t* const name = findFreeDirEntry();
    if (!name) return FAILED;
    name->take(newName, existing->FATId);
    // With a full log the link exists in memory only, until copyFS writes the tables; it still
    // succeeds.
    if (!isFSOverflow(DIR_RECORD_SIZE)) fileSysLastAddr = writeDirEntry(*name, fileSysLastAddr);
    return 0;
}

int FileHandler::remove(const char* name) {
    const StoreGuard guard;
    dirEntry_t* const found = findDirEntry(name);
    if (!found) return FAILED;
    if (isOpenAtAll(*found)) return IN_USE;
    // Fetched before the name is dropped, which clears its allocation id.
    fileAllocEntry_t* const entry = contentsOf(*found);
    const bool nameIsLeft = !dropDirEntry(*found);
    if (entry) releaseUnnamed(*entry, nameIsLeft);
    return 0;
}

fileInfo_t* FileHandler::list(fileInfo_t* buf, u32 index) {
    const StoreGuard guard;
    assert(buf != NULL);
    *buf = {};
    for (const dirEntry_t& name : dirTable) {
        // The index counts only names in use, in table order, so removing one between calls shifts
        // those behind it.
        if (name.isFree || index-- > 0) continue;
        std::ranges::copy(name.filename, buf->filename);
        if (const fileAllocEntry_t* const entry = contentsOf(name)) {
            buf->size = entry->size;
            buf->num = entry->num;
            std::copy_n(entry->blkId, entry->num, buf->blkId);
        }
        return buf;
    }
    return nullptr;
}

void FileHandler::getFSInfo(fsInfo_t* info) {
    constexpr u32 NOT_FOR_FILES = NUM_FILE_SYS_BLOCKS * FS_AREA_SIZE + RESERVED_SEC_BLKS * SEC_BLK_SIZE;
    const StoreGuard guard;
    *info = {};
    info->totalBytes = numPrimaryBlocks * PRIM_BLK_SIZE;
    // 16 primaries give 8,388,608 - 1,044,480 = 7,344,128 bytes; without any, the subtraction
    // would wrap.
    info->usableBytes = numPrimaryBlocks ? info->totalBytes - NOT_FOR_FILES : 0;
    info->fileSysBytes = FS_AREA_SIZE;
    for (const dirEntry_t& name : dirTable) info->numNames += !name.isFree;
    for (const fileAllocEntry_t& entry : FATTable) {
        // Counts contents, not names: links add nothing, while a file being written counts at its
        // full stated size, next to the one it replaces.
        if (entry.isFree || entry.superseded) continue;
        ++info->numFiles;
        info->usedBytes += entry.size;
        info->allocatedBytes += entry.capacity();
    }
}

}  // namespace mv

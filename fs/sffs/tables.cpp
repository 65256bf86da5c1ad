/*
 * Holds the store's names and files in two fixed tables in memory. A name leads to its file by
 * FATId, the place in FATTable plus 1, or 0 when it has no contents. StoreGuard locks the store,
 * and a thread that has one may take another, as the mutex is recursive.
 */
#include "fs/sffs/tables.h"

#include <assert.h>

#include <cstring>

#include "lib/util/mutex.h"

namespace mv::sffs {

static ZYKRecursiveMutex storeMutex;
StoreGuard::StoreGuard() { storeMutex.acquire(); }
StoreGuard::~StoreGuard() { storeMutex.release(); }

dirEntry_t dirTable[MAX_DIR_ENTRIES];
fileAllocEntry_t FATTable[MAX_FAT_ENTRIES];
u32 tableGeneration;

void dirEntry_t::clear() {
    *this = {};
    isFree = true;
    recordOffset = NONE;
}

void dirEntry_t::take(const char* name, u32 id) {
    // Clears the old name, so a shorter one leaves nothing of it behind; the argument must not
    // point into this entry. recordOffset stays NONE until the caller sets it.
    clear();
    std::memcpy(filename, name, strnlen(name, NAME_LENGTH));
    FATId = id;
    isFree = false;
}

void fileAllocEntry_t::clear() {
    *this = {};
    isFree = true;
    recordOffset = NONE;
}

u32 fileAllocEntry_t::capacity() const {
    u32 bytes = 0;
    for (u32 i = 0; i < num; ++i) bytes += capacityOf(blkId[i]);
    return bytes;
}

void resetTables() {
    for (dirEntry_t& name : dirTable) name.clear();
    for (fileAllocEntry_t& entry : FATTable) entry.clear();
    ++tableGeneration;
}

dirEntry_t* findDirEntry(const char* name) {
    // Names that agree in their first NAME_LENGTH characters are the same.
    for (dirEntry_t& entry : dirTable)
        if (!entry.isFree && std::strncmp(entry.filename, name, NAME_LENGTH) == 0) return &entry;
    return nullptr;
}

template <class Entry, u32 N>
static Entry* firstFree(Entry (&table)[N]) {
    for (Entry& entry : table)
        if (entry.isFree) return &entry;
    return nullptr;
}
dirEntry_t* findFreeDirEntry() { return firstFree(dirTable); }
fileAllocEntry_t* findFreeFATEntry() { return firstFree(FATTable); }

fileAllocEntry_t* contentsOf(const dirEntry_t& name) {
    assert(name.FATId <= MAX_FAT_ENTRIES);
    // Id 3 is FATTable[2].
    return name.FATId ? &FATTable[name.FATId - 1] : nullptr;
}

// Several names can share one entry; 0 means that none leads to it.
u32 countNames(const fileAllocEntry_t& entry) {
    const u32 id = idOf(entry);
    u32 count = 0;
    for (const dirEntry_t& name : dirTable) count += !name.isFree && name.FATId == id;
    return count;
}

}  // namespace mv::sffs

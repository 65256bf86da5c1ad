// The flash file store: up to 500 names without directories, of which the first 16 characters count. A file
// is written once, from start to end, at a size stated beforehand, and takes the place of the old one when it
// is closed. Any thread may call once the store is started (fs/sffs/sffs.h). An object is one open file.
#pragma once
#include "fs/sffs/tables.h"

namespace mv {

struct fileInfo_t {
    char filename[sffs::NAME_LENGTH + 1];
    u32 size;
    u32 num;
    u32 blkId[sffs::MAX_BLKS_PER_FILE];
};

struct fsInfo_t {
    u32 totalBytes;
    u32 usableBytes;
    u32 fileSysBytes;    // room for the log
    u32 usedBytes;       // the sizes of the files
    u32 allocatedBytes;  // of their blocks
    u32 numNames;
    u32 numFiles;
};

class FileHandler {
  public:
    // All operations return 0 when they succeed.
    enum { NOT_FOUND = 2, BUSY = 3 };  // open; BUSY: create too
    enum { NO_FREE_NAME = 2, NO_FREE_ENTRY = 4, NO_SPACE, SIZE_ZERO, SIZE_NOT_ALIGNED };  // create
    enum { FAILED = 1, IN_USE = 2 };  // close, link, remove

    // Both want a handle that is closed.
    int open(const char* name);
    int create(const char* name, u32 size);  // a multiple of 8
    // Returns the whole elements moved. After a write that the flash did not take, only close() is left.
    int readWrite(void* buffer, u32 elementSize, u32 count, bool isRead);
    u32 tell() const { return _transferred + _staged; }
    int close();  // FAILED: it was not open, or not written to its end; then the old file stays

    static int link(const char* newName, const char* existingName);
    static int remove(const char* name);
    static fileInfo_t* list(fileInfo_t* buf, u32 index);  // null past the last name
    static void getFSInfo(fsInfo_t* info);

    static int init();     // mounts, once; -1: the region is too small
    static void format();  // forgets all files; the service passes that follow erase every block
    static int service();  // one bounded pass of reclaiming; 1: no block is left to erase

  private:
    bool formattedSince() const { return _generation != sffs::tableGeneration; }
    void begin(sffs::openMode_t mode, sffs::fileAllocEntry_t* entry);
    void transfer(u8* bytes, u32 n);
    void write(u8* bytes, u32 n);
    void commit();
    void abandon();

    bool _open = false;
    u32 _generation = 0;
    sffs::openMode_t _mode = sffs::READING;
    sffs::fileAllocEntry_t* _entry = nullptr;  // null: a name without contents
    u32 _blockIndex = 0;
    u32 _blockOffset = 0;
    u32 _transferred = 0;

    // Of a file that is written:
    sffs::dirEntry_t* _name = nullptr;
    bool _replacing = false;  // the name was there before
    bool _failed = false;
    u8 _staging[sffs::GROUP] = {};  // the start of a group that is not yet whole
    u32 _staged = 0;
};

}  // namespace mv

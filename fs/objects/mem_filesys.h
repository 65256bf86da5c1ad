// Files in memory that their owner provides: each keeps its content from one opening to the next. In a
// MemFilesys a file object belongs to a name from its creation until the name is removed.
#pragma once
#include "fs/objects/filesys.h"
#include "lib/util/containers/map.h"

namespace mv {

class MemFile final : public ZAQFile {
  public:
    int setWorkingBuffer(void* buffer, u32 capacity) override;  // for an empty file
    int setContent(void* buffer, u32 size);                     // for one that fills the buffer
    int open(const char* name, char mode) override;             // the name is only for messages
    int close() override;
    int seek(u32 offset, int) override { return _buf.seek(offset); }  // where to read; not past the end
    u32 size() override { return _buf.size; }                         // while written: the buffer's
    EMemBuf* rdbuf() override { return &_buf; }
    bool is_open() const override { return _open; }

  private:
    EMemBuf _buf;
    void* _buffer = nullptr;
    u32 _capacity = 0;
    u32 _length = 0;
    char _mode = 0;
    bool _open = false;
};

class MemFilesys final : public ZAQFilesys {
  public:
    bool dirExists(const char*) override { return true; }
    int mkdir(const char*) override { return -1; }
    ZAQDir* openDirectory(const char*) override { return nullptr; }
    int removeFile(const char* name) override;  // an open file keeps its content until it is closed
    ZAQFile* openFile(const char* name, char mode) override;
    bool isOpen(ZAQFile* file) override;  // or has a name

    // The steps of openFile and removeFile, for a caller that holds the lock.
    using ZAQFilesys::addFile;
    ZAQFile* findFile(const char* name) const;
    ZAQFile* openExisting(const char* name, char mode);
    int addFile(const char* name, ZAQFile* file);  // -1: too many names, or too long a one
    ZAQFile* createFile(const char* name);
    void erase(const char* name);

  private:
    using entry = Pair<String<128>, ZAQFile*>;
    Pool<entry, 80> _pool;
    FixedPList<80> _order;
    MapBase<String<128>, ZAQFile*> _files{&_pool, &_order};
};

}  // namespace mv

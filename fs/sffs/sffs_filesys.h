// The flash store as a file system object, with its one directory "". Its owner adds SFFSFile objects, each
// with a working buffer 8 bytes larger than the longest file that it is to write, and SFFSDir objects.
#pragma once
#include "fs/objects/filesys.h"
#include "fs/sffs/sffs_buf.h"

namespace mv {

class SFFSFile final : public ZAQFile {
  public:
    int setWorkingBuffer(void* buffer, u32 size) override { return _buf.setbuf(buffer, size) ? 0 : -1; }
    int open(const char* name, char mode) override { return _buf.open(name, mode); }
    int close() override;  // stores what was written
    ESFFSBuf* rdbuf() override { return &_buf; }
    bool is_open() const override { return _buf.is_open(); }

  private:
    ESFFSBuf _buf;
};

class SFFSDir final : public ZAQDir {
  public:
    int open(const char* path) override;
    int read(cf_dirent* entry) override;  // sizes are the store's, with header and filler
    int close() override;
    bool is_open() const override { return _open; }

  private:
    u32 _index = 0;
    bool _open = false;
};

class SFFSFilesys final : public ZAQFilesys {
  public:
    explicit SFFSFilesys(MutexBase* lock) { init(lock); }

    bool dirExists(const char* path) override { return !*path; }
    int mkdir(const char*) override { return -1; }
    ZAQDir* openDirectory(const char* path) override;
    int removeFile(const char* path) override;                // as FileHandler::remove
    ZAQFile* openFile(const char* path, char mode) override;  // directories in the path don't matter
};

}  // namespace mv

// Records of the settings (fs/settings/nvcfg.h) as files: a table names them. What was written is stored when
// the file is closed. The lock must be one that its holder may take again, and all file objects must be
// NVFiles.
#pragma once
#include "fs/objects/filesys.h"
#include "fs/settings/nv_buf.h"

namespace mv {

class NVFile final : public ZAQFile {
  public:
    int setWorkingBuffer(void* buffer, u32 size) override;  // less than 64 KB, before the first opening
    using ZAQFile::open;
    int open(u16 id, char mode) { return _buf.open(id, mode); }
    int close() override;
    ENVBuf* rdbuf() override { return &_buf; }
    bool is_open() const override { return _buf.is_open(); }

  private:
    ENVBuf _buf;
};

struct nv_file_name {
    char name[128];
    s32 id;  // negative: none
};

class NVFilesys final : public ZAQFilesys {
  public:
    NVFilesys(MutexBase* lock, const nv_file_name* table, u32 length);

    bool dirExists(const char* path) override { return !*path; }
    int mkdir(const char*) override { return -1; }
    ZAQDir* openDirectory(const char*) override { return nullptr; }
    int removeFile(const char* path) override;
    ZAQFile* openFile(const char* path, char mode) override;  // directories in the path don't matter
    void flush() override;

    s32 lookupId(const char* name) const;  // -1: not listed

  private:
    const nv_file_name* _table;
    u32 _length;
};

}  // namespace mv

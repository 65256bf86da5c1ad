// The files of the flash archive (fs/flash/archive.h) as file objects: they are only read, in place.
#pragma once
#include "fs/objects/filesys.h"

namespace mv {

class CompFile final : public ZAQFile {
  public:
    int open(const char* name, char mode) override;  // -1: not mode 'r', -2: no such file
    int read(void* buffer, u32 n) override;
    int write(const void*, u32) override { return -1; }
    int close() override;
    int seek(u32 offset, int whence) override;  // 0, or -1 for a whence other than 0 and behind the end
    u32 size() override { return _size; }
    EMemBuf* rdbuf() override;  // at the start of the file with each call
    bool is_open() const override { return _data; }

  private:
    const u8* _data = nullptr;
    u32 _position = 0;
    u32 _size = 0;
    EMemBuf _buf;
};

class CompFilesys final : public ZAQFilesys {
  public:
    bool dirExists(const char*) override { return false; }
    int mkdir(const char*) override { return -1; }
    ZAQDir* openDirectory(const char*) override { return nullptr; }
    int removeFile(const char*) override { return -1; }
    ZAQFile* openFile(const char* name, char = 'r') override;  // whatever the mode, to read
};

}  // namespace mv

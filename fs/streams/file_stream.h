// Files by device and path (fs/devfile/devfile.h) as streams, and the CompactFlash card's as file objects.
// Each embeds a handle of 33 KB.
#pragma once
#include "fs/media/file_sys_handler.h"
#include "fs/objects/filesys.h"
#include "fs/streams/file_buf.h"

namespace mv {

// One that "cf:" names can be opened with.
struct card_devfile_t : devfile_t {
    card_devfile_t() { state.handle = &handle; }
    fs_handle handle;
};

class EFileBuf final : public FileBuf {
  public:
    ~EFileBuf() { close(); }

    int open(const char* path, char mode);  // '\' is as good as '/'; 'w' starts an empty file
    int close();                            // -1 too when not everything could be written
    int size() { return devfile_size(&_file); }

  private:
    int read_at(u32 offset, void* buffer, u32 n) override { return devfile_read(&_file, offset, buffer, n); }
    int write_at(u32 offset, const void* data, u32 n) override {
        _file.handle.seek(offset, 0);  // the card takes all data where its handle is
        return devfile_write(&_file, offset, data, n);
    }

    card_devfile_t _file;
};

class EFileStream final : public ZAQFile {
  public:
    int open(const char* path, char mode) override;  // "name", "/name" and "cf:name" are the same
    int close() override { return _buf.close(); }
    int seek(u32 offset, int whence) override { return int(_buf.seek(offset, whence)); }
    u32 size() override { return u32(_buf.size()); }
    EFileBuf* rdbuf() override { return &_buf; }
    bool is_open() const override { return _buf.opened(); }

  private:
    EFileBuf _buf;
};

}  // namespace mv

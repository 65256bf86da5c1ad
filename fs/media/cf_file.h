// The CompactFlash card's files without the device layer and its lock: a stream for what is read often, and
// whole files for the self-test. "/card1/NAME" is a path, "cf:NAME" or "NAME" a name. A stream embeds a
// handle of 33 KB.
#pragma once
#include "fs/media/file_sys_handler.h"
#include "fs/objects/filesys.h"
#include "fs/streams/file_buf.h"

namespace mv {

class CFFileBuf final : public FileBuf {
  public:
    ~CFFileBuf() { close(); }

    int open(const char* path, char mode);                    // 'w' starts an empty file
    int open(const char* path) { return open(path, _mode); }  // as the last one
    int close();                                              // -1 too when not everything could be written
    int abandon();                                            // closes without writing what is pending
    u32 size();

  private:
    int read_at(u32 offset, void* buffer, u32 n) override;
    int write_at(u32 offset, const void* data, u32 n) override;

    fs_handle _handle;
    char _mode = 'r';
};

class CFFileStream final : public ZAQFile {
  public:
    int open(const char* name, char mode) override;
    int close() override { return _buf.close(); }
    int seek(u32 offset, int whence) override { return int(_buf.seek(offset, whence)); }
    u32 size() override { return _buf.size(); }
    CFFileBuf* rdbuf() override { return &_buf; }
    bool is_open() const override { return _buf.opened(); }

  private:
    CFFileBuf _buf;
};

// "/card1/NAME"; false when the buffer is too small for it.
bool cf_path(char* path, u32 size, const char* name);
u32 cf_size(fs_handle* h);  // of the open file

// Each opens the file, does its work and closes it; less than 0: it failed.
int cf_test_create_file(fs_handle* h, const char* path, u32 position, const void* data, u32 length);
int cf_test_read_file(fs_handle* h, const char* path, u32 position, void* buffer, u32 length);
u32 cf_size_of_path(fs_handle* h, const char* path);  // 0 too when there is no such file

inline int cf_open_path(fs_handle* h, const char* path) { return h->open(path); }
inline int cf_create_path(fs_handle* h, const char* path) { return h->create(path); }
inline int cf_remove_path(const char* path) { return FileSysHandler::remove(path); }

inline int cfdev_stub_true(u32, u32) { return 1; }

}  // namespace mv

// File systems as objects. A file system hands out the file and directory objects that its owner gave it at
// the start, the first one that is closed, so opening never allocates; none are ever deleted, and `delete` on
// one does not compile. An open object belongs to one thread at a time.
#pragma once
#include "fs/devfile/devfile.h"
#include "fs/streams/stream_buf.h"

namespace mv {

class MutexBase;

class ZAQFile {
  public:
    virtual int setWorkingBuffer(void*, u32) { return 0; }
    virtual int open(const char*, char) { return 0; }  // mode 'r' or 'w'; negative when it fails
    // Both return the bytes moved, or less than 0.
    virtual int read(void* buffer, u32 n) { return int(rdbuf()->xsgetn(buffer, n)); }
    virtual int write(const void* data, u32 n) { return int(rdbuf()->xsputn(data, n)); }
    virtual int close() = 0;
    virtual int seek(u32, int) { return 0; }  // whence 0: from the start, 1: from here
    virtual u32 size() { return 0; }
    virtual EStreamBuf* rdbuf() = 0;
    virtual bool is_open() const = 0;

  protected:
    ~ZAQFile() = default;
};

class ZAQDir {
  public:
    virtual int open(const char* path) = 0;
    virtual int read(cf_dirent* entry) = 0;  // 1: an entry, 0: the end, -1: not open
    virtual int close() = 0;
    virtual bool is_open() const = 0;

  protected:
    ~ZAQDir() = default;
};

class ZAQFilesys {
  public:
    virtual bool dirExists(const char* path) = 0;
    virtual int mkdir(const char* path) = 0;
    virtual ZAQDir* openDirectory(const char* path) = 0;
    virtual int removeFile(const char* path) = 0;
    virtual ZAQFile* openFile(const char* path, char mode) = 0;
    virtual int closeFile(ZAQFile* file) { return file->close(); }
    virtual void flush() {}
    virtual bool isOpen(ZAQFile* file) { return file->is_open(); }

    void init(MutexBase* lock);  // forgets all objects
    int addFile(ZAQFile* file);  // 0, or -1 when there is no slot left
    int addDir(ZAQDir* dir);
    ZAQFile* allocFile();  // a closed one, or null
    ZAQDir* allocDir();
    int closeDir(ZAQDir* dir) { return dir->close(); }
    void lock();
    void unlock();
    MutexBase* lockObject() { return _lock; }

  protected:
    ~ZAQFilesys() = default;

  private:
    ZAQFile* _files[80] = {};
    ZAQDir* _dirs[4] = {};
    MutexBase* _lock = nullptr;
};

class filesys_guard {
  public:
    explicit filesys_guard(ZAQFilesys* fs) : _fs(fs) { fs->lock(); }
    ~filesys_guard() { _fs->unlock(); }
    filesys_guard(const filesys_guard&) = delete;

  private:
    ZAQFilesys* _fs;
};

}  // namespace mv

// The CompactFlash card as a file system object. Its files are EFileStream objects, its directories FATDir
// objects, about 33 KB each. The lock must be one that its holder may take again.
#pragma once
#include "fs/streams/file_stream.h"

namespace mv {

class FATDir final : public ZAQDir {
  public:
    int open(const char* path) override;  // "fonts" and "cf:/fonts/" are the same
    int read(cf_dirent* entry) override;  // files only
    int close() override;
    bool is_open() const override { return _open; }

  private:
    card_devfile_t _file;
    u32 _index = 0;
    bool _open = false;
};

class FATFilesys final : public ZAQFilesys {
  public:
    explicit FATFilesys(const char* root = nullptr) { setRoot(root); }
    void setRoot(const char* root);  // a directory that all paths begin in; null: the card's own
    void setVerbose(bool verbose) { _verbose = verbose; }

    bool dirExists(const char* path) override;
    int mkdir(const char* path) override;
    ZAQDir* openDirectory(const char* path) override;
    int removeFile(const char* path) override;
    ZAQFile* openFile(const char* path, char mode) override;

  private:
    char _root[255] = {};
    bool _verbose = true;
};

}  // namespace mv

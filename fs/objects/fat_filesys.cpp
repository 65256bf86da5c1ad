#include "fs/objects/fat_filesys.h"

#include "fs/devfile/paths.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

static const char* without_prefix(const char* path) {
    if (str_starts_with(path, "cf:")) path += 3;
    return *path == '/' ? path + 1 : path;
}

// The whole name of what the path means from a root directory on; false when it is too long.
static bool card_name(char (&name)[128], const char* root, const char* path) {
    if (ksnprintf(name, sizeof name, "cf:%s%s", root, without_prefix(path)) >= int(sizeof name)) return false;
    path_use_slashes(name);
    return true;
}

// ---- Directories

int FATDir::open(const char* path) {
    char name[128], directory[128];
    if (_open || !card_name(name, "", path) || !path_to_directory(directory, sizeof directory, name))
        return -1;
    if (devfile_opendir(&_file, directory) < 0) return -1;
    _index = 0;
    _open = true;
    return 0;
}

int FATDir::read(cf_dirent* entry) {
    if (!_open) return -1;
    const int result = devfile_readdir(&_file, _index, entry);
    if (result > 0) _index += u32(result);
    return result;
}

int FATDir::close() {
    if (!_open) return -1;
    _open = false;
    return devfile_closedir(&_file);
}

// ---- The file system

void FATFilesys::setRoot(const char* root) {
    strrcpy(_root, root ? without_prefix(root) : "", sizeof _root - 1);
    if (*_root) path_add_slash(_root);
}

bool FATFilesys::dirExists(const char* path) {
    const filesys_guard guard(this);
    ZAQDir* const dir = openDirectory(path);
    return dir && dir->close() == 0;
}

int FATFilesys::mkdir(const char* path) {
    const filesys_guard guard(this);
    char name[128];
    return card_name(name, _root, path) ? path_mkdir(name) : -1;
}

ZAQDir* FATFilesys::openDirectory(const char* path) {
    const filesys_guard guard(this);
    ZAQDir* const dir = allocDir();
    if (!dir) {
        kprintf("FATFilesys::openDirectory(%s): could not allocDir()\n", path);
        return nullptr;
    }
    char name[128];
    return card_name(name, _root, path) && dir->open(name) >= 0 ? dir : nullptr;
}

int FATFilesys::removeFile(const char* path) {
    const filesys_guard guard(this);
    char name[128];
    devfile_t f;
    return card_name(name, _root, path) ? devfile_remove(&f, name) : -1;
}

ZAQFile* FATFilesys::openFile(const char* path, char mode) {
    const filesys_guard guard(this);
    ZAQFile* const file = allocFile();
    if (!file) {
        kprintf("FATFilesys::openFile(%s, %c): could not allocFile()\n", path, mode);
        return nullptr;
    }
    char name[128];
    if (card_name(name, _root, path) && file->open(name, mode) >= 0) return file;
    if (_verbose) kprintf("FATFilesys::open(): file->open %s %c failed\n", without_prefix(name), mode);
    return nullptr;
}

}  // namespace mv

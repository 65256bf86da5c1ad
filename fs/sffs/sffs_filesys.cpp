/*
 * Joins the flash store to the file system interface. SFFSFilesys gets a file or directory object
 * and opens it under one lock, and returns null when either step fails. SFFSDir then steps through
 * FileHandler::list() by index, and SFFSFile works through its ESFFSBuf.
 */
#include "fs/sffs/sffs_filesys.h"

#include "fs/devfile/paths.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

int SFFSFile::close() {
    // Has to precede close(), which would drop what the buffer holds. The stream is closed even if
    // this fails, and either failure gives -1.
    const int written = _buf.finalise();
    return _buf.close() == 0 ? written : -1;
}

// ---- The directory

int SFFSDir::open(const char* path) {
    if (_open || *path) return -1;
    _index = 0;
    _open = true;
    return 0;
}

int SFFSDir::read(cf_dirent* entry) {
    if (!_open) return -1;
    fileInfo_t info;
    if (!FileHandler::list(&info, _index)) return 0;
    ++_index;
    *entry = {};
    entry->blocks = info.num;
    entry->size = info.size;
    entry->name_length = u8(strrcpy(entry->name, info.filename, sizeof entry->name));
    return 1;
}

int SFFSDir::close() {
    _open = false;
    return 0;
}

// ---- The file system

ZAQDir* SFFSFilesys::openDirectory(const char* path) {
    const filesys_guard guard(this);
    ZAQDir* const dir = allocDir();
    if (!dir) kprintf("SFFSFilesys::openDirectory(%s): could not allocDir()\n", path);
    return dir && dir->open(path) >= 0 ? dir : nullptr;
}

int SFFSFilesys::removeFile(const char* path) {
    const filesys_guard guard(this);
    return FileHandler::remove(path);
}

ZAQFile* SFFSFilesys::openFile(const char* path, char mode) {
    const filesys_guard guard(this);
    ZAQFile* const file = allocFile();
    if (!file) kprintf("SFFSFilesys::openFile(%s, %c): could not allocFile()\n", path, mode);
    // Only the last part counts: a/b.txt opens b.txt.
    const char* const name = path_basename(path);
    return file && name && file->open(name, mode) >= 0 ? file : nullptr;
}

}  // namespace mv

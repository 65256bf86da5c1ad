#include "fs/objects/nv_filesys.h"

#include <cstring>

#include "fs/devfile/paths.h"
#include "fs/settings/nvcfg.h"
#include "zyk/kprintf.h"

namespace mv {

int NVFile::setWorkingBuffer(void* buffer, u32 size) {
    if (_buf.setbuf(buffer, size)) return 0;
    kprintf("NVFile::setWorkingBuffer(%p, %u): failed\n", buffer, size);
    return -1;
}

int NVFile::close() {
    const int result = _buf.commit();
    _buf.cancel();
    return result;
}

NVFilesys::NVFilesys(MutexBase* lock, const nv_file_name* table, u32 length)
    : _table(table), _length(length) {
    init(lock);
}

s32 NVFilesys::lookupId(const char* name) const {
    for (u32 i = 0; i < _length; ++i) {
        if (strcmp(_table[i].name, name) == 0) return _table[i].id;
    }
    return -1;
}

ZAQFile* NVFilesys::openFile(const char* path, char mode) {
    const filesys_guard guard(this);
    const char* const name = path_basename(path);
    const s32 id = name ? lookupId(name) : -1;
    if (id < 0) return nullptr;
    NVFile* const file = static_cast<NVFile*>(allocFile());
    if (!file) {
        kprintf("NVFilesys::openFile(%s, %c): could not allocFile()\n", path, mode);
        return nullptr;
    }
    return file->open(u16(id), mode) >= 0 ? file : nullptr;
}

int NVFilesys::removeFile(const char* path) {
    const s32 id = lookupId(*path == '/' ? path + 1 : path);
    return id < 0 ? -1 : nvcfg_delete(u16(id));
}

void NVFilesys::flush() { nvcfg_flush(); }

}  // namespace mv

#include "fs/objects/filesys.h"

#include <algorithm>
#include <iterator>

#include "lib/util/mutex.h"
#include "zyk/kprintf.h"

namespace mv {

void ZAQFilesys::init(MutexBase* lock) {
    std::fill(std::begin(_files), std::end(_files), nullptr);
    std::fill(std::begin(_dirs), std::end(_dirs), nullptr);
    _lock = lock;
}

void ZAQFilesys::lock() { _lock->acquire(); }
void ZAQFilesys::unlock() { _lock->release(); }

template <class T, u32 N>
static int add(T* (&slots)[N], T* object) {
    for (T*& slot : slots) {
        if (slot) continue;
        slot = object;
        return 0;
    }
    return -1;
}
int ZAQFilesys::addFile(ZAQFile* file) { return add(_files, file); }
int ZAQFilesys::addDir(ZAQDir* dir) { return add(_dirs, dir); }

ZAQFile* ZAQFilesys::allocFile() {
    for (ZAQFile* file : _files) {
        if (file && !isOpen(file)) return file;
    }
    kprintf("ZAQFilesys::allocFile()::unsuccessful, returning NULL");
    return nullptr;
}

ZAQDir* ZAQFilesys::allocDir() {
    for (ZAQDir* dir : _dirs) {
        if (dir && !dir->is_open()) return dir;
    }
    kprintf("ZAQFilesys::allocDir()::unsuccessful, returning NULL");
    return nullptr;
}

}  // namespace mv

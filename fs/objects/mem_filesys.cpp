#include "fs/objects/mem_filesys.h"

#include "zyk/kprintf.h"

namespace mv {

// ---- Files

int MemFile::setWorkingBuffer(void* buffer, u32 capacity) {
    if (!_buf.attach(buffer, capacity)) {
        kprintf("MemFile::setWorkingBuffer(%p, %u): failed\n", buffer, capacity);
        return -1;
    }
    _buffer = buffer;
    _capacity = capacity;
    _length = 0;
    return 0;
}

int MemFile::setContent(void* buffer, u32 size) {
    if (setWorkingBuffer(buffer, size) < 0) return -1;
    _length = size;
    return 0;
}

int MemFile::open(const char* name, char mode) {
    if (!_buffer) kprintf("MemFile: cannot open %s: buffer not set\n", name);
    if (_open) kprintf("MemFile: %s already open\n", name);
    if (!_buffer || _open) return -1;
    if (mode == 'w') _buf.attach(_buffer, _capacity);
    if (mode == 'r') _buf.attach_content(_buffer, _length);
    _mode = mode;
    _open = true;
    return 0;
}

int MemFile::close() {
    if (_open && _mode == 'w') _length = u32(_buf.pptr - _buf.pbase);
    _open = false;
    return 0;
}

// ---- The file system

// A longer one would be cut, and could mean another file.
static bool is_name(const char* name) { return strlen(name) < sizeof(String<128>); }

bool MemFilesys::isOpen(ZAQFile* file) {
    if (file->is_open()) return true;
    for (const plist_elem* e = plistHead(&_order); e; e = plistElemNext(e)) {
        if (static_cast<entry*>(plistElemData(e))->second == file) return true;
    }
    return false;
}

ZAQFile* MemFilesys::findFile(const char* name) const {
    const plist_elem* const node = is_name(name) ? _files.findNode(name) : nullptr;
    return node ? static_cast<entry*>(plistElemData(node))->second : nullptr;
}

ZAQFile* MemFilesys::openExisting(const char* name, char mode) {
    ZAQFile* const file = findFile(name);
    return file && file->open(name, mode) >= 0 ? file : nullptr;
}

int MemFilesys::addFile(const char* name, ZAQFile* file) {
    if (!is_name(name) || (!findFile(name) && plistCount(&_order) == _order.capacity())) return -1;
    _files[name] = file;
    return 0;
}

ZAQFile* MemFilesys::createFile(const char* name) {
    ZAQFile* const file = allocFile();
    if (!file || addFile(name, file) < 0) return nullptr;
    if (file->open(name, 'w') >= 0) return file;
    erase(name);
    return nullptr;
}

void MemFilesys::erase(const char* name) {
    if (is_name(name)) _files.erase(name);
}

ZAQFile* MemFilesys::openFile(const char* name, char mode) {
    const filesys_guard guard(this);
    ZAQFile* const file = openExisting(name, mode);
    return file || mode != 'w' ? file : createFile(name);
}

int MemFilesys::removeFile(const char* name) {
    const filesys_guard guard(this);
    if (!findFile(name)) return -1;
    erase(name);
    return 0;
}

}  // namespace mv

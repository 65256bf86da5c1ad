#include "fs/objects/comp_filesys.h"

#include <cstring>

#include "fs/flash/archive.h"
#include "lib/util/number.h"

namespace mv {

int CompFile::open(const char* name, char mode) {
    close();
    if (mode != 'r') return -1;
    u32 size;
    _data = comp_find(name, &size);
    if (!_data) return -2;
    _size = size;
    return 0;
}

int CompFile::read(void* buffer, u32 n) {
    n = min(n, _size - _position);
    if (n) memcpy(buffer, _data + _position, n);
    _position += n;
    return int(n);
}

int CompFile::close() {
    _data = nullptr;
    _position = _size = 0;
    return 0;
}

int CompFile::seek(u32 offset, int whence) {
    if (whence != 0 || offset > _size) return -1;
    _position = offset;
    return 0;
}

EMemBuf* CompFile::rdbuf() {
    _buf.attach_content(_data, _size);
    return &_buf;
}

ZAQFile* CompFilesys::openFile(const char* name, char) {
    const filesys_guard guard(this);
    ZAQFile* const file = allocFile();
    return file && file->open(name, 'r') >= 0 ? file : nullptr;
}

}  // namespace mv

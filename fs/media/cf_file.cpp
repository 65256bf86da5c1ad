#include "fs/media/cf_file.h"

#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

bool cf_path(char* path, u32 size, const char* name) {
    return ksnprintf(path, size, "/%s/%s", "card1", name) < int(size);
}

u32 cf_size(fs_handle* h) {
    const u64 position = h->tell();
    h->seek(0, 2);
    const u32 size = u32(h->tell());
    h->seek(position, 0);
    return size;
}

// ---- Streams

int CFFileBuf::open(const char* path, char mode) {
    close();
    _mode = mode;
    if (mode != 'w') return begin(_handle.open(path), mode);
    FileSysHandler::remove(path);
    return begin(_handle.create(path), mode);
}
int CFFileBuf::close() {
    const int pending = sync();
    const int closed = abandon();
    return pending ? pending : closed;
}

int CFFileBuf::abandon() {
    const int result = opened() ? _handle.close() : 0;
    end();
    return result;
}

u32 CFFileBuf::size() { return cf_size(&_handle); }

int CFFileBuf::read_at(u32 offset, void* buffer, u32 n) {
    _handle.seek(offset, 0);
    return int(_handle.read(buffer, 1, n));
}
int CFFileBuf::write_at(u32 offset, const void* data, u32 n) {
    _handle.seek(offset, 0);
    return int(_handle.write(data, 1, n));
}

int CFFileStream::open(const char* name, char mode) {
    char path[128];
    if (str_starts_with(name, "cf:")) name += 3;
    return cf_path(path, sizeof path, name) ? _buf.open(path, mode) : -1;
}

// ---- Whole files

int cf_test_create_file(fs_handle* h, const char* path, u32 position, const void* data, u32 length) {
    if (h->open(path) < 0) {
        if (h->create(path) < 0) {
            kprintf("file create failed...%s\n", path);
            return -1;
        }
        if (h->open(path) < 0) {
            kprintf("File open after create failed...");
            return -2;
        }
    }
    h->seek(position, 0);
    const bool written = h->write(data, length, 1) == 1;
    return h->close() == 0 && written ? 0 : -3;
}

int cf_test_read_file(fs_handle* h, const char* path, u32 position, void* buffer, u32 length) {
    if (h->open(path) < 0) return -1;
    h->seek(position, 0);
    const u32 n = h->read(buffer, 1, length);
    h->close();
    return int(n);
}

u32 cf_size_of_path(fs_handle* h, const char* path) {
    if (h->open(path) < 0) return 0;
    const u32 size = cf_size(h);
    h->close();
    return size;
}

}  // namespace mv

#include "fs/streams/file_stream.h"

#include "fs/devfile/paths.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

int EFileBuf::open(const char* path, char mode) {
    close();
    char name[256];
    if (strrcpy(name, path, sizeof name) >= sizeof name) return -1;
    path_use_slashes(name);
    if (mode == 'w') devfile_remove(&_file, name);
    return begin(devfile_open(&_file, name, mode), mode);
}

int EFileBuf::close() {
    int result = sync();
    if (opened() && devfile_close(&_file) < 0) result = -1;
    end();
    return result;
}

int EFileStream::open(const char* path, char mode) {
    if (*path == '/') ++path;
    char name[128];
    const char* const device = str_starts_with(path, "cf:") ? "" : "cf:";
    const int length = ksnprintf(name, sizeof name, "%s%s", device, path);
    return length < int(sizeof name) ? _buf.open(name, mode) : -1;
}

}  // namespace mv

#include "fs/devfile/devfile.h"
#include "fs/flash/flash.h"

namespace mv {

static int bffs_open(devfile_private* p, const char* path) {
    p->descriptor = bf_open(path);
    return p->descriptor < 0 ? -1 : 0;
}
static int bffs_read(devfile_private* p, u32 offset, void* buffer, u32 count) {
    return bf_seek(p->descriptor, offset) < 0 ? -1 : bf_read(p->descriptor, buffer, count);
}
static int bffs_close(devfile_private* p) { return bf_close(p->descriptor); }

const devfile_dev_t bffs_device{.name = "bffs", .open = bffs_open, .read = bffs_read, .close = bffs_close};

}  // namespace mv

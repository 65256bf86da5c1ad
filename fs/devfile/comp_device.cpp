#include "fs/flash/archive.h"

namespace mv {

static int comp_open(devfile_private* p, const char* path) { return comp_archive.open(&p->comp, path); }
static int comp_read(devfile_private* p, u32 offset, void* buffer, u32 count) {
    return comp_archive.read(&p->comp, offset, buffer, count);
}
static int comp_size(devfile_private* p) { return int(p->comp.size); }
static int comp_close(devfile_private* p) {
    p->comp = {};
    return 0;
}

const devfile_dev_t comp_device{
    .name = "comp", .open = comp_open, .read = comp_read, .close = comp_close, .size = comp_size};

}  // namespace mv

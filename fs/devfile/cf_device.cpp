#include "fs/devfile/devfile.h"
#include "fs/media/cf_file.h"
#include "lib/util/text.h"

namespace mv {

// With the path on the card; -1 when the name is too long for one.
template <class Call>
static int on_card(const char* name, Call call) {
    char path[112];
    return cf_path(path, sizeof path, name) ? call(path) : -1;
}

static int cf_open(devfile_private* p, const char* name) {
    return on_card(name, [p](const char* path) { return p->handle->open(path); });
}
static int cf_create(devfile_private* p, const char* name) {
    return on_card(name, [p](const char* path) { return p->handle->create(path); });
}
static int cf_remove(const char* name) { return on_card(name, FileSysHandler::remove); }

static int cf_read(devfile_private* p, u32 offset, void* buffer, u32 count) {
    p->handle->seek(offset, 0);
    return int(p->handle->read(buffer, 1, count));
}
// At the handle's position: whoever wants another moves the handle.
static int cf_write(devfile_private* p, u32, const void* data, u32 count) {
    return int(p->handle->write(data, 1, count));
}
static int cf_size(devfile_private* p) { return int(cf_size(p->handle)); }
static int cf_close(devfile_private* p) { return p->handle->close(); }

static int cf_opendir(devfile_private* p, const char* name) {
    return on_card(name, [p](const char* path) { return p->handle->opendir(path); });
}
static int cf_readdir(devfile_private* p, u32, cf_dirent* entry) {
    fs_dirent found;
    if (p->handle->readdir(&found) != 0) return 0;
    *entry = {.blocks = 0, .size = found.size, .name_length = 0, .name = {}};
    strrcpy(entry->name, found.name, sizeof entry->name);
    return 1;
}
static int cf_closedir(devfile_private* p) {
    p->handle->closedir();
    return 0;
}

static int cf_mkdir(devfile_private* p, const char* name) {
    char path[119];
    return cf_path(path, sizeof path, name) ? p->handle->mkdir(path) : -1;
}

const devfile_dev_t cf_device{
    .name = "cf",
    .open = cf_open,
    .read = cf_read,
    .close = cf_close,
    .size = cf_size,
    .write = cf_write,
    .create = cf_create,
    .remove = cf_remove,
    .mkdir = cf_mkdir,
    .opendir = cf_opendir,
    .readdir = cf_readdir,
    .closedir = cf_closedir,
};

}  // namespace mv

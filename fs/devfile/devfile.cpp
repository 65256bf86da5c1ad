#include "fs/devfile/devfile.h"

#include <cstring>

#include "zyk/kmutex.h"

namespace mv {

const devfile_dev_t* const devfile_table[] = {&comp_device, &cf_device, &tftp_device};
static kmutex_t devfile_lock;

void devfile_init() {
    for (const devfile_dev_t* d : devfile_table) {
        if (d->init) d->init();
    }
    mutex_init(&devfile_lock);
}

template <class... P, class... A>
static int call(int (*operation)(P...), A... a) {
    return operation ? operation(a...) : -1;
}

// ---- By name

// Calls the operation on one listed device after another until it succeeds. A device that could have created
// the file is the last one.
template <class Operation>
static int on_listed(devfile_t* f, const char* name, bool creating, Operation operation) {
    const mutex_guard guard(&devfile_lock);
    const char* const colon = strchr(name, ':');
    if (!colon) return operation(f->device = &comp_device, name);
    int result = -1;
    for (u32 length; name < colon; name += length + 1) {
        length = u32(strcspn(name, "|:"));
        for (const devfile_dev_t* d : devfile_table) {
            if (strlen(d->name) != length || memcmp(d->name, name, length)) continue;
            result = operation(f->device = d, colon + 1);
            if (result >= 0 || (creating && d->create)) return result;
        }
    }
    return result;
}

int devfile_open(devfile_t* f, const char* name, char mode) {
    const bool creating = mode == 'w';
    return on_listed(f, name, creating, [&](const devfile_dev_t* d, const char* path) {
        if (creating && !d->create) return -1;  // its files can't be written either
        const int result = call(d->open, &f->state, path);
        if (result >= 0 || !creating) return result;
        d->create(&f->state, path);
        return call(d->open, &f->state, path);
    });
}

int devfile_remove(devfile_t* f, const char* name) {
    return on_listed(f, name, false,
                     [](const devfile_dev_t* d, const char* path) { return call(d->remove, path); });
}

static int on_path(devfile_t* f, const char* name, decltype(devfile_dev_t::mkdir) devfile_dev_t::*operation) {
    return on_listed(f, name, false, [&](const devfile_dev_t* d, const char* path) {
        return call(d->*operation, &f->state, path);
    });
}
int devfile_mkdir(devfile_t* f, const char* name) { return on_path(f, name, &devfile_dev_t::mkdir); }
int devfile_opendir(devfile_t* f, const char* name) { return on_path(f, name, &devfile_dev_t::opendir); }

// ---- On what is open

template <class Operation, class... A>
static int on_open(devfile_t* f, Operation devfile_dev_t::*operation, A... a) {
    const mutex_guard guard(&devfile_lock);
    return f->device ? call(f->device->*operation, &f->state, a...) : -1;
}

int devfile_read(devfile_t* f, u32 offset, void* buffer, u32 count) {
    return on_open(f, &devfile_dev_t::read, offset, buffer, count);
}
int devfile_write(devfile_t* f, u32 offset, const void* data, u32 count) {
    return on_open(f, &devfile_dev_t::write, offset, data, count);
}
int devfile_close(devfile_t* f) { return on_open(f, &devfile_dev_t::close); }
int devfile_size(devfile_t* f) { return on_open(f, &devfile_dev_t::size); }
int devfile_readdir(devfile_t* f, u32 index, cf_dirent* entry) {
    return on_open(f, &devfile_dev_t::readdir, index, entry);
}
int devfile_closedir(devfile_t* f) { return on_open(f, &devfile_dev_t::closedir); }

}  // namespace mv

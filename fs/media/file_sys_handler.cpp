#include "fs/media/file_sys_handler.h"

#include <assert.h>

#include <cstring>
#include <iterator>

#include "fs/media/media.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "net/nfs/nfs.h"
#include "zyk/clock.h"
#include "zyk/kmutex.h"
#include "zyk/kprintf.h"
#include "zyk/timebase.h"

namespace mv {

enum : u32 { MPF_MEDIA = 1, MPF_MOUNTED = 2, MPF_LOCKED = 4 };  // LOCKED: reserved for a format
constexpr u32 NAME_BYTES = 24 + 1;

namespace {
struct mount_point {
    kmutex_t mutex;
    u32 flags;
    char slot[NAME_BYTES];
    char mn[NAME_BYTES];  // the volume's name in paths
    u32 generation;       // one more with every mount
    struct media* media;
    u32 type;
    union {
        fatfs_volume volume;
        struct {
            nfs_client client;
            nfs_file file;  // for calls without a handle's record
        } nfs;
    };
    fs_stats stats;
};
}  // namespace

static constexpr const char* slot_names[] = {"ata0", "ata1", "nfs", "raid0"};
static mount_point mount_points[std::size(slot_names)];
static int nmpi;  // how many are in use: none before init
static u32 check_switch;

// ---- Mount points

int FileSysHandler::lock_mount(int index) {
    mutex_lock(&mount_points[index].mutex);
    return 0;
}

int FileSysHandler::unlock_mount(int index) {
    mutex_unlock(&mount_points[index].mutex);
    return 0;
}

static bool names(const char* name, const char* text, u32 length) {
    return strlen(name) == min(length, NAME_BYTES - 1) && memcmp(name, text, strlen(name)) == 0;
}

namespace {
// A mount point that is locked as long as this object lives, or null.
class held_mount {
  public:
    explicit held_mount(int index) { take(index); }
    explicit held_mount(const fs_handle* h) {  // null: the handle is not valid
        if (h->mpi < 0) return;
        take(h->mpi);
        if (!(_mount->flags & MPF_MOUNTED) || _mount->generation != h->generation) release();
    }
    // By the first component of a path: the name of a mounted volume, else that of a slot with just these
    // flags.
    held_mount(const char* path, u32 flags, const char** rest) {
        const char* const slash = path[0] == '/' ? strchr(path + 1, '/') : nullptr;
        if (!slash) return;
        auto named = [&](const mount_point& p, bool by_slot) {
            const bool candidate = by_slot ? p.flags == flags : p.flags & MPF_MOUNTED;
            return candidate && names(by_slot ? p.slot : p.mn, path + 1, u32(slash - path - 1));
        };
        *rest = slash + 1;
        for (const bool by_slot : {false, true}) {
            for (int i = 0; i < nmpi; ++i) {
                if (!named(mount_points[i], by_slot)) continue;
                take(i);
                if (named(*_mount, by_slot)) return;  // still
                release();
            }
        }
    }
    ~held_mount() {
        if (_mount) release();
    }
    held_mount(const held_mount&) = delete;

    explicit operator bool() const { return _mount; }
    mount_point* operator->() const { return _mount; }
    mount_point* get() const { return _mount; }
    int index() const { return int(_mount - mount_points); }

  private:
    void take(int index) {
        FileSysHandler::lock_mount(index);
        _mount = &mount_points[index];
    }
    void release() {
        FileSysHandler::unlock_mount(index());
        _mount = nullptr;
    }

    mount_point* _mount = nullptr;
};
}  // namespace

void FileSysHandler::init(u32, u32 check_media) {
    check_switch = check_media;
    if (nmpi) return;
    nmpi = int(std::size(mount_points));
    kprintf("FSH::%s. nmpi: %d\n", "init", nmpi);
    for (mount_point& p : mount_points) mutex_init(&p.mutex);
}

int FileSysHandler::slot_index_of(const char* slot) {
    for (int i = 0; i < nmpi; ++i) {
        if (strcmp(slot_names[i], slot) == 0) return i;
    }
    return -1;
}

int FileSysHandler::attach_media(const char* slot) {
    kprintf("FSH::%s. slot: %s\n", "attach_media", slot);
    const int slot_index = slot_index_of(slot);
    assert(slot_index >= 0);
    {
        held_mount p(slot_index);
        p->flags = 0;
        strrcpy(p->slot, slot, sizeof p->slot);
        p->mn[0] = 0;
    }
    kprintf("FSH::%s. slot: %s -> %d\n", "attach_media", slot, slot_index);
    return slot_index;
}

// An export stays mounted at its server. False: the medium can't be read.
static bool mount_volume(mount_point* p) {
    int why;
    if (p->type == FS_FAT && fatfs_mount(p->media, &p->volume, int(check_switch), &why) < 0) {
        if (why != NET_IO_ERROR || !p->media->unreadable)
            kprintf("%s is not mounted: %s\n", p->mn, p->volume.refusal);
        return why != NET_IO_ERROR;
    }
    ++p->generation;
    p->flags |= MPF_MOUNTED;
    return true;
}

bool FileSysHandler::mount(int index, const char* name, struct media* m, int type) {
    return type != FS_FAT || mount_fatfs(index, name, m);
}

bool FileSysHandler::mount_fatfs(int index, const char* name, struct media* m) {
    held_mount p(index);
    if (p->flags & MPF_MOUNTED) return true;  // by a format, since the last try
    p->media = m;
    p->flags |= MPF_MEDIA;
    if (!m->unreadable) kprintf("FileSysHandler::%s. mpi: %d, mn: %s\n", "mount_fatfs", index, name);
    p->type = FS_FAT;
    strrcpy(p->mn, name, sizeof p->mn);
    return p->flags & MPF_LOCKED || mount_volume(p.get());
}

void FileSysHandler::mount_nfs(int index, const char* name, const char* server, u32 uid, u32 gid) {
    held_mount p(index);
    assert((p->flags & MPF_MOUNTED) == 0);
    kprintf("FileSysHandler::%s. mpi: %d, mn: %s\n", "mount_nfs", index, name);
    if (p->flags & MPF_LOCKED) return;  // the format works with what is here
    p->media = nullptr;
    p->flags |= MPF_MEDIA;
    p->type = FS_NFS;
    const nfs_mount_spec spec = {server, "dravon", 6, uid, gid};
    if (nfs_mount(&spec, &p->nfs.client) < 0) return;
    strrcpy(p->mn, name, sizeof p->mn);
    mount_volume(p.get());
}

void FileSysHandler::media_removed(int index) {
    held_mount p(index);
    if (p->type == FS_NFS) nfs_unmount(&p->nfs.client);
    p->flags &= ~(MPF_MEDIA | MPF_MOUNTED);
}

bool FileSysHandler::is_refused(const char* name, char* why, u32 size) {
    for (int i = 0; i < nmpi; ++i) {
        const held_mount p(i);
        if (p->type != FS_FAT || p->flags != MPF_MEDIA || strcmp(p->mn, name)) continue;
        strrcpy(why, p->volume.refusal, size);
        return true;
    }
    return false;
}

int FileSysHandler::lock_media(int index) {
    held_mount p(index);
    if (!(p->flags & MPF_MEDIA) || p->flags & MPF_LOCKED) return 1;
    p->flags = MPF_MEDIA | MPF_LOCKED;
    return 0;
}

void FileSysHandler::release_media(int index) {
    bool readable = true;
    {
        held_mount p(index);
        assert((p->flags & MPF_MOUNTED) == 0);
        assert(p->flags & MPF_LOCKED);
        p->flags &= ~MPF_LOCKED;
        if (p->flags & MPF_MEDIA) readable = mount_volume(p.get());
    }
    if (!readable) media_mount_again(index);
}

int FileSysHandler::format(const char* path, int* err) {
    int unwanted;
    if (!err) err = &unwanted;
    *err = 0;
    int index;
    {
        const char* rest;
        held_mount p(path, MPF_MEDIA, &rest);
        if (!p || p->type != FS_FAT) {
            *err = p ? NET_INVALID_PARAMETER : NET_NO_FILE;
            return -1;
        }
        index = p.index();
    }
    if (lock_media(index)) {
        *err = NET_BUSY;
        return -1;
    }
    const int result = fatfs_format(mount_points[index].media, err);
    if (result) kprintf("format failed: %s\n", strerror(*err));
    release_media(index);
    return result;
}

int fs_format_media(const char* path) {
    int err;
    return FileSysHandler::format(path, &err);
}

// ---- The list of mounted volumes

int FileSysHandler::next_mount(char* buffer, u32 size, int start) {
    for (int i = start; i < nmpi; ++i) {
        held_mount p(i);
        if (!(p->flags & MPF_MOUNTED)) continue;
        ksnprintf(buffer, size, "%c%s%c", '/', p->mn, '/');
        return i + 1;
    }
    return 0;
}

int FileSysHandler::next_mount_name(char* buffer, u32 size, int start) {
    for (int i = start; i < nmpi; ++i) {
        if (!(mount_points[i].flags & MPF_MOUNTED)) continue;
        ksnprintf(buffer, size, "%s", mount_points[i].mn);
        return i + 1;
    }
    return 0;
}

int FileSysHandler::next_free_mount(char* buffer, u32 size, int start) {
    const u64 begin = uptime_ms();
    for (;;) {
        bool skipped = false;
        int i = start;
        for (; i < nmpi; ++i) {
            if (!(mount_points[i].flags & MPF_MOUNTED)) continue;
            if (!mount_points[i].mutex.owner) break;
            skipped = true;
        }
        if (!skipped || uptime_ms() - begin >= 100) return i < nmpi ? next_mount(buffer, size, i) : 0;
        sleep_ms(1);
    }
}

int FileSysHandler::fs_type_of_mount(const char* path) {
    if (*path == '/') ++path;
    for (int i = 0; i < nmpi; ++i) {
        const mount_point& p = mount_points[i];
        if (p.mn[0] && strncmp(p.mn, path, strlen(p.mn)) == 0) return int(p.type);
    }
    return -1;
}

// ---- Paths

const char* FileSysHandler::basename(const char* path) {
    const char* const slash = strrchr(path, '/');
    return slash ? slash + 1 : path;
}

void FileSysHandler::sibling_path(char* buffer, u32 size, const char* path, u32, const char* name) {
    const u32 folder = *path == '/' ? u32(basename(path) - path) : 0;
    ksnprintf(buffer, size, "%.*s%s", folder, path, name);
}

// ---- Files

// Printable ASCII, less than 128 characters.
static bool is_sound(const char* path, int* err) {
    for (u32 i = 0; i < 128; ++i) {
        if (!path[i]) return true;
        if (is_printable(path[i])) continue;
        *err = NET_INVALID_PARAMETER;
        return false;
    }
    *err = NET_NAME_TOO_LONG;
    return false;
}

// What opens a record: a file or a directory, in each kind of file system.
struct opener {
    decltype(fatfs_open)* fat;
    decltype(nfs_open)* nfs;
};

// A handle that failed to open is valid nowhere.
static int attach(fs_handle* h, const held_mount& p, const char* path, const opener& how) {
    const int result = p->type == FS_NFS ? how.nfs(&p->nfs.client, &h->nfs, path)
                                         : how.fat(&p->volume, &h->file, path, &h->err);
    h->mpi = p.index();
    h->generation = result == 0 ? p->generation : 0;
    h->position = 0;
    return result;
}

static int open_file(fs_handle* h, const char* path, const opener& how) {
    fs_handle_release(h);
    h->err = 0;
    if (!is_sound(path, &h->err)) return -3;
    const char* rest;
    const held_mount p(path, MPF_MEDIA | MPF_MOUNTED, &rest);
    if (!p) return -2;
    const int result = attach(h, p, rest, how);
    h->opened = result == 0;
    return result;
}

int FileSysHandler::open(const char* path) { return open_file(this, path, {fatfs_open, nfs_open}); }
int FileSysHandler::create(const char* path) { return open_file(this, path, {fatfs_create, nfs_create}); }

int FileSysHandler::mkdir(const char* path) {
    err = 0;
    const char* rest;
    const held_mount p(path, MPF_MEDIA | MPF_MOUNTED, &rest);
    if (!p) return -2;
    return p->type == FS_NFS ? nfs_mkdir(&p->nfs.client, &p->nfs.file, rest)
                             : fatfs_mkdir(&p->volume, rest, &err);
}

int FileSysHandler::remove(const char* path) {
    const char* rest;
    const held_mount p(path, MPF_MEDIA | MPF_MOUNTED, &rest);
    if (!p) return -2;
    return p->type == FS_NFS ? nfs_remove(&p->nfs.client, rest) : fatfs_remove(&p->volume, rest, nullptr);
}

int FileSysHandler::fs_type(const char* path) {
    fs_handle_release(this);
    const char* rest;
    const held_mount p(path, 0, &rest);
    if (!p) return -1;
    mpi = p.index();
    generation = 0;
    return int(p->type);
}

// Files end before 4 GB; a position behind that does not begin at 0 again.
static u32 position_of(const fs_handle* h) { return u32(min<u64>(h->position, 0xFFFFFFFF)); }

// Moves items by the function of the handle's kind of file system, and counts them.
template <class Data, class Fat, class Nfs>
static u32 transfer(fs_handle* h, Data* data, u32 size, u32 count, Fat fat, Nfs nfs, u64 fs_stats::*bytes,
                    u64 fs_stats::*time) {
    const held_mount p(h);
    if (!p || !h->opened || !size) return 0;
    h->err = 0;
    const u64 start = tb_now();
    const u32 n = u32(min<u64>(u64(size) * count, 0x7FFFFFFF));  // the most that one call moves
    const int result = p->type == FS_NFS ? nfs(&p->nfs.client, &h->nfs, h->position, data, n)
                                         : fat(&p->volume, &h->file, position_of(h), data, n, &h->err);
    const u32 moved = u32(max(result, 0));
    h->position += moved;
    p->stats.*bytes += moved / size * size;
    p->stats.*time += tb_elapsed(start);
    return moved / size;
}
u32 FileSysHandler::read(void* buffer, u32 size, u32 count) {
    return transfer(this, buffer, size, count, fatfs_read, nfs_read, &fs_stats::bytes_read,
                    &fs_stats::read_time);
}
u32 FileSysHandler::write(const void* data, u32 size, u32 count) {
    return transfer(this, data, size, count, fatfs_write, nfs_write, &fs_stats::bytes_written,
                    &fs_stats::write_time);
}

void FileSysHandler::seek(u64 offset, int whence) {
    const held_mount p(this);
    if (!p || !opened) return;
    if (whence == 0) position = offset;
    if (whence == 1) position += offset;
    if (whence == 2) position = (p->type == FS_NFS ? nfs.size : file.size) + offset;
}

u64 FileSysHandler::tell() { return held_mount(this) ? position : 0; }

int FileSysHandler::close() {
    const held_mount p(this);
    const bool open = p && opened;
    opened = false;
    generation = 0;
    if (!open) return -1;
    err = 0;
    return p->type == FS_NFS ? nfs_close(&p->nfs.client, &nfs) : fatfs_close(&p->volume, &file, &err);
}

void fs_handle_release(fs_handle* h) {
    if (h->opened) h->close();
}

int FileSysHandler::find_open(const char* path, char* buffer, u32 maxlen) {
    const u32 len = u32(strlen(path));
    // clang-format off
    assert(len < maxlen-16);
    // clang-format on
    for (int i = 0; (i = next_mount(buffer, maxlen, i));) {
        if (strrcat(buffer, path, maxlen) < maxlen && open(buffer) == 0) return 0;
    }
    return -1;
}

int FileSysHandler::gets(char* buffer, u32 size) {
    int count = 0;
    for (char c;;) {
        if (read(&c, 1, 1) != 1) {
            if (!count) return -1;
            break;
        }
        if (c == '\n') break;
        if (c == '\r') continue;
        if (u32(count) < size) buffer[count] = c;
        ++count;
    }
    if (size) buffer[min(u32(count), size - 1)] = 0;
    return count;
}

int FileSysHandler::probe_nfs(const char* name) {
    if (!*name || mpi < 0) return -1;
    const held_mount p(mpi);
    if (!(p->flags & MPF_MOUNTED) || p->type != FS_NFS) return -2;
    auto& [client, found] = p->nfs;
    if (nfs_open(&client, &found, name) < 0) return -3;
    u8 start[2];
    const int count = nfs_read(&client, &found, 0, start, sizeof start);
    nfs_close(&client, &found);
    return count > 0 ? 0 : -3;
}

int FileSysHandler::stats(fs_stats* s) {
    const held_mount p(this);
    if (!p) return -1;
    *s = p->stats;
    return 0;
}

// ---- Directories

int FileSysHandler::opendir(const char* path) {
    fs_handle_release(this);
    err = 0;
    mpi = *path ? 0 : -1;
    generation = 0;
    position = 0;
    if (!*path) return 0;
    const char* rest;
    const held_mount p(path, MPF_MEDIA | MPF_MOUNTED, &rest);
    if (!p) return -1;
    if (p->type == FS_NFS) rest = "";  // always the export's root
    return attach(this, p, rest, {fatfs_opendir, nfs_opendir});
}

static int read_export(fs_handle* h, nfs_client* client, fs_dirent* entry, u8* type) {
    nfs_dirent found;
    if (nfs_dirread(client, &h->nfs, h->position, &found) != 1) return -1;
    if (type) {
        fattr3 attributes;
        if (nfs_dirreadplus(client, &h->nfs, h->position, &attributes) != 1) return -1;
        *type = u8(attributes.type);
    }
    ++h->position;
    strrcpy(entry->name, found.name, sizeof entry->name);
    entry->size = u32(min<u64>(found.size, 0xFFFFFFFF));
    entry->size64 = found.size;
    return 0;
}

int FileSysHandler::readdir(fs_dirent* entry) {
    if (mpi < 0) {
        position = u64(next_mount(entry->name, sizeof entry->name, int(position)));
        entry->size = 0;
        entry->size64 = 0;
        return position ? 0 : -1;
    }
    const held_mount p(this);
    if (!p || opened) return -1;
    err = 0;
    if (p->type == FS_NFS) return read_export(this, &p->nfs.client, entry, nullptr);
    fatfs_dirent found;
    const int step = fatfs_readdir(&p->volume, &file, position_of(this), &found, &err);
    if (!step) return -1;
    position += u32(step);
    strrcpy(entry->name, found.name, sizeof entry->name);
    entry->size = found.size;
    entry->size64 = found.size;
    return 0;
}

int FileSysHandler::readdirplus(fs_dirent* entry, u8* type) {
    *type = 0;
    if (mpi < 0) return readdir(entry);
    const held_mount p(this);
    return p && !opened && p->type == FS_NFS ? read_export(this, &p->nfs.client, entry, type) : -1;
}

void FileSysHandler::closedir() {
    const held_mount p(this);
    if (!p || opened) return;
    if (p->type == FS_NFS)
        nfs_closedir(&p->nfs.client, &nfs);
    else
        fatfs_closedir(&p->volume, &file, &err);
}

}  // namespace mv

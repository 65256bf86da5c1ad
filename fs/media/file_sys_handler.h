// Mounted file systems by path: "/card1/fonts/a.bin" is a file on the volume mounted as "card1", in the slot
// "ata1". Volumes are FAT volumes on a medium or exports of NFS servers. Each open file or directory is a
// handle of its own, about 33 KB; it goes invalid for good when its medium leaves or is formatted. Calls
// return 0 or a count, or -1 and less with the reason in `err`. Any thread may call, but a handle belongs to
// one at a time.
#pragma once
#include "fs/fat/fatfs.h"
#include "net/netutil.h"
#include "net/nfs/nfs_file.h"

namespace mv {

struct media;

enum : u32 { FS_FAT = 1, FS_NFS = 4 };  // types of file systems

struct fs_dirent {
    char name[25];
    u32 size;
    u64 size64;
};

struct fs_stats {  // of a mount point; times in time-base ticks
    u64 bytes_read, read_time;
    u64 bytes_written, write_time;
};

class FileSysHandler;
using fs_handle = FileSysHandler;
void fs_handle_release(fs_handle* h);  // closes what is still open

class FileSysHandler {
  public:
    FileSysHandler() = default;
    ~FileSysHandler() { fs_handle_release(this); }
    FileSysHandler(const FileSysHandler&) = delete;  // an open file stays where it is

    int err = 0;   // a net_error, 0 after success
    int mpi = -1;  // mount point; -1: none, or the directory of mount points
    u32 generation = 0;
    bool opened = false;
    union {
        fatfs_file file;
        nfs_file nfs;
    };
    u64 position = 0;

    int open(const char* path);    // an existing file, for reading and writing
    int create(const char* path);  // or empties an existing one
    int mkdir(const char* path);
    u32 read(void* buffer, u32 size, u32 count);  // items of `size` bytes; returns whole items
    u32 write(const void* data, u32 size, u32 count);
    void seek(u64 offset, int whence);  // 0: from the start, 1: from here, 2: from the end
    u64 tell();
    int close();
    int opendir(const char* path);  // the directory up to the last '/'; "": the mount points
    int readdir(fs_dirent* entry);
    int readdirplus(fs_dirent* entry, u8* type);  // for exports only; type 1: file, 2: directory
    void closedir();
    int find_open(const char* path, char* buffer, u32 maxlen);  // on the first volume that has the file
    int fs_type(const char* path);
    int gets(char* buffer, u32 size);
    int probe_nfs(const char* name);  // 0: the export that the handle was used on last can read this file
    int stats(fs_stats* s);

    static void init(u32, u32 check_media);
    static int remove(const char* path);
    static int format(const char* path, int* err);

    // For the media code: slots are "ata0", "ata1", "nfs" and "raid0", and an index names one.
    static int attach_media(const char* slot);  // returns the index
    // These two answer false if the medium can't be read, which may pass.
    static bool mount(int index, const char* name, media* m, int type);
    static bool mount_fatfs(int index, const char* name, media* m);
    static void mount_nfs(int index, const char* name, const char* server, u32 uid, u32 gid);
    static void media_removed(int index);
    // Whether the medium that should have this name could not be mounted, and why.
    static bool is_refused(const char* name, char* why, u32 size);
    static int lock_media(int index);  // keeps everybody off the slot, for a format
    static void release_media(int index);

    static int slot_index_of(const char* slot);
    static int lock_mount(int index);
    static int unlock_mount(int index);
    // The first mounted volume from an index on, as "/card1/" or "card1"; returns its index + 1, or 0.
    static int next_mount(char* buffer, u32 size, int start);
    static int next_mount_name(char* buffer, u32 size, int start);
    static int next_free_mount(char* buffer, u32 size, int start);
    static int fs_type_of_mount(const char* path);
    static const char* basename(const char* path);
    static void sibling_path(char* buffer, u32 size, const char* path, u32, const char* name);
};

inline void fs_handle_init(fs_handle* h) { h->opened = false; }
int fs_format_media(const char* path);

}  // namespace mv

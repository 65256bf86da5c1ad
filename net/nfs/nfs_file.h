// What a user of NFS (net/nfs/nfs.h) keeps of an open file or directory, and learns of either.
#pragma once
#include "lib/util/types.h"

namespace mv {

struct nfs_fh {  // by which the server knows a file or directory
    u32 length;  // 0: none
    u8 data[64];
};

struct nfs_dirent {
    char name[256];
    u64 size;
};

struct fattr3 {
    u32 type;  // 1: file, 2: directory
    u32 mode, nlink, uid, gid;
    u64 size, used;
    u32 rdev[2];
    u64 fsid, fileid;
    struct {
        u32 seconds, nanoseconds;
    } atime, mtime, ctime;
};

constexpr u32 NFS_BLOCK = 8192;

struct nfs_batch {  // what one reply lists of a directory
    static constexpr u32 MOST = 32;
    u64 cookie, verifier;  // with which the next one is asked for
    nfs_dirent entries[MOST];
    fattr3 attributes[MOST];
};

// An open file or directory.
struct nfs_file {
    nfs_fh handle;
    u32 valid;
    u64 size;    // when it was opened
    u32 at_end;  // nothing follows what is held below
    u32 count;   // bytes or entries held
    u64 first;   // offset or index of the first one
    union {
        u8 block[NFS_BLOCK];
        nfs_batch directory;
    };
};

}  // namespace mv

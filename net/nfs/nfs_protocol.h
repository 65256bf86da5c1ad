// The messages of NFS and MOUNT, version 3 (RFC 1813), as far as the client uses them. Of a result whose
// status is not 0 nothing else is read.
#pragma once
#include <initializer_list>

#include "net/nfs/nfs.h"

namespace mv {

enum : u32 { NFS_PROGRAM = 100003, MOUNT_PROGRAM = 100005, NFS_VERSION = 3 };
enum : u32 { MOUNT_MNT = 1, MOUNT_UMNT = 3 };
// Those without a number count on from the one before: NFS_WRITE is 7, NFS_CREATE 8, NFS_MKDIR 9.
enum : u32 {
    NFS_LOOKUP = 3,
    NFS_READ = 6,
    NFS_WRITE,
    NFS_CREATE,
    NFS_MKDIR,
    NFS_REMOVE = 12,
    NFS_READDIRPLUS = 17
};

// ---- Handles, names and attributes

inline void xdr(Xdr& x, nfs_fh& f) { x.opaque(f.data, f.length, sizeof f.data); }

// The same function encodes and decodes, so the order here is that of the message, not a matter of
// taste.
inline void xdr(Xdr& x, fattr3& a) {
    x(a.type, a.mode, a.nlink, a.uid, a.gid, a.size, a.used, a.rdev[0], a.rdev[1], a.fsid, a.fileid);
    for (auto* time : {&a.atime, &a.mtime, &a.ctime}) x(time->seconds, time->nanoseconds);
}
using post_op_attr = xdr_optional<fattr3>;

// In the message a time is two words, seconds and nanoseconds; one u64 takes the same 8 bytes,
// which is enough to get past it.
struct wcc_attr {
    u64 size, mtime, ctime;
};
inline void xdr(Xdr& x, wcc_attr& a) { x(a.size, a.mtime, a.ctime); }
using pre_op_attr = xdr_optional<wcc_attr>;

struct wcc_data {
    pre_op_attr before;
    post_op_attr after;
};
inline void xdr(Xdr& x, wcc_data& d) { x(d.before, d.after); }

// An optional that is left empty isn't set by the call. After a time's 1 no value follows in the
// message, so one word is enough for it.
struct sattr3 {
    xdr_optional<u32> mode = {}, uid = {}, gid = {};
    xdr_optional<u64> size = {};
    u32 atime = 1, mtime = 1;  // the server's time
};
inline void xdr(Xdr& x, sattr3& a) { x(a.mode, a.uid, a.gid, a.size, a.atime, a.mtime); }

struct dirpath {  // or a name in it; only sent
    const char* text;
    u32 length;
};
// Encoding only reads the text, hence the cast; decoding into a dirpath would write to it.
inline void xdr(Xdr& x, dirpath& p) { x.opaque(const_cast<char*>(p.text), p.length, 1024); }

struct diropargs3 {
    nfs_fh dir;
    dirpath name;
};
inline void xdr(Xdr& x, diropargs3& a) { x(a.dir, a.name); }

// ---- Calls

struct mountres3 {
    u32 status;
    nfs_fh root;
    u32 flavors[10], flavor_count;
};
inline void xdr(Xdr& x, mountres3& r) {
    x(r.status);
    if (r.status) return;
    x(r.root);
    // Read but not acted on: nfs_mount uses AUTH_UNIX whatever the server lists.
    x.array(r.flavors, r.flavor_count);
}

struct LOOKUP3res {
    u32 status;
    nfs_fh object;
    post_op_attr attributes;
};
// The directory's attributes, which end the message, are left unread.
inline void xdr(Xdr& x, LOOKUP3res& r) {
    x(r.status);
    if (!r.status) x(r.object, r.attributes);
}

struct READ3args {
    nfs_fh file;
    u64 offset;
    u32 count;
};
inline void xdr(Xdr& x, READ3args& a) { x(a.file, a.offset, a.count); }

// The caller sets data before the call, and the bytes are decoded straight into it.
struct READ3res {
    u8* data;  // NFS_BLOCK bytes
    u32 status = 0, count = 0;
    post_op_attr attributes = {};
    bool eof = false;
};
inline void xdr(Xdr& x, READ3res& r) {
    x(r.status);
    if (r.status) return;
    // The count comes twice, here and as the length of the data; the second one stays.
    x(r.attributes, r.count, r.eof);
    x.opaque(r.data, r.count, NFS_BLOCK);
}

struct WRITE3args {
    nfs_fh file;
    u64 offset;
    const u8* data;
    u32 count, stable = 2;  // on the disk before the answer
};
inline void xdr(Xdr& x, WRITE3args& a) {
    // The count is sent twice as well, as a field and as the length of the data.
    x(a.file, a.offset, a.count, a.stable);
    x.opaque(const_cast<u8*>(a.data), a.count, NFS_BLOCK);
}

struct WRITE3res {
    u32 status, count;
    wcc_data file;
};
inline void xdr(Xdr& x, WRITE3res& r) {
    x(r.status);
    // The attributes have to be decoded although only the count is wanted, as they stand before
    // it.
    if (!r.status) x(r.file, r.count);
}

struct CREATE3args {
    diropargs3 where;
    sattr3 attributes;
    u32 how = 0;  // whether or not it exists
};
// how stands second in the message but last in the struct, so that make can fill CREATE3args and
// MKDIR3args alike.
inline void xdr(Xdr& x, CREATE3args& a) { x(a.where, a.how, a.attributes); }

struct MKDIR3args {
    diropargs3 where;
    sattr3 attributes;
};
inline void xdr(Xdr& x, MKDIR3args& a) { x(a.where, a.attributes); }

struct CREATE3res {  // and MKDIR's
    u32 status;
    xdr_optional<nfs_fh> object;
    post_op_attr attributes;
};
inline void xdr(Xdr& x, CREATE3res& r) {
    x(r.status);
    if (!r.status) x(r.object, r.attributes);
}

struct REMOVE3res {
    u32 status;
};
inline void xdr(Xdr& x, REMOVE3res& r) { x(r.status); }

struct READDIRPLUS3args {
    nfs_fh dir;
    u64 cookie, verifier;
    // Limits in bytes. The smallest entry, with a short name and no attributes or handle, takes
    // 36, so a server that keeps to 1024 sends at most 28, fewer than nfs_batch::MOST.
    u32 dircount = 1024, maxcount = 1024;
};
inline void xdr(Xdr& x, READDIRPLUS3args& a) { x(a.dir, a.cookie, a.verifier, a.dircount, a.maxcount); }

struct READDIRPLUS3res {
    nfs_batch& batch;
    u32 status = 0, count = 0;
    bool eof = false;
};
inline void xdr(Xdr& x, READDIRPLUS3res& r) {
    post_op_attr of_directory;
    bool follows = false;
    x(r.status);
    if (r.status) return;
    x(of_directory, r.batch.verifier, follows);
    // A flag before each entry says whether one follows. More than the batch has room for ends the
    // loop.
    for (r.count = 0; follows && x.require(r.count < nfs_batch::MOST); ++r.count) {
        nfs_dirent& entry = r.batch.entries[r.count];
        post_op_attr attributes;
        xdr_optional<nfs_fh> handle;
        u64 fileid = 0;
        x(fileid);
        x.text(entry.name, sizeof entry.name);
        // Each entry overwrites the cookie, so the last one's stays, and the next batch is asked
        // for from there.
        x(r.batch.cookie, attributes, handle, follows);
        r.batch.attributes[r.count] = attributes.value;
        entry.size = attributes.value.size;
    }
    x(r.eof);
}

}  // namespace mv

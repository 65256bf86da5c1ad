/*
 * Mounts an export and works on its files and directories by RPC. nfs_mount asks the port mapper
 * for two ports and the mount service for the root handle, whose length, when not 0, marks the
 * client as mounted. Paths are looked up from that root one name at a time. An nfs_file then
 * carries the server's handle and holds one block or one batch of a listing, from which reads are
 * served and which a write drops.
 */
#include "net/nfs/nfs.h"

#include <cstring>

#include "lib/util/number.h"
#include "lib/util/text.h"
#include "net/netutil.h"
#include "net/nfs/nfs_protocol.h"

namespace mv {

// Results must have a status: whatever the server refuses with becomes NET_INVALID_PARAMETER,
// while errors of the transport pass through. The arguments come by value, as the xdr functions
// want something they could write to.
template <class Arguments, class Results>
static int call(nfs_client* client, u32 procedure, Arguments arguments, Results& results) {
    if (!client->root.length) return NET_NOT_CONNECTED;
    if (const int error = rpc_call(&client->rpc, procedure, arguments, results)) return error;
    return results.status ? NET_INVALID_PARAMETER : 0;
}

// ---- Mounts

static int call_mount(nfs_client* client, u32 procedure, xdr_value results) {
    // The mount service has a port of its own, so each request uses a short-lived client instead
    // of client->rpc.
    dirpath path = {client->export_path, u32(std::strlen(client->export_path))};
    return rpc_call_once(socket_address(client->server.address, client->mount_port), MOUNT_PROGRAM,
                         NFS_VERSION, procedure, path, results);
}

static bool read_export(const char* text, nfs_client* client) {
    char dotted[sizeof "255.255.255.255"];
    if (std::strncmp(text, "//", 2)) return false;
    const char *const address = text + 2, *const path = std::strchr(address, '/');
    if (!path || u32(path - address) >= sizeof dotted || std::strlen(path) >= sizeof client->export_path)
        return false;
    strrcpy(dotted, address, u32(path - address) + 1);
    strrcpy(client->export_path, path, sizeof client->export_path);
    client->server = socket_address(0);
    return inet_aton(dotted, &client->server.address);
}

int nfs_mount(const nfs_mount_spec* spec, nfs_client* client) {
    constexpr u32 UDP = 17;
    // Cleared first, so a mount that fails early leaves a client that refuses calls.
    client->root = {};
    if (!read_export(spec->server, client)) return -1;
    if (!(client->mount_port = pmap_getport(client->server, MOUNT_PROGRAM, NFS_VERSION, UDP))) return -1;
    if (!(client->nfs_port = pmap_getport(client->server, NFS_PROGRAM, NFS_VERSION, UDP))) return -1;
    mountres3 mounted = {};
    if (call_mount(client, MOUNT_MNT, mounted) || mounted.status || !mounted.root.length) return -1;
    client->server.port = client->nfs_port;
    // Set before rpc_open, since nfs_unmount does nothing without a root: if a step below fails,
    // it must still tell the server and close the endpoint.
    client->root = mounted.root;
    if (rpc_open(&client->rpc, client->server, NFS_PROGRAM, NFS_VERSION) == 0 &&
        rpc_set_unix_credential(&client->rpc, spec->machine_name, spec->machine_name_length, spec->uid,
                                spec->gid))
        return 0;
    nfs_unmount(client);
    return -1;
}

// A second call does nothing. The result of the request is ignored, so a silent server only delays
// this, by up to ten waits of 5 s.
void nfs_unmount(nfs_client* client) {
    if (!client->root.length) return;
    rpc_close(&client->rpc);
    xdr_void nothing;
    call_mount(client, MOUNT_UMNT, nothing);
    client->root = {};
}

// ---- Paths

static int walk(nfs_client* client, const char* path, const char* end, LOOKUP3res* found) {
    if (!client->root.length) return NET_NOT_CONNECTED;
    *found = {0, client->root, {}};
    // A name runs to the next '/' or the null, not to end, so end must be the text's end or just
    // behind a '/'. Empty names are passed over: "a//b" looks up a, then b. An empty path gives
    // the root, without attributes.
    for (u32 length; path < end; path += length + (path[length] == '/')) {
        length = u32(std::strcspn(path, "/"));
        if (!length) continue;
        // The arguments copy the handle before the reply overwrites it, so each object found
        // becomes the next directory.
        if (const int error = call(client, NFS_LOOKUP, diropargs3{found->object, {path, length}}, *found))
            return error;
    }
    return 0;
}
static int walk(nfs_client* client, const char* path, LOOKUP3res* found) {
    return walk(client, path, path + std::strlen(path), found);
}

// The path's last name, and the directory that has it.
static bool place_of(nfs_client* client, const char* path, diropargs3* where) {
    // For "a/b/c.txt" the walk covers "a/b/" and the name is "c.txt"; without a '/' the directory
    // is the root. A path that is empty or ends in '/' fails. The name points into the caller's
    // path.
    const char *const slash = std::strrchr(path, '/'), *const name = slash ? slash + 1 : path;
    LOOKUP3res parent;
    if (!*name || walk(client, path, name, &parent)) return false;
    *where = {parent.object, {name, u32(std::strlen(name))}};
    return true;
}

// at_end must go too, or ends_before would be true from offset 0 on.
static void forget_cache(nfs_file* f) {
    f->first = f->count = 0;
    f->at_end = false;
}

static void set_open(nfs_file* f, const nfs_fh& handle, const post_op_attr& attributes) {
    f->handle = handle;
    f->size = attributes.present ? attributes.value.size : 0;
    f->valid = true;
    forget_cache(f);
}

// Serves files as well, through nfs_open: the type isn't checked. The record stays invalid unless
// the lookup succeeds.
int nfs_opendir(nfs_client* client, nfs_file* dir, const char* path) {
    LOOKUP3res found;
    dir->valid = false;
    const int error = walk(client, path, &found);
    if (!error) set_open(dir, found.object, found.attributes);
    return error;
}
int nfs_open(nfs_client* client, nfs_file* f, const char* path) {
    return nfs_opendir(client, f, path) ? -1 : 0;
}

// Attributes that the server left out come back as zeros, with result 0.
int nfs_stat(nfs_client* client, const char* path, fattr3* attributes) {
    LOOKUP3res found;
    const int error = walk(client, path, &found);
    if (!error) *attributes = found.attributes.present ? found.attributes.value : fattr3{};
    return error;
}

// Arguments must begin with where and attributes, as they are filled by position; further members
// keep their defaults.
template <class Arguments>
static int make(nfs_client* client, nfs_file* f, const char* path, u32 procedure, const sattr3& attributes) {
    Arguments arguments = {{}, attributes};
    CREATE3res made = {};
    f->valid = false;
    if (!place_of(client, path, &arguments.where) || call(client, procedure, arguments, made)) return -1;
    // The handle is optional in the reply. Without one this fails, although the server has made
    // the object.
    if (!made.object.present) return -1;
    set_open(f, made.object.value, made.attributes);
    return 0;
}
int nfs_create(nfs_client* client, nfs_file* f, const char* path) {
    return make<CREATE3args>(client, f, path, NFS_CREATE, {.mode = {true, 0666}, .size = {true, 1}});
}
int nfs_mkdir(nfs_client* client, nfs_file* f, const char* path) {
    return make<MKDIR3args>(client, f, path, NFS_MKDIR, {.mode = {true, 0777}});
}

int nfs_remove(nfs_client* client, const char* path) {
    diropargs3 where;
    REMOVE3res removed = {};
    return place_of(client, path, &where) && call(client, NFS_REMOVE, where, removed) == 0 ? 0 : -1;
}

// Sends nothing: version 3 has no open or close, and a write is on the disk once it is answered.
int nfs_close(nfs_client*, nfs_file* f) {
    const bool was_open = f->valid;
    f->valid = false;
    return was_open ? 0 : -1;
}
int nfs_closedir(nfs_client* client, nfs_file* dir) { return nfs_close(client, dir); }

// ---- Data

static bool holds(const nfs_file* f, u64 place) { return place - f->first < f->count; }
static bool ends_before(const nfs_file* f, u64 place) { return f->at_end && place >= f->first + f->count; }

// Reads the block that has the offset, or goes on in it where a server gives less than a block.
static bool read_block(nfs_client* client, nfs_file* f, u64 offset) {
    const u64 block = offset / NFS_BLOCK * NFS_BLOCK;
    // Goes on at the offset when what is held starts in this block and before it. If a server
    // gives 4096 bytes at 8192, a read at 12288 starts there; from 8192 it would get the same
    // bytes again without end.
    const u64 start = f->count && f->first >= block && f->first <= offset ? offset : block;
    READ3res got = {f->block};
    forget_cache(f);
    if (call(client, NFS_READ, READ3args{f->handle, start, NFS_BLOCK}, got)) return false;
    f->first = start;
    f->count = got.count;
    f->at_end = got.eof;
    // Neither bytes nor the end is a failure, or nfs_read would ask forever.
    return got.count || got.eof;
}

int nfs_read(nfs_client* client, nfs_file* f, u64 offset, void* buffer, u32 length) {
    if (!f->valid) return -1;
    u32 done = 0;
    while (done < length && !ends_before(f, offset + done)) {
        if (!holds(f, offset + done)) {
            // Goes round again, as the reply may have stopped short of the offset or shown the
            // end. A failure after some bytes returns those.
            if (read_block(client, f, offset + done)) continue;
            return done ? int(done) : -1;
        }
        // For 8000 bytes at 10000, with the block at 8192 held, 1808 are skipped and 6384 copied;
        // the other 1616 come from the next block.
        const u32 skipped = u32(offset + done - f->first), n = min(length - done, f->count - skipped);
        std::memcpy(static_cast<u8*>(buffer) + done, f->block + skipped, n);
        done += n;
    }
    return int(done);
}

int nfs_write(nfs_client* client, nfs_file* f, u64 offset, const void* data, u32 length) {
    constexpr u32 CHUNK = 1024;
    if (!f->valid) return -1;
    // The bytes held may be about to change on the server, and so may the end.
    forget_cache(f);
    for (u32 done = 0; done < length;) {
        const WRITE3args chunk = {f->handle, offset + done, static_cast<const u8*>(data) + done,
                                  min(length - done, CHUNK)};
        WRITE3res written = {};
        if (call(client, NFS_WRITE, chunk, written)) return -1;
        if (!written.count) return 0;
        // A server may take less than it was sent: after 600 of 1024 bytes the next chunk starts
        // at 600. The limit keeps too large an answer from skipping data.
        done += min(written.count, chunk.count);
    }
    return int(length);
}

// ---- Listings

// 1 when the batch that is held has the entry.
static int fetch_entry(nfs_client* client, nfs_file* dir, u64 index) {
    if (!dir->valid) return -1;
    // Cookies only lead forward, so an earlier index starts the listing over. Index 0 does so
    // every time.
    if (index == 0 || index < dir->first) forget_cache(dir);
    while (!holds(dir, index)) {
        if (dir->at_end) return 0;
        nfs_batch& batch = dir->directory;
        if (!dir->count) batch.cookie = batch.verifier = 0;
        READDIRPLUS3res got = {batch};
        // The reply is decoded over the batch that is held, so after a failure nothing of it
        // counts. An empty batch that isn't the last fails too, as the loop would not end.
        if (call(client, NFS_READDIRPLUS, READDIRPLUS3args{dir->handle, batch.cookie, batch.verifier}, got) ||
            (!got.count && !got.eof)) {
            forget_cache(dir);
            return -1;
        }
        // The new batch follows the old one: with 5 entries held from index 0, it begins at 5.
        dir->first += dir->count;
        dir->count = got.count;
        dir->at_end = got.eof;
    }
    return 1;
}

int nfs_dirread(nfs_client* client, nfs_file* dir, u64 index, nfs_dirent* entry) {
    const int result = fetch_entry(client, dir, index);
    if (result == 1) *entry = dir->directory.entries[index - dir->first];
    return result;
}

int nfs_dirreadplus(nfs_client* client, nfs_file* dir, u64 index, fattr3* attributes) {
    const int result = fetch_entry(client, dir, index);
    if (result == 1) *attributes = dir->directory.attributes[index - dir->first];
    return result;
}

}  // namespace mv

// A client for NFS version 3 over UDP. A call blocks until the server has answered or counts as silent, and
// one at a time works on a client: its owner sees to that. A client that is not mounted refuses every call.
// Paths begin in the export's root, without a '/'.
#pragma once
#include "net/nfs/nfs_file.h"
#include "net/nfs/rpc.h"

namespace mv {

struct nfs_mount_spec {
    const char* server;  // with the export: "//10.0.0.1/volumes/pictures"
    const char* machine_name;
    u32 machine_name_length;
    u32 uid, gid;
};

// A mount.
struct nfs_client {
    sockaddr_in server;
    char export_path[1024];
    u16 mount_port, nfs_port;
    rpc_client rpc;
    nfs_fh root;
};

// These return 0, or -1.
int nfs_mount(const nfs_mount_spec* spec, nfs_client* client);
void nfs_unmount(nfs_client* client);
int nfs_open(nfs_client* client, nfs_file* f, const char* path);
int nfs_create(nfs_client* client, nfs_file* f, const char* path);
int nfs_mkdir(nfs_client* client, nfs_file* f, const char* path);
int nfs_remove(nfs_client* client, const char* path);
int nfs_close(nfs_client* client, nfs_file* f);
int nfs_closedir(nfs_client* client, nfs_file* dir);

// These return 0, or another code.
int nfs_opendir(nfs_client* client, nfs_file* dir, const char* path);
int nfs_stat(nfs_client* client, const char* path, fattr3* attributes);

// These return the bytes moved, or -1.
int nfs_read(nfs_client* client, nfs_file* f, u64 offset, void* buffer, u32 length);
int nfs_write(nfs_client* client, nfs_file* f, u64 offset, const void* data, u32 length);

// The entry at an index, or its attributes: 1, 0 when there is none, -1 on a failure.
int nfs_dirread(nfs_client* client, nfs_file* dir, u64 index, nfs_dirent* entry);
int nfs_dirreadplus(nfs_client* client, nfs_file* dir, u64 index, fattr3* attributes);

}  // namespace mv

// Stands in for the NFS client: it answers like one whose servers are silent, as they are while the network
// stack is not started. Whoever builds the client deletes this.
#include "net/nfs/nfs.h"

namespace mv {

int nfs_mount(const nfs_mount_spec*, nfs_client* client) {
    client->root = {};
    return -1;
}
void nfs_unmount(nfs_client*) {}
int nfs_open(nfs_client*, nfs_file*, const char*) { return -1; }
int nfs_create(nfs_client*, nfs_file*, const char*) { return -1; }
int nfs_mkdir(nfs_client*, nfs_file*, const char*) { return -1; }
int nfs_remove(nfs_client*, const char*) { return -1; }
int nfs_close(nfs_client*, nfs_file*) { return -1; }
int nfs_closedir(nfs_client*, nfs_file*) { return -1; }
int nfs_opendir(nfs_client*, nfs_file*, const char*) { return -1; }
int nfs_stat(nfs_client*, const char*, fattr3*) { return -1; }
int nfs_read(nfs_client*, nfs_file*, u64, void*, u32) { return -1; }
int nfs_write(nfs_client*, nfs_file*, u64, const void*, u32) { return -1; }
int nfs_dirread(nfs_client*, nfs_file*, u64, nfs_dirent*) { return -1; }
int nfs_dirreadplus(nfs_client*, nfs_file*, u64, fattr3*) { return -1; }

}  // namespace mv

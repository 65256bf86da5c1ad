// Files by device and path: "comp:" is the flash archive, "cf:" the CompactFlash card, "tftp:" a server.
// Several devices are tried in turn ("comp|cf:name"); a name without a device is in the archive. One lock is
// held around each call, so a device must not call back. Calls return -1 or less when they fail.
#pragma once
#include "net/udp_endpoint.h"

namespace mv {

class FileSysHandler;
using fs_handle = FileSysHandler;

struct comp_handle_t {
    const u8* data;  // in the flash
    u32 size;
};

struct tftp_state_t {
    char name[256];
    u8 data[512];  // of the current block
    u32 block;     // its number, 0: none
    u32 length;
    u16 port;  // the server's transfer port, 0: not open
    udp_endpoint endpoint;
};

// What a device keeps in the caller's devfile_t while a file or directory is open.
struct devfile_private {
    fs_handle* handle = nullptr;  // for "cf:" names the caller sets it, initialised, before the first call
    union {
        tftp_state_t tftp = {};  // the largest: not open, whatever the device
        comp_handle_t comp;
        int descriptor;  // fs/flash/flash.h
    };
};

struct cf_dirent {
    u32 blocks;  // 0 on the CompactFlash card
    u32 size;    // in bytes
    u8 name_length;
    char name[256];
};

// A device; an operation it does not have is null and fails.
struct devfile_dev_t {
    const char* name;
    void (*init)() = nullptr;
    int (*open)(devfile_private* p, const char* path) = nullptr;
    int (*read)(devfile_private* p, u32 offset, void* buffer, u32 count) = nullptr;
    int (*close)(devfile_private* p) = nullptr;
    int (*size)(devfile_private* p) = nullptr;
    int (*write)(devfile_private* p, u32 offset, const void* data, u32 count) = nullptr;
    int (*create)(devfile_private* p, const char* path) = nullptr;
    int (*remove)(const char* path) = nullptr;
    int (*mkdir)(devfile_private* p, const char* path) = nullptr;
    int (*opendir)(devfile_private* p, const char* path) = nullptr;
    int (*readdir)(devfile_private* p, u32 index, cf_dirent* entry) = nullptr;
    int (*closedir)(devfile_private* p) = nullptr;
};
extern const devfile_dev_t comp_device, cf_device, tftp_device;
extern const devfile_dev_t* const devfile_table[3];  // in this order
extern const devfile_dev_t bffs_device;              // the whole flash; no name leads to it
extern u32 tftp_server_addr;                         // an IPv4 address

struct devfile_t {
    const devfile_dev_t* device = nullptr;  // chosen by the last name
    devfile_private state;
};

void devfile_init();
int devfile_open(devfile_t* f, const char* name, char mode);  // 'w' creates a file that is missing
int devfile_read(devfile_t* f, u32 offset, void* buffer, u32 count);
int devfile_write(devfile_t* f, u32 offset, const void* data, u32 count);
int devfile_close(devfile_t* f);
int devfile_size(devfile_t* f);
int devfile_remove(devfile_t* f, const char* name);
int devfile_mkdir(devfile_t* f, const char* name);
int devfile_opendir(devfile_t* f, const char* name);
int devfile_readdir(devfile_t* f, u32 index, cf_dirent* entry);  // 1: an entry, 0: the end
int devfile_closedir(devfile_t* f);

}  // namespace mv

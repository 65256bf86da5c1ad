// Starts the runtime or Linux, and returns only when that fails. Both hold the flash lock while they load:
// Linux starts with the lock free, the runtime releases it itself.
#pragma once
#include "dualcores/mpc8641d/tilo/memory_map.h"

namespace tilo {

// `path` is replaced by the variable RUNTIMEZYK; the device tree is a bare name, or null.
int load_zyk(char (&path)[PATH_BYTES], const char* const* argv, const char* device_tree);
int load_linux(const char* kernel, const char* rootfs, const char* device_tree);  // bare names

// The steps of a Linux boot, for one that gets its device tree elsewhere.
struct LinuxImages {
    mem_region kernel, initrd, device_tree;
    u32 entry;
};
int linux_load_images(LinuxImages* images, const char* kernel, const char* rootfs, u32 attempts);
void linux_release_images(LinuxImages* images);  // the kernel and the root file system
int linux_enter(LinuxImages* images);            // should the kernel return, all three regions are released

bool mac_from_environment(const char* variable, u8* address);

}  // namespace tilo

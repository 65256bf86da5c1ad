// Boots a virtual system of the configuration.
#include <cstring>

#include "dualcores/mpc8641d/tilo/image/boot.h"
#include "dualcores/mpc8641d/tilo/image/elf.h"
#include "dualcores/mpc8641d/tilo/image/image.h"
#include "dualcores/mpc8641d/tilo/system_config.h"
#include "dualcores/mpc8641d/tilo/utils.h"

namespace tilo {

// The runtime frees the lock once it is up, whoever holds it then.
static int run_by_name(const char* path, const char* const* argv) {
    // The lock spans both the loading and the run. run_elf comes back only if the program could
    // not start or has ended, and the unlock below serves just that case.
    tilo_flash_lock();
    const int result = run_elf(path, argv, 0);
    tilo_flash_unlock();
    return result;
}

// A runtime that is booted by name gets no device tree.
static int boot(const SystemConfig& config, u32 index, bool by_name) {
    // The texts need a first value, because get_component leaves its output alone when it fails
    // and the results for image, rootfs and device tree are not looked at.
    ConfigText os = "", image = "", rootfs = "", device_tree = "";
    if (config.get_component(index, "os", os) < 0) {
        puts("There is not a valid operate system on the board");
        return -1;
    }
    const bool is_linux = !std::strcmp(os, "linux");
    // strcmp gives 0 for a match, so this branch is for a system that is neither of the two. It
    // returns 0 rather than a negative code, which tells the caller that another try is pointless.
    if (!is_linux && std::strcmp(os, "zyk")) {
        kprintf("The system of %s is not supported yet.\n", os);
        return 0;
    }

    config.get_component(index, "image", image);
    if (is_linux) config.get_component(index, "rootfs", rootfs);
    config.get_component(index, "device-tree", device_tree);
    if (is_linux) return load_linux(image, rootfs, device_tree);

    FlashPath image_path(image), tree_path(device_tree);
    // The tree's path goes into argv[1] either way. The difference is that load_zyk is also handed
    // the tree itself, while run_by_name has the path and nothing more.
    const char* const argv[] = {image_path, tree_path, nullptr};
    return by_name ? run_by_name(image_path, argv) : load_zyk(image_path.text, argv, device_tree);
}

int system_boot(const SystemConfig& config, u32 index) {
    kprintf("Booting machine[%d]\n", index);
    return boot(config, index, false);
}

int system_boot_by_name(const SystemConfig& config, const char* name) {
    // The first match wins when two systems share a name. has_system is asked first, so that
    // get_component does not print an error for each unused index.
    for (u32 index = 0; index < SystemConfig::MAX_SYSTEMS; ++index) {
        ConfigText vm;
        if (config.has_system(index) && config.get_component(index, "vm", vm) == 0 && !std::strcmp(vm, name))
            return boot(config, index, true);
    }
    kprintf("There is not the %s  Virtual Machine existed\n", name);
    return -1;
}

}  // namespace tilo

#include "dualcores/mpc8641d/tilo/image/boot.h"

#include <cstring>

#include "board/door.h"
#include "bsp/boot_env.h"
#include "dualcores/mpc8641d/tilo/image/elf.h"
#include "dualcores/mpc8641d/tilo/image/image.h"
#include "dualcores/mpc8641d/tilo/system_config.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "lib/util/bytes.h"
#include "lib/util/text.h"
#include "net/netutil.h"
#include "zyk/kernel.h"

namespace tilo {

// ---- The runtime

static int place_device_tree(mem_region* region, const char* name) {
    *region = {nullptr, LOADER_BASE - DEVICE_TREE_BYTES, LOADER_BASE - 1};
    if (mem_claim(region) < 0) {
        kprintf("UNABLE TO ALLOCATE %u BYTE MEMORY REGION for device tree\n", DEVICE_TREE_BYTES);
        return -1;
    }
    if (load_dt_with_mem(region, FlashPath(name)) == 0) return 0;
    kprintf("%s: failed to load device tree\n", "load_zyk");
    mem_release(region);
    return -1;
}

static int run_runtime(char (&path)[PATH_BYTES], const char* const* argv, u32 device_tree) {
    if (const char* other = boot_getenv("RUNTIMEZYK")) {
        if (std::strlen(other) >= sizeof path) {
            puts("RUNTIMEZYK IS TOO LONG");
            return -1;
        }
        strrcpy(path, other, sizeof path);
        kprintf("ZYK using: %s \n", path);
    }
    return run_elf(path, argv, device_tree);
}

int load_zyk(char (&path)[PATH_BYTES], const char* const* argv, const char* device_tree) {
    kprintf("booting zyk with device tree[%s]\n", device_tree);
    tilo_flash_lock();
    mem_region region{};
    int result = device_tree ? place_device_tree(&region, device_tree) : 0;
    if (result == 0) {
        result = run_runtime(path, argv, region.start);
        if (device_tree) mem_release(&region);
    }
    tilo_flash_unlock();
    return result;
}

// ---- Linux

bool mac_from_environment(const char* variable, u8* address) {
    const char* text = boot_getenv(variable);
    return text && ether_aton(text, address) == 0;
}

int linux_load_images(LinuxImages* images, const char* kernel, const char* rootfs, u32 attempts) {
    image_header header;
    kprintf("LOADING KERNEL FROM \"%s\"\n", kernel);
    const int result = load_legacy_image(FlashPath(kernel), attempts, &header, &images->kernel,
                                         AT_LOAD_ADDRESS, KERNEL_BYTES);
    puts("kernel image loaded.");
    if (result < 0) return -1;
    images->entry = header.entry;
    icache_sync(images->kernel.start, images->kernel.bytes());

    kprintf("LOADING ROOTFS IMAGE FROM: \"%s\"\n", rootfs);
    if (load_legacy_image(FlashPath(rootfs), attempts, &header, &images->initrd, BELOW_LOADER, 0) == 0)
        return 0;
    mem_release(&images->kernel);
    return -1;
}

void linux_release_images(LinuxImages* images) {
    mem_release(&images->kernel);
    mem_release(&images->initrd);
}

int linux_enter(LinuxImages* images) {
    constexpr u32 EPAPR_MAGIC = 0x65504150;
    kprintf("TRANSFER CONTROL TO KERNEL AT %p, DEVICE TREE AT %X\n", images->entry,
            images->device_tree.start);
    enter_kernel(images->entry, images->device_tree.start, EPAPR_MAGIC, KERNEL_BYTES);
    puts("KERNEL RETURNED");
    linux_release_images(images);
    mem_release(&images->device_tree);
    return 0;
}

// "NAME=VALUE" becomes "env_NAME". An underscore ends the name too, so "MM_TEST=1" gives "TEST" to "env_MM".
static void add_variable(void* blob, const char* entry) {
    constexpr size_t ENTRY_BYTES = 128, NAME_BYTES = 64;
    const char* name = entry + std::strspn(entry, "=_");
    const size_t name_length = std::strcspn(name, "=_");
    if (std::strlen(entry) >= ENTRY_BYTES || name_length >= NAME_BYTES || !name[name_length]) return;
    const char* value = name + name_length + 1;
    value += std::strspn(value, "=");
    if (!*value) return;
    char property[ENTRY_BYTES];
    ksnprintf(property, sizeof property, "env_%.*s", int(name_length), name);
    SystemConfig::append_chosen_property(blob, property, value, int(std::strcspn(value, "=")));
}

static void edit_device_tree(void* blob, const mem_region& initrd) {
    u8 mac[6], cell[4];
    if (mac_from_environment("MAC0", mac))
        SystemConfig::set_eth0_property(blob, "mac-address", mac, sizeof mac);
    if (mac_from_environment("MAC1", mac))
        SystemConfig::set_eth1_property(blob, "mac-address", mac, sizeof mac);
    store_be32(cell, initrd.start);
    SystemConfig::set_chosen_property(blob, "linux,initrd-start", cell, sizeof cell);
    store_be32(cell, initrd.end + 1);
    SystemConfig::set_chosen_property(blob, "linux,initrd-end", cell, sizeof cell);
    for (char** entry = boot_envp; entry && *entry; ++entry) add_variable(blob, *entry);
}

static int prepare_linux(LinuxImages* images, const char* kernel, const char* rootfs,
                         const char* device_tree) {
    if (linux_load_images(images, kernel, rootfs, 1) < 0) return -1;
    if (load_dt(&images->device_tree, FlashPath(device_tree)) < 0) {
        linux_release_images(images);
        return -1;
    }
    edit_device_tree(memory_at(images->device_tree.start), images->initrd);
    kprintf("MSR=%08X, HID0=%08X, HID1=%08X\n", msr_read(), spr_read(SPR_HID0), spr_read(SPR_HID1));
    return 0;
}

int load_linux(const char* kernel, const char* rootfs, const char* device_tree) {
    LinuxImages images{};
    tilo_flash_lock();
    const int result = prepare_linux(&images, kernel, rootfs, device_tree);
    tilo_flash_unlock();
    return result < 0 ? result : linux_enter(&images);
}

}  // namespace tilo

// Brings boot images (a header of 64 bytes, then raw or bzip2 data) and device trees into regions of memory.
// After a failure, which is printed and negative, no region is claimed that was not before.
#pragma once
#include "dualcores/mpc8641d/tilo/memory_map.h"

namespace tilo {

struct image_header {
    u32 magic, header_crc, time, size, load, entry, data_crc;
    u8 os, architecture, type, compression;
    char name[32];  // perhaps without a NUL
};

enum image_placement { AT_LOAD_ADDRESS, BELOW_LOADER };
constexpr u32 KERNEL_BYTES = 0x800000, DEVICE_TREE_BYTES = 0x3000;

// `size`: of the region. With 0 it is the header's, and the data is copied as it is, packed or not.
int load_legacy_image(const char* path, u32 attempts, image_header* header, mem_region* region,
                      image_placement placement, u32 size);
int load_legacy_image_quiet(const char* path, u32 attempts, image_header* header, mem_region* region,
                            image_placement placement, u32 size);
// The bytes transferred; negative when not even one could be read.
int read_with_progress(u32 file, void* to, u32 length, u64 position, u32* spinner);

int allocate_dt(mem_region* region);
int load_dt(mem_region* region, const char* path);
int load_dt_with_mem(mem_region* region, const char* path);  // into a claimed region

// Load a file of "comp:" and give its region back. Each keeps to the name of its first call.
int test_load_kernel(const char* name);
int test_load_file(const char* name);

// "comp:NAME". Empty, and so no file, when that does not fit.
struct FlashPath {
    explicit FlashPath(const char* name);
    operator const char*() const { return text; }
    char text[PATH_BYTES];
};

}  // namespace tilo

#include "dualcores/mpc8641d/tilo/image/image.h"

#include <assert.h>

#include <cstring>

#include "bsp/register_dump.h"
#include "dualcores/mpc8641d/tilo/image/flat_tree.h"
#include "dualcores/mpc8641d/tilo/image/unpack.h"
#include "dualcores/mpc8641d/tilo/monitor.h"
#include "dualcores/mpc8641d/tilo/utils.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"

namespace tilo {

constexpr u32 HEADER_BYTES = 64, MAGIC = 0x27051956, PAGE = 0x1000;
enum : u8 { UNPACKED = 0, BZIP2 = 2 };

FlashPath::FlashPath(const char* name) {
    if (ksnprintf(text, sizeof text, "comp:%s", name) >= int(sizeof text)) text[0] = 0;
}

int read_with_progress(u32 file, void* to, u32 length, u64 position, u32* spinner) {
    constexpr u32 STEP = 0x20000, TRIES = 3;
    u32 done = 0;
    for (u32 errors = 0; done < length;) {
        const u32 piece = min(length - done, STEP - u32(position % STEP));
        const int count = monitor_read_at(file, static_cast<u8*>(to) + done, piece, position);
        if (count < 0 && ++errors < TRIES) continue;
        if (count <= 0) return done ? int(done) : count;
        errors = 0;
        done += u32(count);
        position += u32(count);
        if (position % STEP) continue;
        *spinner = (*spinner + 1) % 4;
        kprintf("%c\b", "/-\\|"[*spinner]);
    }
    return int(done);
}

// ---- Boot images

static int read_header(u32 file, image_header* h) {
    u8 b[HEADER_BYTES];
    const int count = monitor_read_at(file, b, sizeof b, 0);
    if (count < int(sizeof b)) {
        puts("COULD NOT READ HEADER");
        return min(count, -1);
    }
    auto word = [&](u32 i) { return load_be32(b + 4 * i); };
    *h = {word(0), word(1), word(2), word(3), word(4), word(5), word(6), b[28], b[29], b[30], b[31], {}};
    std::memcpy(h->name, b + 32, sizeof h->name);
    return 0;
}

static void print_header(const image_header& h) {
    kprintf("MAGIC      %08X\nHEADER CRC %08X\nTIME       %08X\n", h.magic, h.header_crc, h.time);
    kprintf("SIZE       %08X\nLOAD       %08X\nENTRY      %08X\n", h.size, h.load, h.entry);
    kprintf("DATA CRC   %08X\nOS         %02X\nARCH       %02X\n", h.data_crc, h.os, h.architecture);
    kprintf("TYPE       %02X\nCOMP       %02X\nNAME       \"%.32s\"\n", h.type, h.compression, h.name);
}

static int claim(mem_region* region, const image_header& header, image_placement placement, u32 size) {
    if (placement == AT_LOAD_ADDRESS) puts("claim region");
    region->start = placement == AT_LOAD_ADDRESS ? header.load : (LOADER_BASE - size) & ~(PAGE - 1);
    region->end = region->start + size - 1;  // below the start when it wraps, which mem_claim refuses
    if (size && mem_claim(region) == 0) return 0;
    if (placement == AT_LOAD_ADDRESS)
        kprintf("UNABLE TO CLAIM MEMORY REGION %08x:%08x\n", region->start, region->end);
    else
        kprintf("UNABLE TO ALLOCATE %u BYTE MEMORY REGION\n", header.size);
    return -1;
}

static int load_data(u32 file, u32 size, u8 compression, const mem_region& region) {
    if (compression == BZIP2) return unpack_bzip2(file, HEADER_BYTES, region);
    if (compression != UNPACKED) {
        kprintf("UNSUPPORTED COMPRESSION TYPE %u\n", compression);
        return -1;
    }
    u32 spinner = 0;
    const bool fits = size && size <= region.bytes();
    const int count =
        fits ? read_with_progress(file, memory_at(region.start), size, HEADER_BYTES, &spinner) : 0;
    if (fits && count == int(size)) return 0;
    kprintf("REQUESTED %u READ %d\n", size, count);
    return -1;
}

static void wait_for_next_attempt() {
    puts("Try loading again later");
    for (int i = 0; i < 50; ++i) {
        watchdog_strobe();
        busy_delay(3);
    }
}

static int load_image(const char* path, u32 attempts, image_header* header, mem_region* region,
                      image_placement placement, u32 size, bool quiet) {
    for (; attempts; --attempts) {
        const MonitorFile file(path);
        if (!file) {
            kprintf("COULD NOT OPEN FILE \"%s\"\n", path);
            if (attempts > 1) wait_for_next_attempt();
            continue;
        }
        kprintf("LOADING IMAGE FROM \"%s\"\n", path);
        if (const int result = read_header(file, header); result < 0) return result;
        if (!quiet) print_header(*header);
        if (header->magic != MAGIC) {
            puts("NOT AN IMAGE FILE");
            return -1;
        }
        const u32 working_size = size ? size : header->size;
        kprintf("size: 0x%x, from header: 0x%x, allocate[%d], header compress[%d]\n", working_size,
                header->size, placement, header->compression);
        if (claim(region, *header, placement, working_size) < 0) return -1;
        const int result = load_data(file, header->size, size ? header->compression : u8(UNPACKED), *region);
        if (result < 0) mem_release(region);
        return result;
    }
    return -1;
}

int load_legacy_image(const char* path, u32 attempts, image_header* header, mem_region* region,
                      image_placement placement, u32 size) {
    return load_image(path, attempts, header, region, placement, size, false);
}

int load_legacy_image_quiet(const char* path, u32 attempts, image_header* header, mem_region* region,
                            image_placement placement, u32 size) {
    return load_image(path, attempts, header, region, placement, size, true);
}

// ---- Device trees

static int read_dt(mem_region* region, const char* path, bool tell) {
    u8* blob = memory_at(region->start);
    std::memset(blob, 0, DEVICE_TREE_BYTES);
    const MonitorFile file(path);
    if (!file) return -1;
    const int count = monitor_read_at(file, blob, DEVICE_TREE_BYTES, 0);
    if (tell) kprintf("%s:read in bytes: %d\n", "load_dt", count);
    if (count < 0) return -1;
    const flat_tree_state state = flat_tree_check(blob, u32(count), DEVICE_TREE_BYTES);
    if (state == TREE_TOO_LONG) {
        puts("DEVICE TREE TOO LONG");
        return -1;
    }
    if (state != TREE_WHOLE) {
        puts("NOT A WHOLE DEVICE TREE");
        return -1;
    }
    region->end = region->start + min(u32(count), DEVICE_TREE_BYTES - 1);
    return 0;
}

int allocate_dt(mem_region* region) {
    if (const int result = mem_alloc(region, DEVICE_TREE_BYTES, PAGE); result < 0) {
        kprintf("UNABLE TO ALLOCATE %u BYTE MEMORY REGION\n", DEVICE_TREE_BYTES);
        return result;
    }
    kprintf("DT AT 0x%08X FOR %u BYTES\n", region->start, DEVICE_TREE_BYTES);
    return 0;
}

int load_dt(mem_region* region, const char* path) {
    if (const int result = allocate_dt(region); result < 0) return result;
    const int result = read_dt(region, path, true);
    if (result < 0) mem_release(region);
    return result;
}

int load_dt_with_mem(mem_region* region, const char* path) {
    assert(region);
    assert(path);
    return read_dt(region, path, false);
}

// ---- Loading tests

static int test_load(decltype(load_legacy_image) load, const char* path, image_placement placement, u32 size,
                     const char* success) {
    kprintf("LOADING FROM \"%s\"\n", path);
    image_header header;
    mem_region region{};
    const int result = load(path, 1, &header, &region, placement, size);
    mem_release(&region);
    kprintf("image loaded, error[%d]\n", result);
    if (result < 0) return -1;
    puts(success);
    return 0;
}

int test_load_kernel(const char* name) {
    static const FlashPath path(name);
    return test_load(load_legacy_image_quiet, path, AT_LOAD_ADDRESS, KERNEL_BYTES, "KERNEL RETURNED");
}

int test_load_file(const char* name) {
    static const FlashPath path(name);
    return test_load(load_legacy_image, path, BELOW_LOADER, 0, "LOAD FILE RETURNED");
}

}  // namespace tilo

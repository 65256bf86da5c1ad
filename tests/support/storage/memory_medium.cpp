/*
 * Maps an image file into memory and serves media_read and media_write from it. Both go through
 * reach(), which checks the range and applies the failures a test has set; a null pointer from it
 * fails the transfer. Broken preconditions abort the process.
 */
#include "tests/support/storage/memory_medium.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace mv {

static void require(bool condition, const char* what) {
    if (condition) return;
    std::fprintf(stderr, "memory medium: %s\n", what);
    std::abort();
}

MemoryMedium::MemoryMedium(const std::string& image) : media{}, bytes(nullptr), _image(image) {
    map(MAP_SHARED);
    heads = 16;
    sectors = 63;
}

// MAP_FIXED puts the new mapping at the address in `bytes`, so pointers into it stay good. Changes
// made since an earlier restore are dropped.
void MemoryMedium::restore() { map(MAP_PRIVATE | MAP_FIXED); }

void MemoryMedium::map(int flags) {
    const int file = open(_image.c_str(), O_RDWR);
    struct stat status;
    // Also catches a failed open, as fstat refuses its -1.
    require(fstat(file, &status) == 0, _image.c_str());
    void* const at = mmap(bytes, size_t(status.st_size), PROT_READ | PROT_WRITE, flags, file, 0);
    require(at != MAP_FAILED, "no memory");
    // The mapping stays when the descriptor is closed.
    close(file);
    bytes = static_cast<u8*>(at);
    sec_size = 512;
    num_sec = u32(status.st_size / 512);
}

static const std::string& make_image(const std::string& image, u32 sectors) {
    // An old image is emptied first, so that the lengthened file reads as zeros throughout.
    close(open(image.c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0644));
    require(truncate(image.c_str(), off_t(sectors) * 512) == 0, image.c_str());
    return image;
}

MemoryMedium::MemoryMedium(const std::string& image, u32 sectors)
    : MemoryMedium(make_image(image, sectors)) {}

static u8* reach(MemoryMedium* medium, u32 sector, u32 count) {
    require(u64(sector) + count <= medium->num_sec, "a transfer beyond the end");
    // With 2, two transfers work and the third fails. The counter then wraps to ~0u, so the
    // following ones work again.
    const bool fails = medium->transfers_until_failure-- == 0;
    return medium->sectors_until_pulled && !fails ? medium->bytes + u64(sector) * medium->sec_size : nullptr;
}

int media_read(media* m, u32 sector, void* buffer, u32 count) {
    const u8* const from = reach(static_cast<MemoryMedium*>(m), sector, count);
    if (!from) {
        // A failed read still overwrites half the buffer, so callers can't count on its old
        // content.
        memset(buffer, 0xA5, count * m->sec_size / 2);
        return -1;
    }
    memcpy(buffer, from, count * m->sec_size);
    return int(count);
}

int media_write(media* m, u32 sector, const void* data, u32 count) {
    auto* const medium = static_cast<MemoryMedium*>(m);
    require(sector >= medium->first_writable && sector + count <= medium->end_of_writable,
            "a write elsewhere");
    u8* const to = reach(medium, sector, count);
    if (!to) return -1;
    u32& left = medium->sectors_until_pulled;
    // With 3 sectors left, a write of 8 stores 3 and returns -1. `left` is then 0, which makes
    // reach() fail later reads and writes.
    const u32 written = std::min(count, left);
    memcpy(to, data, written * m->sec_size);
    medium->written += written;
    // ~0u means no limit and must not count down.
    if (left != ~0u) left -= written;
    return written == count ? int(count) : -1;
}

}  // namespace mv

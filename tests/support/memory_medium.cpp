#include "tests/support/memory_medium.h"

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

MemoryMedium::MemoryMedium(const std::string& image) : media{} {
    const int file = open(image.c_str(), O_RDWR);
    struct stat status;
    require(fstat(file, &status) == 0, image.c_str());
    bytes =
        static_cast<u8*>(mmap(nullptr, size_t(status.st_size), PROT_READ | PROT_WRITE, MAP_SHARED, file, 0));
    close(file);
    sec_size = 512;
    num_sec = u32(status.st_size / 512);
    heads = 16;
    sectors = 63;
}

static const std::string& make_image(const std::string& image, u32 sectors) {
    close(open(image.c_str(), O_CREAT | O_TRUNC | O_WRONLY, 0644));
    require(truncate(image.c_str(), off_t(sectors) * 512) == 0, image.c_str());
    return image;
}

MemoryMedium::MemoryMedium(const std::string& image, u32 sectors)
    : MemoryMedium(make_image(image, sectors)) {}

static u8* reach(media* m, u32 sector, u32 count) {
    auto* medium = static_cast<MemoryMedium*>(m);
    ++medium->transfers;
    require(u64(sector) + count <= m->num_sec, "a transfer beyond the end");
    return medium->sectors_until_pulled ? medium->bytes + u64(sector) * m->sec_size : nullptr;
}

int media_read(media* m, u32 sector, void* buffer, u32 count) {
    const u8* const from = reach(m, sector, count);
    if (!from) return -1;
    memcpy(buffer, from, count * m->sec_size);
    return int(count);
}

int media_write(media* m, u32 sector, const void* data, u32 count) {
    u8* const to = reach(m, sector, count);
    if (!to) return -1;
    u32& left = static_cast<MemoryMedium*>(m)->sectors_until_pulled;
    const u32 written = std::min(count, left);
    memcpy(to, data, written * m->sec_size);
    if (left != ~0u) left -= written;
    return written == count ? int(count) : -1;
}

}  // namespace mv

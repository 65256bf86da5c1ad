#include <assert.h>

#include "fs/fat/volume.h"
#include "fs/media/media.h"
#include "lib/util/number.h"

namespace mv {

// How many of the sectors the medium has.
static u32 cut_to_medium(const media* m, u64 sector, u32 count, int* err) {
    if (sector < m->num_sec) return u32(min<u64>(count, m->num_sec - sector));
    fail(err, NET_NO_DEVICE);
    return 0;
}

static int moved(int result, u32 count, int* err) {
    if (result < int(count)) fail(err, NET_IO_ERROR);
    return max(result, 0);
}

int fatfs_media_read(media* m, u64 sector, void* buffer, u32 count, int* err) {
    if (!dma_aligned(buffer))
        __assert_func(__FILE__, __LINE__, __func__,
                      "(((unsigned)(buffer)) & ((FATFS_DMA_ALIGNMENT) - 1)) == 0");
    count = cut_to_medium(m, sector, count, err);
    return count ? moved(media_read(m, u32(sector), buffer, count), count, err) : 0;
}

int fatfs_media_write(media* m, u64 sector, const void* data, u32 count, int* err) {
    if (!dma_aligned(data))
        __assert_func(__FILE__, __LINE__, __func__,
                      "(((unsigned)(data)) & ((FATFS_DMA_ALIGNMENT) - 1)) == 0");
    count = cut_to_medium(m, sector, count, err);
    return count ? moved(media_write(m, u32(sector), data, count), count, err) : 0;
}

static u64 on_medium(const fatfs_volume* fs, u32 sector, u32 count) {
    assert(count <= 64);
    assert(fs->BytsPerSec >= fs->media->sec_size);
    return fs->start + u64(sector) * fs->ratio;
}

int sector_read(fatfs_volume* fs, u32 sector, void* buffer, u32 count, int* err) {
    const u64 first = on_medium(fs, sector, count);
    return fatfs_media_read(fs->media, first, buffer, count * fs->ratio, err) / int(fs->ratio);
}

int sector_write(fatfs_volume* fs, u32 sector, const void* data, u32 count, int* err) {
    const u64 first = on_medium(fs, sector, count);
    return fatfs_media_write(fs->media, first, data, count * fs->ratio, err) / int(fs->ratio);
}

}  // namespace mv

// The bytes of files and directories. They move in blocks: a cluster, or in the fixed root directory a
// sector. Whole blocks go straight between the medium and an aligned buffer, the rest through the file's own
// buffer.
#include <cstring>

#include "fs/fat/volume.h"
#include "lib/util/number.h"

namespace mv {

enum : u32 { BUFFER_VALID = 1, BUFFER_DIRTY = 2 };
enum direction { READ, WRITE, CLEAR };

static u32 block_sectors(const fatfs_volume* fs, const fatfs_file* f) {
    return f->first == FIXED_ROOT ? 1 : fs->SecPerClus;
}

// The first sector of a block, or 0.
static u32 block_sector(fatfs_volume* fs, fatfs_file* f, u32 index, bool allocate, int* err) {
    if (f->first == FIXED_ROOT) return index < fs->RootDirSectors ? fs->FirstRootDirSec + index : 0;
    const u32 cluster = fatfs_cluster_of(fs, f, index, allocate, err);
    return cluster ? fs->FirstDataSector + (cluster - 2) * fs->SecPerClus : 0;
}

int fatfs_flush(fatfs_volume* fs, fatfs_file* f, int* err) {
    if (!(f->buffer_state & BUFFER_DIRTY)) return 0;
    const u32 sector = block_sector(fs, f, f->buffered_index, false, err);
    if (!sector) return -1;
    const u32 count = block_sectors(fs, f);
    if (sector_write(fs, sector, f->buffer, count, err) != int(count)) return -2;
    f->buffer_state = BUFFER_VALID;
    return 0;
}

// Makes the buffer stand for a block. What it held before is read only when some of it will remain; a block
// that the file has only got now is all zeros.
static bool load(fatfs_volume* fs, fatfs_file* f, direction way, u32 index, bool some_remains, int* err) {
    if (f->buffer_state && f->buffered_index == index) return true;
    if (fatfs_flush(fs, f, err) < 0) return false;
    f->buffer_state = 0;
    const u32 allocated = fs->allocated;
    const u32 sector = block_sector(fs, f, index, way != READ, err);
    if (!sector) return false;
    const u32 count = block_sectors(fs, f);
    if (fs->allocated != allocated)
        memset(f->buffer, 0, count * fs->BytsPerSec);
    else if (some_remains && sector_read(fs, sector, f->buffer, count, err) != int(count))
        return false;
    f->buffer_state = BUFFER_VALID;
    f->buffered_index = index;
    return true;
}

// Both return the bytes moved: a part of one block ...
static u32 move_buffered(fatfs_volume* fs, fatfs_file* f, direction way, u32 index, u32 offset, u8* data,
                         u32 count, int* err) {
    const u32 size = block_sectors(fs, f) * fs->BytsPerSec;
    if (!load(fs, f, way, index, way == READ || count < size, err)) {
        if (way == READ && count == size) memset(data, 0, size);
        return 0;
    }
    u8* const at = f->buffer + offset;
    if (way == READ) {
        memcpy(data, at, count);
        return count;
    }
    if (way == WRITE)
        memcpy(at, data, count);
    else
        memset(at, 0, count);
    f->buffer_state |= BUFFER_DIRTY;
    const bool full = offset + count == size;
    return full && fatfs_flush(fs, f, err) < 0 ? 0 : count;
}

// ... or as many whole blocks as lie side by side and fit one transfer.
static u32 move_straight(fatfs_volume* fs, fatfs_file* f, direction way, u32 index, u8* data, u32 blocks,
                         int* err) {
    if (fatfs_flush(fs, f, err) < 0) return 0;
    const u32 size = block_sectors(fs, f);
    const u32 sector = block_sector(fs, f, index, way == WRITE, err);
    if (!sector) return 0;
    blocks = min(blocks, LARGEST_CLUSTER / (size * fs->BytsPerSec));
    u32 run = 1;
    while (run < blocks && block_sector(fs, f, index + run, way == WRITE, err) == sector + run * size) ++run;

    if (way == READ) return u32(sector_read(fs, sector, data, run * size, err)) * fs->BytsPerSec;
    if (f->buffered_index - index < run) f->buffer_state = 0;
    return u32(sector_write(fs, sector, data, run * size, err)) * fs->BytsPerSec;
}

static u32 move(fatfs_volume* fs, fatfs_file* f, direction way, u32 position, u8* data, u32 count, int* err) {
    const u32 size = block_sectors(fs, f) * fs->BytsPerSec;
    u32 done = 0;
    for (u32 moved = 1; moved && done < count; done += moved) {
        const u32 index = (position + done) / size, offset = (position + done) % size;
        const u32 blocks = offset ? 0 : (count - done) / size;
        moved = blocks && way != CLEAR && dma_aligned(data + done)
                    ? move_straight(fs, f, way, index, data + done, blocks, err)
                    : move_buffered(fs, f, way, index, offset, data + done, min(size - offset, count - done),
                                    err);
    }
    return done;
}

constexpr u32 MOST_AT_ONCE = 0x7FFFFFFF;  // the result is an int

int fatfs_read(fatfs_volume* fs, fatfs_file* f, u32 position, void* buffer, u32 count, int* err) {
    const u32 end = f->first == FIXED_ROOT ? fs->RootEntCnt * 32 : f->size;
    if (position >= end) return 0;
    count = min(count, min(end - position, MOST_AT_ONCE));
    return int(move(fs, f, READ, position, static_cast<u8*>(buffer), count, err));
}

int fatfs_write(fatfs_volume* fs, fatfs_file* f, u32 position, const void* data, u32 count, int* err) {
    const u32 end = f->first == FIXED_ROOT ? fs->RootEntCnt * 32 : 0xFFFFFFFE;
    if (position >= end || !count) return 0;
    count = min(count, min(end - position, MOST_AT_ONCE));
    const u32 old_size = f->size;
    if (position > f->size) f->size += move(fs, f, CLEAR, f->size, nullptr, position - f->size, err);
    u32 done = 0;
    if (position <= f->size) {
        u8* const from = const_cast<u8*>(static_cast<const u8*>(data));  // not written to
        done = move(fs, f, WRITE, position, from, count, err);
        f->size = max(f->size, position + done);
    }
    if (f->size != old_size) f->changed = true;
    return int(done);
}

}  // namespace mv

#include <cstring>

#include "fs/fat/directory.h"
#include "fs/media/media.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "lib/util/text.h"
#include "zyk/kprintf.h"

namespace mv {

static bool is_power_of_two(u32 n) { return n && !(n & (n - 1)); }

// Reads the first sector; it must end with the signature.
static int read_boot_sector(fatfs_volume* fs, int* err) {
    if (fatfs_media_read(fs->media, fs->start, fs->cache, 1, err) < 1) return -1;
    return fs->cache[510] == 0x55 && fs->cache[511] == 0xAA ? 0 : fail(err, NET_NO_DEVICE);
}

// The first partition of a type that we know; without one, the whole medium is the volume. Returns the type
// of the first other one then, or 0 when there is no table of partitions either.
static u8 choose_partition(fatfs_volume* fs) {
    constexpr u8 ACTIVE = 0x80;
    u8 other = 0;
    bool is_table = true;
    for (const u8* p = fs->cache + 446; p < fs->cache + 510; p += 16) {
        if (p[4] == 1 || p[4] == 4 || p[4] == 6) {
            fs->start = load_le32(p + 8);
            fs->sectors = load_le32(p + 12);
            return 0;
        }
        is_table &= (p[0] & ~ACTIVE) == 0;
        if (!other) other = p[4];
    }
    return is_table ? other : 0;
}

// Takes the volume's layout from its boot sector; false when it makes no sense or leaves the medium.
static bool read_layout(fatfs_volume* fs) {
    const u8* const b = fs->cache;
    fs->BytsPerSec = load_le16(b + 11);
    fs->SecPerClus = b[13];
    fs->RsvdSecCnt = load_le16(b + 14);
    fs->NumFATs = b[16];
    fs->RootEntCnt = load_le16(b + 17);
    fs->TotSec = load_le16(b + 19) ? load_le16(b + 19) : load_le32(b + 32);
    fs->FATSz = load_le16(b + 22) ? load_le16(b + 22) : load_le32(b + 36);
    const u32 sec_size = fs->media->sec_size;
    if (!is_power_of_two(fs->BytsPerSec) || fs->BytsPerSec % sec_size || fs->BytsPerSec > 4096) return false;
    if (!is_power_of_two(fs->SecPerClus) || fs->BytsPerSec * fs->SecPerClus > LARGEST_CLUSTER) return false;
    if (!fs->RsvdSecCnt || !fs->NumFATs || !fs->FATSz) return false;

    fs->ratio = fs->BytsPerSec / sec_size;
    fs->RootDirSectors = (fs->RootEntCnt * 32 + fs->BytsPerSec - 1) / fs->BytsPerSec;
    const u64 root = fs->RsvdSecCnt + u64(fs->NumFATs) * fs->FATSz;
    const u64 room = min(fs->sectors, fs->media->num_sec - fs->start);
    if (root + fs->RootDirSectors >= fs->TotSec || u64(fs->TotSec) * fs->ratio > room) return false;
    fs->FirstRootDirSec = u32(root);
    fs->FirstDataSector = fs->FirstRootDirSec + fs->RootDirSectors;
    fs->DataSec = fs->TotSec - fs->FirstDataSector;

    const u32 clusters = fs->DataSec / fs->SecPerClus;
    if (clusters > 0x0FFFFFF5) return false;
    fs->type = clusters <= 4084 ? FAT12 : clusters <= 65524 ? FAT16 : FAT32;
    constexpr u32 widths[] = {3, 4, 8};
    fs->entry_width = widths[fs->type];
    // Some cards were formatted with a table that has no room for their last clusters.
    const u64 entries = u64(fs->FATSz) * fs->BytsPerSec * 2 / fs->entry_width;
    fs->CountOfClusters = u32(min<u64>(clusters, entries - 2));
    fs->free_info = 0;
    if (fs->type != FAT32)
        return fs->RootEntCnt && fs->CountOfClusters;  // a small FAT32 volume has no root entries
    if (load_le16(b + 48) < fs->RsvdSecCnt) fs->free_info = load_le16(b + 48);
    fs->RootClus = load_le32(b + 44);
    return valid_link(fs, fs->RootClus);
}

// ---- The media check

struct references {
    u32 first;       // directory entries that begin with the cluster
    u32 subsequent;  // clusters that go on with it
};

static references references_to(fatfs_volume* fs, u32 cluster) {
    references n = {};
    u32 value;
    for (u32 N = 2; N < fs->CountOfClusters + 2; ++N)
        n.subsequent += fatfs_get_entry(fs, N, &value, nullptr) && value == cluster;
    fatfs_walk_path(fs, &fs->directory, "", nullptr);
    for (directory_cursor at; at.next(fs, &fs->directory);) n.first += entry_cluster(fs, at.entry) == cluster;
    return n;
}

static void check_cluster(fatfs_volume* fs, u32 N) {
    u32 value;
    if (!fatfs_get_entry(fs, N, &value, nullptr) || !value) return;
    if (!is_chain_end(fs, value) && !valid_link(fs, value)) {
        kprintf("error: cluster %u has invalid value %u\n", N, value);
        return;
    }
    const references n = references_to(fs, N);
    if (n.first + n.subsequent != 1)
        kprintf("error: cluster %u first=%u subsequent=%u\n", N, n.first, n.subsequent);
}

// Takes the square of the cluster count. Files in subdirectories count as errors: only the root is read.
static void check_media(fatfs_volume* fs) {
    kprintf("media check started\n");
    u32 shown = ~0u;
    for (u32 N = 2; N < fs->CountOfClusters + 2; ++N) {
        const u32 percent = u32(u64(N - 2) * 100 / fs->CountOfClusters);
        if (percent != shown) kprintf(" %3u%% complete\r", percent);
        shown = percent;
        check_cluster(fs, N);
    }
    kprintf("media check completed\n");
}

static int find_volume(fatfs_volume* fs, u8* other_partition, int* err) {
    if (fs->media->sec_size < 512) return fail(err, NET_NO_DEVICE);
    if (read_boot_sector(fs, err) < 0) return -1;
    *other_partition = choose_partition(fs);
    if (read_boot_sector(fs, err) < 0) return -1;
    return read_layout(fs) ? 0 : fail(err, NET_NO_DEVICE);
}

static void explain_refusal(fatfs_volume* fs, int why, u8 other_partition) {
    if (why == NET_IO_ERROR)
        strrcpy(fs->refusal, "it can't be read", sizeof fs->refusal);
    else if (other_partition)
        ksnprintf(fs->refusal, sizeof fs->refusal, "partition type 0x%02x, only 1, 4 and 6 work",
                  other_partition);
    else
        strrcpy(fs->refusal, "it has no sound FAT volume", sizeof fs->refusal);
}

int fatfs_mount(media* m, fatfs_volume* fs, int check, int* err) {
    fs->media = m;
    fs->start = 0;
    fs->sectors = m->num_sec;
    fs->cache_state = 0;
    fs->next_free = 2;
    fs->open_files = nullptr;
    fs->refusal[0] = 0;
    int why = 0;
    u8 other_partition = 0;
    if (find_volume(fs, &other_partition, &why) < 0) {
        explain_refusal(fs, why, other_partition);
        return fail(err, net_error(why));
    }
    if (check) check_media(fs);
    return 0;
}

}  // namespace mv

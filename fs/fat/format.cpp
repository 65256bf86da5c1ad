#include <cstring>

#include "fs/fat/volume.h"
#include "fs/media/media.h"
#include "lib/util/bytes.h"
#include "lib/util/number.h"
#include "zyk/critical.h"

namespace mv {

namespace {
struct size_row {
    u32 largest;  // medium, in sectors
    u32 SecPerClus;
    fat_type type;
};
// clang-format off
constexpr size_row sizes[] = {
    {24576, 2, FAT16},
    {49152, 4, FAT16},
    {98304, 8, FAT16},
    {196608, 16, FAT16},
    {393216, 32, FAT16},
    {4194304, 64, FAT16},
    {0xFFFFFFFF, 64, FAT32},
};
// clang-format on
constexpr u32 SMALLEST = 8401;  // sectors; fewer have too few clusters for FAT16

struct layout {
    u32 sectors;  // of the medium
    u32 BytsPerSec;
    fat_type type;
    u32 SecPerClus, RsvdSecCnt, RootEntCnt, FATSz;
    u32 root_sectors;  // FAT32: in the root's cluster
};
}  // namespace

// Sizes the table and lets the data begin at a multiple of the cluster size: FAT32 has more reserved sectors
// for that, FAT16 a gap behind the root directory.
static layout plan(const media& m) {
    const size_row* row = sizes;
    while (m.num_sec > row->largest) ++row;
    layout v = {m.num_sec, m.sec_size, row->type, row->SecPerClus, 1, 0, 0, 0};
    if (v.type == FAT16)
        v.RootEntCnt = max((v.sectors + 65536) / 256 & 0x00FFFE00, 512u);
    else
        v.RsvdSecCnt = 32;
    const u32 C = v.SecPerClus, reserved = v.RsvdSecCnt;
    const u32 root = (v.RootEntCnt * 32 + v.BytsPerSec - 1) / v.BytsPerSec;
    const u32 per_sector = v.BytsPerSec / (v.type == FAT16 ? 2 : 4);  // entries
    const u64 data = u64(v.sectors / C - (C + reserved + root - 1) / C) * C;
    v.FATSz = u32((per_sector * C + data) / (per_sector * C + 1));
    for (;; ++v.FATSz) {
        const u32 start = (C + reserved + v.FATSz + root - 1) / C * C;
        if (v.type == FAT32) v.RsvdSecCnt = start - v.FATSz;
        v.root_sectors = v.type == FAT32 ? C : start - v.FATSz - reserved;
        const u32 clusters = (v.sectors - v.RsvdSecCnt - v.FATSz - root) / C;
        if (clusters + 2 <= v.FATSz * per_sector) return v;
    }
}

static void make_boot_sector(const media& m, const layout& v, u8* b) {
    const bool fat32 = v.type == FAT32;
    const bool small = v.sectors <= 0xFFFF;
    memcpy(b,
           "\xEB\x00\x90"
           "DRAVON96",
           11);
    store_le16(b + 11, u16(v.BytsPerSec));
    b[13] = u8(v.SecPerClus);
    store_le16(b + 14, u16(v.RsvdSecCnt));
    b[16] = 1;  // table
    store_le16(b + 17, u16(v.RootEntCnt));
    store_le16(b + 19, u16(small ? v.sectors : 0));
    b[21] = 0xF8;
    store_le16(b + 22, u16(fat32 ? 0 : v.FATSz));
    store_le16(b + 24, m.sectors);
    store_le16(b + 26, m.heads);
    store_le32(b + 32, small ? 0 : v.sectors);
    if (fat32) {
        store_le32(b + 36, v.FATSz);
        store_le32(b + 44, 2);  // root cluster
        store_le16(b + 48, 1);  // FSInfo sector
        store_le16(b + 50, 6);  // backup boot sector
    }
    u8* const id = b + (fat32 ? 64 : 36);
    id[0] = 0x80;  // drive
    id[2] = 0x29;
    store_le32(id + 3, 0xABCD1234);
    memcpy(id + 7, "NO NAME    ", 11);
    memcpy(id + 18, fat32 ? "FAT32   " : "FAT16   ", 8);
    store_le16(b + 510, 0xAA55);
}

static void make_info_sector(u8* b) {
    store_le32(b, 0x41615252);
    store_le32(b + 484, 0x61417272);
    store_le64(b + 488, ~u64(0));  // free count and next free cluster: unknown
    store_le16(b + 510, 0xAA55);
}

// Goes on after a sector that can't be written, so that no old directory stays above an empty table.
int fatfs_format(media* m, int* err) {
    media card;
    {
        critical_section guard;  // it may be pulled at any moment
        card = *m;
    }
    if (card.num_sec < SMALLEST || card.sec_size < 512 || card.sec_size > 4096)
        return fail(err, NET_NO_DEVICE);
    const layout v = plan(card);
    if (v.SecPerClus * v.BytsPerSec > LARGEST_CLUSTER) return fail(err, NET_NO_DEVICE);

    alignas(FATFS_DMA_ALIGNMENT) u8 sector[4096] = {};
    int result = 0;
    auto write = [&](u32 number) {
        if (fatfs_media_write(m, number, sector, 1, err) != 1) result = -1;
        memset(sector, 0, sizeof sector);
    };
    make_boot_sector(card, v, sector);
    write(0);
    if (v.type == FAT32) {
        make_info_sector(sector);
        write(1);
    }
    // The table and the root directory: zeros but for the first entries, of which FAT32 has the root's, too.
    if (v.type == FAT16)
        store_le32(sector, 0xFFFFFFF8);
    else
        for (u32 entry = 0; entry < 3; ++entry) store_le32(sector + 4 * entry, 0x0FFFFFF8);
    for (u32 i = 0; i < v.FATSz + v.root_sectors; ++i) write(v.RsvdSecCnt + i);
    return result;
}

}  // namespace mv

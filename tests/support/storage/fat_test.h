// A card test with FAT volumes on images in memory, which mkfs.fat, mtools and fsck.fat make, fill and check.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "fs/fat/fatfs.h"
#include "tests/support/card_test.h"
#include "tests/support/storage/memory_medium.h"

namespace mv {

using Bytes = std::vector<u8>;
using Files = std::map<std::string, Bytes>;  // by path, without a leading '/'

class FatTest : public CardTest {
  protected:
    FatTest();
    ~FatTest() override;

    // These run programs on the host, never inside a body. They work on `image`.
    void make_volume(const std::string& mkfs_options, u32 kilobytes);
    void put(const Files& files);
    Files get();
    void check_volume();

    static Bytes pattern(u32 size, u32 seed);

    const std::string folder;
    std::string image = folder + "/card.img";
};

// Whole files through the volume's functions.
int write_file(fatfs_volume* fs, const std::string& path, const Bytes& content);  // as fatfs_close
Bytes read_file(fatfs_volume* fs, const std::string& path);                       // none: it can't be opened

}  // namespace mv

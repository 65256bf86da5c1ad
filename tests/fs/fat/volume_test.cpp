/*
 * Checks the FAT driver in both directions: files put on an image from outside are read through
 * the driver, and files the driver writes are checked and read back from outside. make_all builds
 * one image per entry of shapes, and run_on_all later mounts them one after the other within a
 * single run. Both first call select, which sets the image that make_volume, put, check_volume and
 * get then work on, so a loop that skips it would use the image of the previous shape.
 */
#include "tests/support/storage/fat_test.h"

namespace mv {

class FatVolume : public FatTest {
  protected:
    struct Shape {
        const char* name;
        const char* mkfs_options;
        u32 kilobytes;
        fat_type type;
    };
    static constexpr Shape shapes[] = {
        {"12", "-F 12 -s 1", 1440, FAT12},
        {"12 with large clusters", "-F 12 -s 64", 60'000, FAT12},
        {"16", "-F 16 -s 1", 8'000, FAT16},
        {"16 with large clusters", "-F 16 -s 64", 200'000, FAT16},
        {"16 with one table and a small root", "-F 16 -s 4 -f 1 -r 64", 30'000, FAT16},
        {"16 with large sectors", "-F 16 -s 2 -S 2048", 40'000, FAT16},
        {"32", "-F 32 -s 1", 34'000, FAT32},
        {"32 with large clusters", "-F 32 -s 16", 600'000, FAT32},
    };

    // The image is named after the position in shapes, so the argument must be a reference to an
    // element of that array; with a copy the subtraction would be meaningless.
    void select(const Shape& shape) { image = folder + "/" + std::to_string(&shape - shapes); }

    void make_all(const Files& files) {
        for (const Shape& shape : shapes) {
            select(shape);
            make_volume(shape.mkfs_options, shape.kilobytes);
            put(files);
        }
    }
    // Runs the body on each of them, mounted.
    void run_on_all(const std::function<void(const Shape&)>& body) {
        run([&] {
            for (const Shape& shape : shapes) {
                SCOPED_TRACE(shape.name);
                select(shape);
                MemoryMedium card(image);
                // A failed mount returns from the whole lambda, so the shapes after it are not
                // tried.
                ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
                body(shape);
            }
        });
    }

    // Sizes around the edges of a sector, of clusters and of what one transfer moves.
    static Files some_files() {
        Files files;
        for (const u32 size : {0, 1, 511, 512, 513, 4096, 32'767, 32'768, 32'769, 200'000}) {
            const std::string name = "File with " + std::to_string(size) + ".bin";
            files[name] = pattern(size, 1);
            files["fonts/deep/" + name] = pattern(size, 2);
        }
        return files;
    }

    static inline fatfs_volume volume;
    static constexpr fatfs_volume* fs = &volume;
};

TEST_F(FatVolume, ReadsWhatOthersWrote) {
    const Files files = some_files();
    make_all(files);
    run_on_all([&](const Shape& shape) {
        EXPECT_EQ(volume.type, shape.type);
        for (const auto& [path, content] : files) EXPECT_EQ(read_file(fs, path), content) << path;
    });
}

TEST_F(FatVolume, WritesWhatOthersRead) {
    const Files old = {{"kept.bin", pattern(70'000, 3)}};
    Files files = some_files();
    make_all(old);
    run_on_all([&](const Shape&) {
        EXPECT_EQ(fatfs_mkdir(fs, "fonts", nullptr), 0);
        EXPECT_EQ(fatfs_mkdir(fs, "fonts/deep", nullptr), 0);
        for (const auto& [path, content] : files) {
            // The extra file takes its space before the real one and gives it back afterwards, so
            // free clusters lie among used ones and later files may end up in pieces.
            EXPECT_EQ(write_file(fs, "removed again", content), 0);
            EXPECT_EQ(write_file(fs, path, content), 0) << path;
            EXPECT_EQ(fatfs_remove(fs, "removed again", nullptr), 0);
        }
    });
    // The file that was there before the driver wrote anything is expected too, so harm done to it
    // fails the comparison.
    files.insert(old.begin(), old.end());
    for (const Shape& shape : shapes) {
        SCOPED_TRACE(shape.name);
        select(shape);
        check_volume();
        EXPECT_TRUE(get() == files);
    }
}

}  // namespace mv

/*
 * Makes, fills, reads and checks a FAT image with host programs, and moves whole files through the
 * volume's own functions. put() and get() pass files through a scratch tree under `folder` and
 * remove it afterwards, so that only the image carries state from one call to the next.
 */
#include "tests/support/storage/fat_test.h"

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

#include "tests/support/host.h"
#include "tests/support/texts.h"

namespace mv {

using std::filesystem::path;

FatTest::FatTest() : folder(new_folder()) {
    setenv("MTOOLS_SKIP_CHECK", "1", 1);  // it takes a volume's last cluster for an error
}

FatTest::~FatTest() { std::filesystem::remove_all(folder); }

void FatTest::make_volume(const std::string& mkfs_options, u32 kilobytes) {
    host("mkfs.fat " + mkfs_options + " -C " + image + " " + std::to_string(kilobytes));
}

void FatTest::check_volume() { host("fsck.fat -n " + image); }

void FatTest::put(const Files& files) {
    // Without files there would be no tree, and mcopy would fail on a pattern that matches
    // nothing.
    if (files.empty()) return;
    const path tree = folder + "/put";
    for (const auto& [name, content] : files) {
        create_directories((tree / name).parent_path());
        std::ofstream(tree / name).write(reinterpret_cast<const char*>(content.data()), content.size());
    }
    host("mcopy -s -i " + image + " " + tree.string() + "/* ::/");
    remove_all(tree);
}

Files FatTest::get() {
    const path tree = folder + "/get";
    create_directories(tree);
    // The quotes keep the shell from expanding the pattern; mcopy matches it against the image.
    host("mcopy -s -n -i " + image + " '::/*' " + tree.string());
    Files files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(tree)) {
        if (!entry.is_regular_file()) continue;
        // Keys are relative to the tree, the form that put() takes, so the two maps can be
        // compared. Empty directories don't show.
        files[relative(entry.path(), tree)] = text_bytes(file_bytes(entry.path()));
    }
    remove_all(tree);
    return files;
}

Bytes FatTest::pattern(u32 size, u32 seed) {
    // The generator turns a seed of 0 into 1, so without the + 1 seeds 0 and 1 would give the same
    // bytes.
    std::minstd_rand random(seed + 1);
    Bytes content(size);
    for (u8& b : content) b = u8(random() >> 8);
    return content;
}

int write_file(fatfs_volume* fs, const std::string& path, const Bytes& content) {
    static fatfs_file f;
    if (fatfs_create(fs, &f, path.c_str(), nullptr) < 0) return -1;
    const int written = fatfs_write(fs, &f, 0, content.data(), u32(content.size()), nullptr);
    // Closed after a short write too, but then the result is -1 whatever the close returns.
    const int closed = fatfs_close(fs, &f, nullptr);
    return written == int(content.size()) ? closed : -1;
}

Bytes read_file(fatfs_volume* fs, const std::string& path) {
    static fatfs_file f;
    if (fatfs_open(fs, &f, path.c_str(), nullptr) < 0) return {};
    Bytes content(f.size);
    // Cuts the content to what was really read.
    content.resize(fatfs_read(fs, &f, 0, content.data(), f.size, nullptr));
    fatfs_close(fs, &f, nullptr);
    return content;
}

}  // namespace mv

#include "fs/objects/filesys.h"

#include "fs/objects/comp_filesys.h"
#include "fs/objects/fat_filesys.h"
#include "fs/objects/mem_filesys.h"
#include "fs/objects/nv_filesys.h"
#include "fs/settings/nvcfg.h"
#include "lib/util/mutex.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/storage/compact_flash_test.h"

namespace mv {
namespace {

static std::string read_all(ZAQFile* file) {
    std::string all;
    char piece[3];
    int n = -1;
    while (file && (n = file->read(piece, sizeof piece)) > 0) all.append(piece, size_t(n));
    return n < 0 ? "-" : all;
}

class Filesys : public CompactFlashTest {
  protected:
    static bool write(ZAQFilesys* fs, const char* name, const std::string& text) {
        ZAQFile* const file = fs->openFile(name, 'w');
        return file && file->write(text.data(), u32(text.size())) == int(text.size()) && file->close() == 0;
    }
    static std::string read(ZAQFilesys* fs, const char* name) {
        ZAQFile* const file = fs->openFile(name, 'r');
        const std::string text = read_all(file);
        if (file) fs->closeFile(file);
        return text;
    }
};

TEST_F(Filesys, OfTheCardWorksBelowItsRoot) {
    make_volume("-F 16 -s 4", 20'000);
    put({{"captures/old", pattern(10, 1)}, {"captures/OLDER", pattern(10, 1)}, {"other", pattern(10, 1)}});
    run_mounted([] {
        static ZYKRecursiveMutex lock;
        static FATFilesys fs("captures");
        static EFileStream file;
        static FATDir dir;
        devfile_init();
        fs.init(&lock);
        EXPECT_EQ(fs.openFile("old", 'r'), nullptr);
        EXPECT_TRUE(printed("ZAQFilesys::allocFile()::unsuccessful, returning NULL"));
        EXPECT_TRUE(printed("FATFilesys::openFile(old, r): could not allocFile()"));
        fs.addFile(&file);
        fs.addDir(&dir);

        EXPECT_EQ(fs.mkdir("in/"), 0);
        EXPECT_TRUE(fs.dirExists("/in"));
        EXPECT_FALSE(fs.dirExists("captures"));
        EXPECT_TRUE(write(&fs, "in\\new", "text"));
        EXPECT_EQ(read(&fs, "/in/new"), "text");
        EXPECT_EQ(fs.openFile("other", 'r'), nullptr);
        EXPECT_TRUE(printed("FATFilesys::open(): file->open captures/other r failed"));
        EXPECT_EQ(fs.removeFile("old"), 0);
        EXPECT_LT(fs.removeFile("other"), 0);
        EXPECT_LT(fs.removeFile(std::string(116, 'x').c_str()), 0);

        cf_dirent e;
        ZAQDir* const d = fs.openDirectory("");
        ASSERT_EQ(d, &dir);
        EXPECT_EQ(fs.openDirectory("in"), nullptr) << "it is the only one";
        EXPECT_EQ(dir.open(""), -1);
        EXPECT_EQ(d->read(&e), 1);
        EXPECT_STREQ(e.name, "OLDER");
        EXPECT_EQ(d->read(&e), 0);
        EXPECT_EQ(fs.closeDir(d), 0);
        EXPECT_EQ(d->read(&e), -1);

        fs.setRoot(nullptr);
        EXPECT_TRUE(fs.dirExists("captures/in"));
        EXPECT_EQ(read(&fs, "cf:captures/in/new"), "text");
    });
    check_volume();
}

TEST_F(Filesys, OfMemoryKeepsFilesByName) {
    run([] {
        static ZYKRecursiveMutex lock;
        static MemFilesys fs;
        static MemFile files[81];
        static char memory[3][8];
        fs.init(&lock);
        for (int i = 0; i < 80; ++i) EXPECT_EQ(fs.addFile(&files[i]), 0);
        EXPECT_EQ(fs.addFile(&files[80]), -1);
        EXPECT_EQ(fs.openFile("a", 'w'), nullptr) << "no buffer";
        EXPECT_EQ(fs.findFile("a"), nullptr);
        for (int i = 0; i < 3; ++i) files[i].setWorkingBuffer(memory[i], sizeof memory[i]);

        EXPECT_EQ(fs.openFile("a", 'r'), nullptr);
        EXPECT_TRUE(write(&fs, "a", "first"));
        EXPECT_TRUE(write(&fs, "b", ""));
        EXPECT_EQ(read(&fs, "a"), "first");
        EXPECT_EQ(read(&fs, "b"), "");
        EXPECT_FALSE(write(&fs, "b", "too long a text"));
        fs.closeFile(fs.findFile("b"));
        EXPECT_EQ(read(&fs, "b"), "too long");
        EXPECT_EQ(fs.createFile(std::string(128, 'x').c_str()), nullptr);

        // A file that is made anew while somebody reads it.
        ZAQFile* const open = fs.openFile("a", 'r');
        EXPECT_TRUE(write(&fs, "a", "second"));
        EXPECT_EQ(open->seek(3, 0), 0);
        EXPECT_EQ(read_all(open), "st");
        EXPECT_EQ(open->seek(9, 0), 0);
        EXPECT_EQ(read_all(open), "");
        EXPECT_EQ(read(&fs, "a"), "second");
        EXPECT_EQ(fs.openFile("c", 'w'), nullptr) << "all buffers are in use";
        open->close();
        EXPECT_EQ(fs.removeFile("b"), 0);
        EXPECT_EQ(fs.removeFile("b"), -1);
        EXPECT_TRUE(write(&fs, "c", "c") && write(&fs, "d", "d"));
        EXPECT_EQ(read(&fs, "a"), "second");
    });
}

TEST_F(Filesys, MemoryFilesAreViewsOfOneContent) {
    run([] {
        static char font[] = "a font";
        MemFile a, b;
        EXPECT_EQ(a.open("a", 'r'), -1);
        EXPECT_TRUE(printed("MemFile: cannot open a: buffer not set"));
        EXPECT_EQ(a.setContent(nullptr, 1), -1);
        for (MemFile* f : {&a, &b}) {
            EXPECT_EQ(f->setContent(font, 6), 0);
            EXPECT_EQ(f->open("font", 'r'), 0);
            EXPECT_EQ(f->size(), 6u);
            EXPECT_EQ(f->write("x", 1), 0);
        }
        EXPECT_EQ(a.open("font", 'r'), -1);
        a.seek(2, 0);
        EXPECT_EQ(read_all(&a), "font");
        EXPECT_EQ(read_all(&b), "a font");
    });
}

TEST_F(Filesys, OfTheArchiveReadsInPlace) {
    run([] {
        const std::string text = "0123456789";
        put_archive({{"file", {text.begin(), text.end()}}, {"empty", {}}});
        CompFile f;
        EXPECT_EQ(f.open("file", 'w'), -1);
        EXPECT_EQ(f.open("none", 'r'), -2);
        EXPECT_EQ(read_all(&f), "");
        ASSERT_EQ(f.open("file", 'r'), 0);
        EXPECT_EQ(f.size(), 10u);
        EXPECT_EQ(f.seek(7, 0), 0);
        EXPECT_EQ(f.seek(11, 0), -1);
        EXPECT_EQ(f.seek(0, 1), -1);
        EXPECT_EQ(read_all(&f), "789");
        EXPECT_EQ(f.rdbuf()->sbumpc(), '0');
        EXPECT_EQ(f.rdbuf()->sputc('x'), -1);

        ZYKRecursiveMutex lock;
        CompFilesys fs;
        fs.init(&lock);
        fs.addFile(&f);
        EXPECT_EQ(fs.openFile("file"), nullptr);
        f.close();
        EXPECT_EQ(read(&fs, "file"), text);
        EXPECT_EQ(read(&fs, "empty"), "");
    });
}

TEST_F(Filesys, OfTheSettingsStoresWhatWasWritten) {
    run([] {
        static u8 buffer[20];
        open_settings();
        static constexpr nv_file_name names[] = {{"names.txt", 300}, {"closed", -1}, {"more", 301}};
        static ZYKRecursiveMutex lock;
        static NVFilesys fs(&lock, names, std::size(names));
        static NVFile file;
        fs.addFile(&file);
        EXPECT_EQ(file.setWorkingBuffer(buffer, 0x10000), -1);
        EXPECT_EQ(file.setWorkingBuffer(buffer, sizeof buffer), 0);

        EXPECT_EQ(fs.openFile("names.txt", 'r'), nullptr) << "there is none yet";
        EXPECT_TRUE(write(&fs, "some/where\\names.txt", "0123456789"));
        u8 stored[20];
        EXPECT_EQ(nvcfg_read(300, stored, sizeof stored), 10);
        EXPECT_EQ(read(&fs, "names.txt"), "0123456789");
        for (const char* name : {"closed", "names", "more/", ""})
            EXPECT_EQ(fs.openFile(name, 'w'), nullptr) << name;
        EXPECT_EQ(fs.removeFile("/names.txt"), 0);
        EXPECT_EQ(fs.removeFile("some/more"), -1);
        EXPECT_EQ(read(&fs, "names.txt"), "-");
    });
}

}  // namespace
}  // namespace mv

/*
 * Drives the store through the file system classes, with one file object, one directory object and
 * a buffer of 64 bytes. What is written collects in that buffer and becomes a file of the store
 * only at close, so that is where a save fails. The stored file begins with two words, 0 and the
 * length, because the store itself takes only multiples of 8 bytes. The tests also read the same
 * names straight from the store, to see what is really there.
 */
#include "fs/sffs/sffs_filesys.h"
#include "lib/util/mutex.h"
#include "tests/fs/sffs/store_test.h"

namespace mv {
namespace {

struct StoreFilesys : StoreTest {
    static constexpr u32 BUFFER = 64;
    // Declared before fs, which gets its address, so that it is constructed first and destroyed
    // last.
    KernelMutex lock;
    SFFSFilesys fs{&lock};
    SFFSFile file;
    SFFSDir dir;
    u8 buffer[BUFFER] = {};

    StoreFilesys() { put(0, header()); }
    void with_filesys(const Body& body) {
        with_store([&] {
            ASSERT_EQ(file.setWorkingBuffer(buffer, sizeof buffer), 0);
            fs.addFile(&file);
            fs.addDir(&dir);
            body();
        });
    }
    // Returns -2 if the file can't be opened, else what the close returns. The result of the write
    // is left aside, as the close has to report a failure too.
    int save(const char* path, const Bytes& data) {
        ZAQFile* const f = fs.openFile(path, 'w');
        if (!f) return -2;
        f->write(data.data(), u32(data.size()));
        return fs.closeFile(f);
    }
    Bytes read(const char* path) {
        ZAQFile* const f = fs.openFile(path, 'r');
        if (!f) return "-";
        Bytes all(1000, 0);
        all.resize(size_t(f->read(all.data(), 1000)));
        EXPECT_EQ(f->write("x", 1), 0);
        EXPECT_EQ(f->close(), 0);
        return all;
    }
};

TEST_F(StoreFilesys, KeepsTheLengthBeforeTheDataAndReadsInChunks) {
    with_filesys([&] {
        // 10 bytes and the 8 before them make 18, rounded up to 24. With BUFFER - 8 = 56 bytes the
        // buffer is exactly full. Only the last part of the path becomes the name, after either
        // kind of slash.
        for (const auto& [length, size] : {std::pair{0u, 8u}, {10, 24}, {BUFFER - 8, BUFFER}}) {
            EXPECT_EQ(save("some\\where/name", pattern(length, 1)), 0);
            EXPECT_EQ(load("name").size(), size);
            EXPECT_EQ(load("name").substr(0, 8 + length), words({0, length}) + pattern(length, 1));
            EXPECT_EQ(read("name"), pattern(length, 1));
        }
        // The store's file has 8 + 192 bytes, more than the buffer holds, so reading has to refill
        // it. 189 ends inside a group of 8, and the bytes behind it must not be returned.
        for (const u32 length : {2 * BUFFER, 3 * BUFFER - 3}) {
            store("long", words({0, length}) + pattern(3 * BUFFER, 2));
            EXPECT_EQ(read("long"), pattern(length, 2));
        }
    });
}

TEST_F(StoreFilesys, CloseFailsAndLeavesTheOldFile) {
    with_filesys([&] {
        save("a", "old");
        // 57 bytes and the 8 before them are one more than the buffer holds.
        EXPECT_EQ(save("a", pattern(BUFFER - 7, 1)), -1);
        fail_steps(0, 0);
        EXPECT_EQ(save("a", "new"), -1);
        EXPECT_TRUE(printed("ESFFSBuf::finalise(): error (0) writing a"));
        // A reader makes the store refuse to create "a" with 3, the number that the message passes
        // on.
        FileHandler reader;
        reader.open("a");
        EXPECT_EQ(save("a", "new"), -1);
        EXPECT_TRUE(printed("ESFFSBuf::finalise(): error (3) creating a"));
        EXPECT_EQ(fs.removeFile("a"), 2);
        reader.close();
        EXPECT_EQ(read("a"), "old");
        EXPECT_EQ(save("a", "new"), 0);
    });
}

TEST_F(StoreFilesys, RefusesWhatItCannotOpen) {
    // The record follows the 16 bytes of the header. Its id 0 means a name without contents, so
    // the open finds no length to read.
    put(16, name_record("empty", 0));
    with_filesys([&] {
        SFFSFile bare;
        EXPECT_EQ(bare.setWorkingBuffer(buffer, 12), -1);
        EXPECT_EQ(bare.setWorkingBuffer(buffer, 0), -1);
        EXPECT_EQ(bare.open("a", 'w'), -1);
        EXPECT_EQ(file.setWorkingBuffer(buffer, 16), -1);
        EXPECT_EQ(save("a/", ""), -2);
        EXPECT_EQ(read("a"), "-");
        EXPECT_EQ(read("empty"), "-");
        EXPECT_TRUE(printed("ESFFSBuf::open(empty, r): read file header failed: 0"));

        ASSERT_EQ(fs.openFile("a", 'w'), &file);
        // The store doesn't know the name yet, as it is created only at close.
        EXPECT_EQ(load("a"), "refused: 2");
        EXPECT_EQ(file.open("b", 'r'), -1);
        EXPECT_TRUE(printed("Stream already open for file a"));
        EXPECT_EQ(fs.openFile("b", 'w'), nullptr);
        EXPECT_TRUE(printed("SFFSFilesys::openFile(b, w): could not allocFile()"));
    });
}

TEST_F(StoreFilesys, ListsItsOneDirectoryInTableOrder) {
    with_filesys([&] {
        save("first", "");
        store("second", pattern(SECONDARY + 8, 1));
        EXPECT_EQ(fs.removeFile("first"), 0);
        // Takes the table entry that "first" has left, and is therefore listed before "second".
        // Its size is that in the store: 8 + 4 bytes, rounded up to 16.
        save("third", "text");
        EXPECT_TRUE(fs.dirExists("") && !fs.dirExists("/"));
        EXPECT_EQ(fs.openDirectory("sub"), nullptr);
        ASSERT_EQ(fs.openDirectory(""), &dir);
        EXPECT_EQ(fs.openDirectory(""), nullptr);
        EXPECT_TRUE(printed("SFFSFilesys::openDirectory(): could not allocDir()"));
        cf_dirent e;
        for (const auto& expected :
             {std::tuple("third", 5, 1u, 16u), std::tuple("second", 6, 2u, SECONDARY + 8)}) {
            ASSERT_EQ(dir.read(&e), 1);
            EXPECT_EQ(std::tuple(std::string(e.name), e.name_length, e.blocks, e.size), expected);
        }
        EXPECT_EQ(dir.read(&e), 0);
        fs.closeDir(&dir);
        EXPECT_EQ(dir.read(&e), -1);
    });
}

}  // namespace
}  // namespace mv

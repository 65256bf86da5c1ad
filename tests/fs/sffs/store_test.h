// A card with a flash store of 8 MiB. The store's region and the settings are memory that the test shares
// with each start, so between starts it may look at them, spoil them, or put an earlier image back.
#pragma once
#include <sys/mman.h>

#include <cstring>
#include <map>
#include <random>

#include "board/chips/flash.h"
#include "fs/settings/nvcfg.h"
#include "fs/sffs/file_handler.h"
#include "fs/sffs/log.h"
#include "fs/sffs/sffs.h"
#include "lib/util/bytes.h"
#include "tests/support/storage/card_flash.h"
#include "tests/support/storage/power.h"

namespace mv {

// Gives tests three layers: raw bytes of the region, starts of the card, and files within a start.
// Helpers that use FileHandler or the sffs variables belong inside the body of a start, while
// image(), put(), the record builders and fill_log() work on the region alone and may be used
// between starts.
class StoreTest : public PowerTest {
  protected:
    using Bytes = std::string;
    using Files = std::map<std::string, Bytes>;
    static constexpr u32 SIZE = 0x800000, BELOW_END = 0x1000000, BASE = board::P30_128M.bytes - BELOW_END;
    // A primary has 128 secondaries. The log takes the first 64 of primary 0 or 1, and the other
    // 64 can hold file blocks.
    static constexpr u32 PRIMARY = 0x80000, SECONDARY = 0x1000, LOG_SIZE = 0x40000;
    static constexpr u16 MARK_ID = 77;
    // mounted() honours this, but with_thread() uses SIZE, as does image() unless told otherwise.
    u32 size = SIZE;  // a test may choose a smaller region

    StoreTest() {
        // New anonymous pages are zero, while erased flash reads as ones.
        std::memset(share(region(), SIZE), 0xFF, SIZE);
        std::memset(share(board::flash_bytes() + 0x20000, 0x20000), 0xFF, 0x20000);
    }
    static void* share(void* at, size_t n) {
        // With an address, MAP_FIXED puts the shared pages in place of those already there, so
        // existing pointers into the flash stay valid. With null the system picks the address.
        return mmap(at, n, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS | (at ? MAP_FIXED : 0), -1, 0);
    }
    template <class T>
    static T& shared() {  // zeroed
        // No constructor runs, so T must be a type for which zero bytes are a proper value.
        return *static_cast<T*>(share(nullptr, sizeof(T)));
    }

    // ---- The region
    static u8* region() { return board::flash_bytes() + BASE; }
    static Bytes image(u32 offset = 0, u32 n = SIZE) {
        return Bytes(reinterpret_cast<char*>(region()) + offset, n);
    }
    static void put(u32 offset, const Bytes& bytes) {
        std::memcpy(region() + offset, bytes.data(), bytes.size());
    }
    static Bytes words(std::initializer_list<u32> list) {
        Bytes bytes;
        // back() is the last of the four bytes just added, and three before it is the first: in a
        // string grown from 4 to 8 bytes, 7 - 3 = 4.
        for (const u32 word : list) store_be32(&bytes.append(4, 0).back() - 3, word);
        return bytes;
    }
    static Bytes header(u32 state = 0x0FFFFFCF, u32 a = 0, u32 b = 1) { return words({~0u, state, a, b}); }
    static Bytes name_record(std::string name, u32 id, u32 state = 0x0FFFFFFC) {
        // The name field has exactly 16 bytes, so shorter names are padded with zeros and longer
        // ones cut. The record has 32 bytes in all.
        name.resize(16);
        return words({~0u, state}) + name + words({id << 16 | 0xFFFF, ~0u});
    }
    static Bytes blocks_record(u32 id, u32 size, const std::vector<u16>& blocks, u32 state = 0x0FFFFFF3) {
        // Ids take two bytes each, rounded up to a multiple of 8 bytes: one to four ids take 8,
        // and 14 take 32.
        Bytes ids((blocks.size() + 3) / 4 * 8, 0);
        for (size_t i = 0; i < blocks.size(); ++i) store_be16(&ids[2 * i], blocks[i]);
        return words({~0u, state, id << 16 | u32(blocks.size()), size}) + ids + words({0, 0});
    }
    // Fills the log with deleted names, until fewer than `room` + 32 bytes are left.
    static void fill_log(u32 room) {
        const u32 begin = image(0, 16) == header() ? 0 : PRIMARY;
        // Looks for the end of the records from behind, over doublewords that are still erased. A
        // name record ends in an erased word, but the word before it holds the id, so its last
        // doubleword isn't taken for free space.
        u32 end = begin + LOG_SIZE;
        while (load_be64(region() + end - 8) == ~u64(0)) end -= 8;
        for (; end + 32 + room <= begin + LOG_SIZE; end += 32) put(end, name_record("gone", 0, 0x03FFFFFC));
    }
    static void overflow_log() {  // in a start; it takes names that come and go until one finds no room
        while (!sffs::fileSysOverflow) {
            fileInfo_t first;
            // The link needs an existing file to point to, so the store must have at least one.
            ASSERT_EQ(FileHandler::link("passing", FileHandler::list(&first, 0)->filename), 0);
            FileHandler::remove("passing");
        }
    }

    // ---- Starts
    board::End mounted(const Body& body) {  // without the thread
        return start([&] {
            open_settings();
            sf2_init(size, 0x20000, 0, BELOW_END);
            ASSERT_EQ(FileHandler::init(), 0);
            body();
        });
    }
    void with_store(const Body& body) { EXPECT_EQ(mounted(body), board::End::FINISHED); }
    void with_thread(const Body& body, std::function<u32(board::FlashStep, u32)> on_step = nullptr) {
        const auto end = start([&] {
            open_settings();
            // The hook goes in after the settings are open and before the store starts, so it also
            // sees the steps of a format.
            if (on_step) board::flash_on_step(on_step);
            ASSERT_EQ(sffs_init_128k(SIZE, BELOW_END, 10, MARK_ID), 0);
            body();
        });
        EXPECT_EQ(end, board::End::FINISHED);
    }
    static void settle() {  // passes, until three in a row have had nothing to do
        for (int passes = 0, quiet = 0; quiet < 3; ++passes) {
            // A store that never comes to rest fails the test here instead of hanging it.
            ASSERT_LT(passes, 2000);
            const u32 erased = sffs::numErasedSecBlocks;
            // A return of 1 isn't enough, as a pass that has just moved a block may return it too;
            // the number of erased blocks must also have stayed the same.
            quiet = FileHandler::service() == 1 && sffs::numErasedSecBlocks == erased ? quiet + 1 : 0;
        }
    }
    // Steps `first` to `last` of the flash from now on, counted from 0, fail.
    static void fail_steps(u32 first, u32 last) {
        // The count lives in the hook, so each call starts again at 0: fail_steps(0, 0) fails just
        // the next step.
        board::flash_on_step([=, step = 0u](board::FlashStep kind, u32) mutable -> u32 {
            const u32 now = step++;
            if (now < first || now > last) return 0;
            return kind == board::FlashStep::ERASE ? board::FLASH_ERASE_FAILED : board::FLASH_PROGRAM_FAILED;
        });
    }

    // ---- Files
    static Bytes pattern(u32 size, u32 seed) {
        // Whole words of 8 bytes are written, so the last may run past `size`: for 12 bytes the
        // loop writes 16, and the rest is cut off. The same size and seed give the same bytes, so
        // tests can keep these two instead of the contents.
        Bytes bytes(size + 8, 0);
        char* const data = bytes.data();
        u64 word = seed;
        for (u32 i = 0; i < size; i += 8) std::memcpy(data + i, &(word = word * 0x5851F42D4C957F2D + 1), 8);
        bytes.resize(size);
        return bytes;
    }
    // Takes a copy because readWrite() wants a pointer that isn't const, even for writing.
    static int write(FileHandler& file, Bytes bytes) {
        return file.readWrite(bytes.data(), 1, u32(bytes.size()), false);
    }
    static int store(const std::string& name, const Bytes& bytes) {
        FileHandler file;
        if (const int refusal = file.create(name.c_str(), u32(bytes.size()))) return refusal;
        // The count isn't checked here. If bytes are missing, close() returns 1 and the caller
        // gets that.
        write(file, bytes);
        return file.close();
    }
    static Bytes load(const std::string& name) {
        FileHandler file;
        // The refusal comes back as if it were the contents, so a comparison fails and shows the
        // code.
        if (const int refusal = file.open(name.c_str())) return "refused: " + std::to_string(refusal);
        Bytes bytes;
        static char piece[100'001];
        while (const int n = file.readWrite(piece, 1, sizeof piece, true)) bytes.append(piece, size_t(n));
        EXPECT_EQ(file.close(), 0);
        return bytes;
    }
    static Files files() {
        Files all;
        fileInfo_t info;
        for (u32 i = 0; FileHandler::list(&info, i); ++i) all[info.filename] = load(info.filename);
        return all;
    }
    static std::vector<u32> blocks_of(const std::string& name) {
        fileInfo_t info;
        for (u32 i = 0; FileHandler::list(&info, i) && info.filename != name;) ++i;
        return {info.blkId, info.blkId + info.num};
    }
    static fsInfo_t usage() {
        fsInfo_t info;
        FileHandler::getFSInfo(&info);
        return info;
    }
    // After settle(): every block is a file's or erased.
    static void expect_nothing_lost() {
        const fsInfo_t u = usage();
        // The two log areas, 128 blocks together, are neither allocated nor counted as erased.
        EXPECT_EQ(sffs::numErasedSecBlocks * SECONDARY + u.allocatedBytes, u.totalBytes - 2 * LOG_SIZE);
    }
};

}  // namespace mv

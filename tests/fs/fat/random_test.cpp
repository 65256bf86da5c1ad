// Long runs of random calls: next to a model of what the volume must hold, on damaged volumes, and with the
// card pulled in the middle.
#include <cstring>
#include <memory>
#include <random>

#include "lib/util/bytes.h"
#include "net/netutil.h"
#include "tests/support/host.h"
#include "tests/support/storage/fat_test.h"

namespace mv {

static fatfs_volume volume;
static fatfs_volume* const fs = &volume;
// Not seeded, so it starts with the same numbers in each run and a failure can be repeated.
static std::minstd_rand generator;
static u32 below(u32 n) { return u32(generator() % n); }

namespace {

// Files by path, and open ones, which outlive their names.
class Model {
  public:
    void step() {
        // Of 100 steps about 40 write, 20 read, 15 close, 15 open and 10 remove. On a slot that
        // isn't open the first three do nothing.
        const u32 what = below(100);
        Open& o = opened[below(std::size(opened))];
        if (what < 40)
            write(o);
        else if (what < 60)
            read(o);
        else if (what < 75)
            close(o);
        else if (what < 90)
            open(o, some_path());
        else
            remove(some_path());
    }
    // Has to come before a new mount, as the open files belong to the volume mounted before.
    void close_all() {
        for (Open& o : opened) close(o);
    }
    Files files() const {
        Files result;
        for (const auto& [path, content] : names) result[path] = *content;
        return result;
    }

  private:
    // A slot is in use while content is set. The content is shared with names, and lives on here
    // when the name is removed or given to a new file.
    struct Open {
        std::string path;
        std::shared_ptr<Bytes> content;
        fatfs_file file;
    };

    // One that is open, or one of enough for directories of several clusters.
    std::string some_path() {
        // One time in three the path of an open file, which may have been removed meanwhile.
        // Otherwise one of 180: 60 names, odd ones long and even ones short, in three folders,
        // with the root twice as likely as the others.
        if (const Open& o = opened[below(std::size(opened))]; below(3) == 0 && o.content) return o.path;
        static const char* const folders[] = {"", "", "fonts/", "fonts/Deeper still/"};
        const u32 n = below(60);
        return folders[below(4)] + std::string(n % 2 ? "Picture number " : "P") + std::to_string(n);
    }

    void open(Open& o, const std::string& path) {
        close(o);
        o.path = path;
        int err = 0;
        const auto found = names.find(path);
        // A count of 1 means that names alone holds the content. Opening just those keeps a
        // content in one slot at most, so read can expect its exact size. A file open elsewhere is
        // created anew below, and the other slot keeps the old one.
        if (found != names.end() && found->second.use_count() == 1) {
            // One that nobody has open: created anew it would keep its clusters.
            if (below(3)) {
                EXPECT_EQ(fatfs_open(fs, &o.file, path.c_str(), &err), 0) << path;
                o.content = found->second;
                return;
            }
            remove(path);
        }
        const int result = fatfs_create(fs, &o.file, path.c_str(), &err);
        if (result < 0) {
            EXPECT_EQ(err, NET_NO_SPACE);
            EXPECT_EQ(names.count(path), 0u);
            return;
        }
        names[path] = o.content = std::make_shared<Bytes>();
    }
    void remove(const std::string& path) {
        // erase returns 1 if the model knew the path: the call must succeed then and fail
        // otherwise. Open slots keep their content.
        EXPECT_EQ(fatfs_remove(fs, path.c_str(), nullptr), names.erase(path) ? 0 : -1) << path;
    }
    void close(Open& o) {
        if (o.content) {
            EXPECT_EQ(fatfs_close(fs, &o.file, nullptr), 0);
        }
        o.content = nullptr;
    }

    void write(Open& o) {
        if (!o.content) return;
        // Two in three writes go to the end; the others go anywhere up to 19'999 bytes behind it,
        // which can leave a gap.
        u32 position = below(3) ? u32(o.content->size()) : below(u32(o.content->size()) + 20'000);
        if (below(2)) position &= ~511;
        const u32 count = below(4) ? below(40'000) : below(40);
        u8* const data = buffer + below(2);  // aligned or not
        for (u32 i = 0; i < count; ++i) data[i] = u8(generator() >> 8);
        int err = 0;
        const u32 written = u32(fatfs_write(fs, &o.file, position, data, count, &err));
        if (written < count) {
            EXPECT_EQ(err, NET_NO_SPACE);
        }
        EXPECT_GE(o.file.size, written ? position + written : 0);
        // resize fills with zeros, so a gap has to read as zeros on the volume too.
        o.content->resize(o.file.size);  // also by what a full volume had room for
        // With nothing written, position may lie behind the end, so the empty copy starts at the
        // beginning.
        std::copy(data, data + written, o.content->begin() + (written ? position : 0));
    }
    void read(Open& o) {
        if (!o.content) return;
        const u32 size = u32(o.content->size());
        EXPECT_EQ(o.file.size, size);
        const u32 position = below(size + 10) & (below(2) ? ~511 : ~0), count = below(100'000);
        // With a size of 1000, position 512 and count 2000 give 488, and position 1005 gives 0.
        const u32 expected = position < size ? std::min(count, size - position) : 0;
        u8* const data = buffer + below(2);
        ASSERT_EQ(fatfs_read(fs, &o.file, position, data, count, nullptr), int(expected));
        if (expected) {
            EXPECT_EQ(memcmp(data, o.content->data() + position, expected), 0) << position << "+" << count;
        }
    }

    std::map<std::string, std::shared_ptr<Bytes>> names;
    Open opened[4];
    alignas(32) u8 buffer[100'001];
};

}  // namespace

class RandomCalls : public FatTest {};

TEST_F(RandomCalls, AgreeWithAModel) {
    const char* const shapes[] = {"-F 12 -s 1", "-F 16 -s 1", "-F 16 -s 4 -S 1024", "-F 32 -s 1"};
    const u32 kilobytes[] = {1440, 3000, 17'000, 34'000};
    auto select = [&](u32 i) { image = folder + "/" + std::to_string(i); };
    for (u32 i = 0; i < 4; ++i) {
        select(i);
        make_volume(shapes[i], kilobytes[i]);
    }
    Files files[4];
    run([&] {
        for (u32 i = 0; i < 4; ++i) {
            SCOPED_TRACE(shapes[i]);
            select(i);
            MemoryMedium card(image);
            ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
            ASSERT_EQ(fatfs_mkdir(fs, "fonts", nullptr), 0);
            ASSERT_EQ(fatfs_mkdir(fs, "fonts/Deeper still", nullptr), 0);
            const auto model = std::make_unique<Model>();
            for (u32 step = 0; step < 3000 && !HasFailure(); ++step) {
                model->step();
                // Mounting anew after 500 steps shows that what was closed is on the card and not
                // just in memory.
                if (step % 500 == 499) {
                    model->close_all();
                    ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
                }
            }
            model->close_all();
            files[i] = model->files();
        }
    });
    for (u32 i = 0; i < 4; ++i) {
        SCOPED_TRACE(shapes[i]);
        select(i);
        check_volume();
        EXPECT_TRUE(get() == files[i]);
    }
}

// The card is pulled after so many sectors, or one transfer fails: only the file that was worked on then may
// be lost, also when the rest of the volume is used afterwards.
TEST_F(RandomCalls, LoseAtMostOneFileWithTheCard) {
    make_volume("-F 12 -s 1", 160);
    Files files = {{"old", pattern(9000, 1)}, {"gone", pattern(5000, 2)}};
    // 14 names and the two dot entries fill the one cluster of 16, so a further name makes the
    // directory grow.
    for (u32 i = 0; i < 14; ++i) files["fonts/" + std::to_string(i)] = pattern(600, i);  // a cluster of names
    put(files);
    run([&] {
        MemoryMedium card(image);
        Files expected;
        // Forgotten before the call and expected again after success: a file whose writing was
        // interrupted may be old, new or gone, but the others must be whole.
        auto write = [&](const std::string& path, const Bytes& content) {
            expected.erase(path);
            if (write_file(fs, path, content) < 0) return false;
            expected[path] = content;
            return true;
        };
        auto remove = [&](const char* path) {
            expected.erase(path);
            return fatfs_remove(fs, path, nullptr) == 0;
        };
        auto fill = [&](const std::string& name) {
            // Writes until the volume is full. Clusters that count as free but belong to a file
            // are overwritten then, and the comparison at the end finds it.
            u32 n = 0;
            while (write(name + std::to_string(n), pattern(4000, n))) ++n;
        };
        enum { PULLED, FAILED, FAILED_THEN_PULLED };
        for (const int way : {PULLED, FAILED, FAILED_THEN_PULLED}) {
            SCOPED_TRACE(way);
            u32 moment = 0;
            for (bool finished = false; !finished; ++moment) {
                SCOPED_TRACE(moment);
                card.restore();
                ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
                (way == PULLED ? card.sectors_until_pulled : card.transfers_until_failure) = moment;
                expected = files;
                // The && stops at the first call that fails, so just one file is being worked on
                // at that moment.
                finished = write("fonts/A new long name", pattern(7000, 3)) &&
                           write("old", pattern(20'000, 4)) && remove("gone") &&
                           fatfs_mkdir(fs, "more", nullptr) == 0 && write("more/x", pattern(3000, 5));
                if (way != PULLED && card.transfers_until_failure > moment)
                    finished = false;  // it has failed

                card.sectors_until_pulled = card.transfers_until_failure = ~0u;
                // After a mere failure the same mount goes on; with a pulled card, what was in
                // memory is gone.
                if (way != FAILED) {
                    ASSERT_EQ(fatfs_mount(&card, fs, 0, nullptr), 0);
                }
                fill("first");
                // Takes away what the interrupted call has left, if there is something. "more"
                // comes after "more/x", as a directory with a file in it stays.
                for (const char* path : {"fonts/A new long name", "old", "gone", "more/x", "more"}) {
                    if (!expected.count(path)) fatfs_remove(fs, path, nullptr);
                }
                fill("second");
                for (const auto& [path, content] : expected) ASSERT_EQ(read_file(fs, path), content) << path;
            }
            EXPECT_GT(moment, 40u);
        }
    });
}

TEST_F(RandomCalls, SurviveDamagedVolumes) {
    const char* const shapes[] = {"-F 12 -s 2 -r 32", "-F 16 -s 1 -r 32", "-F 32 -s 1"};
    const u32 kilobytes[] = {500, 2200, 33'500};
    constexpr u32 START = 63;
    const std::string plain = image;
    for (u32 i = 0; i < 3; ++i) {
        image = plain;
        make_volume(shapes[i], kilobytes[i]);
        put({{"a", pattern(3000, 1)}, {"fonts/A long name", pattern(50'000, 2)}, {"fonts/b/c", {1}}});
        // as the only partition, with more of the medium behind it
        const std::string disk = folder + "/" + std::to_string(i);
        // 63 empty sectors, the volume and a second copy of it, so that an access just behind the
        // partition still lies on the medium.
        host("truncate -s 32256 " + disk + " && cat " + image + " " + image + " >>" + disk + " && rm " +
             image);
    }
    run([&] {
        alignas(32) static u8 buffer[100'000];
        static fatfs_file f;
        std::vector<MemoryMedium> cards;
        for (u32 i = 0; i < 3; ++i) cards.emplace_back(folder + "/" + std::to_string(i));
        u32 mounted = 0;
        for (u32 i = 0; i < 3000; ++i) {
            SCOPED_TRACE(i);
            MemoryMedium& card = cards[i % 3];
            card.restore();
            // The writable range is the partition: for 500 KB that is sector 63 up to, but not
            // including, 1063.
            card.first_writable = START;
            card.end_of_writable = START + kilobytes[i % 3] * 2;
            // Type 6 at byte 4 of the entry, and the start, 0x3F or 63, at byte 8. The number of
            // sectors follows at byte 12.
            memcpy(card.bytes + 446, "\0\0\0\0\6\0\0\0\x3F\0\0\0", 12);
            store_le32(card.bytes + 458, kilobytes[i % 3] * 2);
            memcpy(card.bytes + 510, "\x55\xAA", 2);
            u8* const start = card.bytes + START * 512;
            // Changes 1 to 30 bytes, about three in four of them anywhere in the first 64 KB and
            // the rest among the first 64 bytes, in the boot sector.
            for (u32 n = below(30) + 1; n; --n) start[below(below(4) ? 0x10000 : 64)] = u8(generator() >> 8);

            if (fatfs_mount(&card, fs, 0, nullptr) < 0) continue;
            ++mounted;
            for (const char* directory : {"", "fonts/", "fonts/b/"}) {
                if (fatfs_opendir(fs, &f, directory, nullptr) < 0) continue;
                fatfs_dirent e;
                u32 position = 0;
                while (const int step = fatfs_readdir(fs, &f, position, &e, nullptr)) position += u32(step);
            }
            for (const char* path : {"a", "fonts/A long name", "fonts/b/c", "fonts/new", "new"}) {
                const bool open = fatfs_open(fs, &f, path, nullptr) == 0;
                if (!open && fatfs_create(fs, &f, path, nullptr) < 0) continue;
                // On a damaged volume the results don't matter; the calls have to return and keep
                // their writes inside the partition.
                fatfs_read(fs, &f, 0, buffer, sizeof buffer, nullptr);
                fatfs_write(fs, &f, below(20'000), buffer, below(20'000), nullptr);
                fatfs_close(fs, &f, nullptr);
            }
            fatfs_mkdir(fs, "fonts/more", nullptr);
            for (const char* path : {"a", "fonts/A long name", "fonts/more", "fonts"})
                fatfs_remove(fs, path, nullptr);
        }
        // The damage has to let enough volumes through to be worked on, and some have to be
        // refused.
        EXPECT_GT(mounted, 1000u);
        EXPECT_LT(mounted, 3000u);
    });
}

}  // namespace mv

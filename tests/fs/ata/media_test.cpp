/*
 * Uses files on a simulated card while the card is pulled, swapped, unreadable or missing. Each
 * test but the last prepares a FAT volume in an image file and runs its body with the card
 * mounted; some check the volume again from outside. Mounting and removal happen in the
 * background, so the tests poll for them or sleep long enough. The socket's sector hook brings the
 * faults and has to be cleared before a card can work again.
 */
#include <algorithm>

#include "tests/support/storage/compact_flash_test.h"
#include "zyk/clock.h"

namespace mv {
namespace {

// Through the file functions only: a test that names media_read itself gets that of memory_medium.h.
class Media : public CompactFlashTest {
  protected:
    // Also the limit for a file: read_file gets no more than this, and the largest test file fills
    // it exactly.
    alignas(32) static inline u8 memory[1'000'000];
    static inline fs_handle file;

    // A file that can't be opened gives no bytes, just like an empty one.
    static Bytes read_file(const char* path) {
        if (file.open(path)) return {};
        const u32 size = file.read(memory, 1, sizeof memory);
        file.close();
        return Bytes(memory, memory + size);
    }
    static bool write_file(const char* path, const Bytes& content) {
        if (file.create(path)) return false;
        std::copy(content.begin(), content.end(), memory);
        const bool written = file.write(memory, 1, u32(content.size())) == content.size();
        // close comes first in the condition, so the file is closed even after a short write.
        return file.close() == 0 && written;
    }
    // Waits up to 150 * 100 ms = 15 s. The ! turns the pointer into a bool that is true when
    // nothing is mounted, hence the crossed comparisons.
    static bool wait_for_mount(bool mounted) {
        for (int i = 0; i < 150 && !media_first_mounted() == mounted; ++i) sleep_ms(100);
        return !media_first_mounted() != mounted;
    }
    static void pull_after(u32 sectors) {
        // With 0 the very first sector pulls the card. The counter then wraps to its largest
        // value, so the sectors after that pass.
        socket().on_sector = [left = sectors](u32) mutable {
            return left-- ? board::AtaSocket::NONE : board::AtaSocket::PULLED;
        };
    }
};

TEST_F(Media, FilesAreExchangedWithOtherComputers) {
    make_volume("-F 16", 32768);
    Files files = {{"fonts/one.ttf", pattern(200'000, 1)}, {"logo.bmp", pattern(70'001, 2)}};
    put(files);
    const Bytes capture = pattern(1'000'000, 3);
    run_mounted([&] {
        EXPECT_TRUE(read_file("/card1/fonts/one.ttf") == files["fonts/one.ttf"]);
        // Both names lead to the same card.
        EXPECT_TRUE(read_file("/ata1/logo.bmp") == files["logo.bmp"]);
        EXPECT_TRUE(write_file("/card1/capture.bmp", capture));
    });
    check_volume();
    files["capture.bmp"] = capture;
    EXPECT_TRUE(get() == files);
}

TEST_F(Media, ACardMayBePulledAtAnyMoment) {
    make_volume("-F 16", 32768);
    Files files = {{"logo.bmp", pattern(70'001, 2)}};
    put(files);
    run_mounted([&] {
        media* const m = media_find("card1");
        ASSERT_TRUE(m && m == media_find("ata1") && m == media_first_mounted());
        enum { FORMATTED = 50 };
        // The counts are sectors that still pass before the card goes. A file of 1,000,000 bytes
        // takes 1954 sectors, so even 700 strike in the middle of the write. The formatting comes
        // last because it may destroy logo.bmp, which the other rounds read again.
        for (const u32 sectors : {0, 1, 70, 700, int(FORMATTED)}) {
            const bool format = sectors == FORMATTED;
            pull_after(sectors);
            EXPECT_FALSE(format ? FileSysHandler::format("/card1/", nullptr) == 0
                                : write_file("/card1/capture.bmp", pattern(1'000'000, 3)));
            ASSERT_TRUE(wait_for_mount(false));
            EXPECT_TRUE(printed("remove media 0,0,0\r")) << lines();
            // The entry stays when the card goes; only its size drops to none, and it is filled in
            // again on insertion.
            EXPECT_EQ(m->num_sec, 0u);
            EXPECT_TRUE(read_file("/card1/logo.bmp").empty());

            // The hook belongs to the socket and not to the card, so it would outlive the
            // exchange.
            socket().on_sector = nullptr;
            socket().insert(image);
            ASSERT_TRUE(wait_for_mount(true));
            EXPECT_TRUE(printed("insert media 0: 0,0,0\r")) << lines();
            // The volume was made with 32768 units of 1 KB, which are 65536 sectors.
            EXPECT_EQ(m->num_sec, 65536u);
            EXPECT_TRUE(format || read_file("/card1/logo.bmp") == files["logo.bmp"]);
            clear_console();
        }
    });
}

TEST_F(Media, ACardPulledWhileItIsMountedIsMountedWhenItIsBack) {
    make_volume("-F 16", 32768);
    put({{"logo.bmp", pattern(100, 1)}});
    run_mounted([&] {
        for (const u32 ms_away : {1, 100, 700, 3000, 8000}) {
            SCOPED_TRACE(ms_away);
            socket().pull();
            ASSERT_TRUE(wait_for_mount(false));
            // The returning card goes away again at the first sector that is read from it, which
            // is while it is being mounted.
            pull_after(0);
            socket().insert(image);
            while (socket().alternate_status() != 0x7F) sleep_ms(1);  // until the first sector is read
            sleep_ms(ms_away);
            socket().on_sector = nullptr;
            socket().insert(image);
            sleep_s(25);
            EXPECT_EQ(read_file("/card1/logo.bmp"), pattern(100, 1)) << lines();
            clear_console();
        }
    });
}

TEST_F(Media, ACardSwappedWhileNobodyUsesItIsMountedAnew) {
    make_volume("-F 16", 32768);
    const std::string first = image;
    image += "2";
    make_volume("-F 16", 32768);
    put({{"second", pattern(100, 1)}});
    // Keeps the path of the second volume and sets image back, so the run starts with the first
    // card.
    const std::string second = std::exchange(image, first);
    run_mounted([&] {
        socket().pull();
        // No file is used between the pull and the new card. The file second is on the new volume
        // only, so it can be read only if that was really mounted.
        sleep_ms(1500);
        socket().insert(second);
        sleep_s(12);
        EXPECT_EQ(read_file("/card1/second"), pattern(100, 1));
    });
}

TEST_F(Media, ACardThatCantBeReadIsReportedOnceAndMountedAsSoonAsItCan) {
    make_volume("-F 16", 32768);
    run_mounted([&] {
        const auto fail = [](bool on) {
            socket().on_sector = [on](u32) {
                return on ? board::AtaSocket::BAD_SECTOR : board::AtaSocket::NONE;
            };
        };
        const auto is_reported_once = [] {
            EXPECT_TRUE(printed("card1 is not mounted: it can't be read\r")) << lines();
            clear_console();
            // Long enough for further attempts to mount, which must not repeat the message.
            sleep_s(35);
            EXPECT_EQ(lines(), "");
        };
        socket().pull();
        ASSERT_TRUE(wait_for_mount(false));
        fail(true);
        socket().insert(image);
        sleep_s(15);
        is_reported_once();

        fail(false);
        // Formatting has to work on a card that isn't mounted, and the mount has to follow without
        // a new insertion.
        EXPECT_EQ(FileSysHandler::format("/ata1/", nullptr), 0);
        EXPECT_TRUE(wait_for_mount(true));

        fail(true);
        // A failed formatting leaves the card unmounted, and this new trouble is reported once
        // more.
        EXPECT_EQ(FileSysHandler::format("/card1/", nullptr), -1);
        is_reported_once();
        fail(false);
        sleep_s(12);
        EXPECT_TRUE(write_file("/card1/logo.bmp", pattern(100, 1)));
        EXPECT_TRUE(printed("insert media 0: 0,0,0\r")) << lines();
    });
}

TEST_F(Media, TheFirstScanEndsWithoutACardToo) {
    run_attached([] {
        iomedia_start();
        media_register(0, 0, 0, "ata1", "card1");
        media_wait_first_scan();
        // The second call must return too, though the first scan is already over.
        media_wait_first_scan();
        EXPECT_EQ(media_first_mounted(), nullptr);
    });
}

}  // namespace
}  // namespace mv

/*
 * Tests a block cache and the ATA commands under it against a simulated socket that is attached to
 * the bus at fixed addresses. Requests go from the cache through the commands to the socket's
 * registers, and from there to an image file. The socket reports each sector it moves, which shows
 * whether a block came from the cache or from the card, and lets one chosen sector fail. The
 * device must be probed and the cache set up before any of this, which run_probed does for each
 * test.
 */
#include <filesystem>
#include <fstream>

#include "board/chips/pci/ata_socket.h"
#include "board/processor/bus.h"
#include "fs/ata/local_bus/block_cache.h"
#include "lib/util/bytes.h"
#include "tests/support/storage/fat_test.h"

namespace mv::local_ata {
namespace {

using board::AtaSocket;

// A socket as the local bus has it: its registers are words, its interrupt is a bit of the board's status.
struct WiredSocket : AtaSocket {
    // The registers are four bytes apart, so the control register is at 0xF5000000 + 4 * 2054 =
    // 0xF5002018.
    static constexpr u64 STATUS = 0xF200003C, COMMAND_BLOCK = 0xF5000000,
                         CONTROL = COMMAND_BLOCK + 4 * (2048 + 6);

    struct Window : board::Device {
        // Attaches itself to the bus, so a window answers as soon as the socket is made.
        Window(WiredSocket& s, u64 address, u64 size) : socket(s), base(address) {
            bus_attach(*this, base, size);
        }
        u64 read(u64 offset, unsigned) override {
            // Without an interrupt all the other bits are set, so code that looks at more than
            // this one bit goes wrong here.
            if (base == STATUS) return socket.interrupts() ? 4 : ~4u;
            // Data moves as 16 bits in the lower half of the first word, with its bytes swapped.
            if (offset == 2) return swap16(socket.read_data());
            // The upper three bytes are noise, so code must use the lowest byte only. Offset 28,
            // for example, is register 7.
            return 0xABCDEF00 | socket.read(unsigned(offset / 4));
        }
        void write(u64 offset, unsigned, u64 value) override {
            if (base == CONTROL) return socket.control(u8(value));
            if (offset == 2) return socket.write_data(swap16(u16(value)));
            socket.write(unsigned(offset / 4), u8(value));
        }
        WiredSocket& socket;
        const u64 base;
    };
    Window status{*this, STATUS, 4}, commands{*this, COMMAND_BLOCK, 32}, control_block{*this, CONTROL, 4};
};

class LocalAta : public FatTest {
  protected:
    static constexpr u32 SECTORS = 2048;
    static inline const Bytes content = pattern(SECTORS * SECTOR_BYTES, 1);

    LocalAta() { std::ofstream(image).write(reinterpret_cast<const char*>(content.data()), content.size()); }

    // Starts each body with a probed device and a fresh cache. If the probe fails, the assertion
    // leaves the lambda and the body doesn't run.
    void run_probed(Body body) {
        run([&] {
            socket = new WiredSocket;
            socket->insert(image);
            socket->on_sector = [this](u32 sector) {
                // Noted before the fault is chosen, so a sector that fails counts as touched too.
                touched.push_back(sector);
                return sector == bad_sector ? fault : AtaSocket::NONE;
            };
            ASSERT_EQ(ata_probe(&dev, identity), 0);
            cache_init();
            body();
        });
    }
    static Bytes original(u32 sector, u32 count = 1) {
        return {&content[sector * SECTOR_BYTES], &content[(sector + count) * SECTOR_BYTES]};
    }
    // keep_old is passed on to the cache: blocks read with it are the first to make room until
    // they are used again.
    Bytes read(u32 sector, u32 count = 1, bool keep_old = false) {  // none: it failed
        Bytes bytes(count * SECTOR_BYTES);
        return cache_read(&dev, sector, bytes.data(), count, keep_old) == 0 ? bytes : Bytes();
    }
    int write(u32 sector, const Bytes& bytes) {
        return cache_write(&dev, sector, bytes.data(), u32(bytes.size() / SECTOR_BYTES));
    }
    // The question is itself a read: it loads a block that was missing and makes the block the one
    // used last. Tests therefore ask for the blocks that should be there before those that should
    // be gone.
    bool was_cached(u32 sector) {
        touched.clear();
        read(sector);
        return touched.empty();
    }

    WiredSocket* socket;
    ata_device dev;
    u8 identity[SECTOR_BYTES];
    std::vector<u32> touched;
    u32 bad_sector = ~0u;
    AtaSocket::Fault fault = AtaSocket::NONE;
};

TEST_F(LocalAta, CopiesAVolumeFromOneCardToAnother) {
    const Files files = {{"a.bin", pattern(100'000, 2)}, {"folder/b.bin", pattern(777, 3)}};
    const std::string copy = folder + "/copy.img";
    // The patterned image of the constructor becomes the target card, and a new volume takes its
    // place as the source.
    std::filesystem::rename(image, copy);
    make_volume("", 300);
    put(files);
    std::ifstream stream(image);
    const Bytes volume(std::istreambuf_iterator<char>(stream), {});
    run_probed([&] {
        Bytes whole(volume.size());
        ASSERT_EQ(ata_read(&dev, 0, whole.data(), dev.num_sec), 0);  // more than one command holds
        EXPECT_TRUE(whole == volume);
        // Now through the cache, which must give the same bytes and is left full of blocks of the
        // first card.
        EXPECT_TRUE(read(0, dev.num_sec) == volume);
        socket->insert(copy);
        ASSERT_EQ(ata_reset(&dev), 0);
        EXPECT_EQ(write(0, whole), 0);
    });
    // From here on the checks look at the target card.
    image = copy;
    check_volume();
    EXPECT_TRUE(get() == files);
}

TEST_F(LocalAta, TellsWhatCardItIsOrThatThereIsNone) {
    run_probed([&] {
        // 2048 sectors at 16 * 63 = 1008 a cylinder make 2 full cylinders.
        EXPECT_EQ(std::tuple(dev.sec_size, dev.num_sec, dev.cylinders, dev.heads, dev.sectors),
                  std::tuple(512u, SECTORS, 2, 16, 63));
        for (const std::string& line :
             {std::string("drive identification:\r\n  general configuration: 0x848a\r"),
              std::string("  serial:        0000000000001\r"),
              "  model: " + std::string(23, ' ') + "CompactFlash card\r", std::string("  lbasize: 2048\r"),
              std::string("  udmamode: 0x1f\r")})
            EXPECT_TRUE(printed(line)) << line << lines();
        // The serial number starts at word 10 of the identify data, which is byte 20.
        EXPECT_STREQ(reinterpret_cast<char*>(identity + 20), "0000000000001");

        socket->pull();
        clear_console();
        EXPECT_EQ(ata_probe(&dev, identity), TIMEOUT);
        EXPECT_EQ(lines(), "ata_reset: failed, error -1, busy not set\nata_probe: reset failed error -1\n");
        // With this the commands fail without a word.
        verbosity = -1;
        clear_console();
        EXPECT_TRUE(read(0).empty());
        EXPECT_FALSE(printed("ata"));
    });
}

TEST_F(LocalAta, ForgetsTheBlockThatWasUsedLongestAgo) {
    run_probed([&] {
        // Reads 0, 128 up to 1920, then 1, 129 and so on up to 1923: 64 blocks, which fill the
        // cache.
        for (u32 i = 0; i < 64; ++i) read(i % 16 * 128 + i / 16);  // long chains of equal hashes
        EXPECT_TRUE(was_cached(0));
        // The write counts as a use. As 0 and 128 have now both been used again, 256 is the
        // oldest.
        EXPECT_EQ(write(128, original(128)), 0);
        read(100);  // in place of 256
        for (const u32 kept : {0, 128, 384, 100}) EXPECT_TRUE(was_cached(kept)) << kept;
        EXPECT_FALSE(was_cached(256));
        for (u32 i = 0; i < 64; ++i) EXPECT_EQ(read(i % 16 * 128 + i / 16), original(i % 16 * 128 + i / 16));
    });
}

TEST_F(LocalAta, BlocksThatAreReadOnceMakeRoomFirst) {
    run_probed([&] {
        // These 60 blocks and the four from 100 to 103 fill the cache, so the three new ones below
        // must push out three.
        read(0, 60);
        read(100, 3, true);
        write(102, original(102));  // which is a second use
        read(103, 1, true);
        read(200, 3);  // in place of 100, 101 and 103
        for (u32 kept = 0; kept < 60; ++kept) EXPECT_TRUE(was_cached(kept)) << kept;
        EXPECT_TRUE(was_cached(102));
        for (const u32 gone : {100, 101, 103}) EXPECT_FALSE(was_cached(gone)) << gone;
    });
}

TEST_F(LocalAta, WritesThroughAndCounts) {
    run_probed([&] {
        clear_console();
        cache_statistics();
        report_insl_timing();
        EXPECT_TRUE(
            printed("read: 0 ns/sector (0 ticks, 0 counts)\r\n0 cache reads, 0 physical reads, 0 writes"));
        EXPECT_TRUE(printed("insl: 0 ns/word"));

        read(5);
        const Bytes two = pattern(2 * SECTOR_BYTES, 7);
        // Sector 5 is in the cache and must be renewed there; 4 is not, and the write doesn't
        // bring it in, as the next read shows.
        EXPECT_EQ(write(4, two), 0);
        touched.clear();
        EXPECT_EQ(read(4, 2), two);
        EXPECT_EQ(touched, std::vector{4u});
        cache_statistics();
        const u64 ticks = read_timing.ticks;  // of 10 ns
        // Two sectors were read from the card, so a tick of 10 ns makes 5 ns for each. The three
        // cache reads are sector 5 and then 4 and 5; the write of two sectors counts once.
        EXPECT_TRUE(printed("read: " + std::to_string(ticks * 5) + " ns/sector (" + std::to_string(ticks) +
                            " ticks, 2 counts)\r\n3 cache reads, 2 physical reads, 1 writes"));
    });
}

TEST_F(LocalAta, ReturnsWhatWentWrongAndKeepsNoSuchBlock) {
    const struct {
        AtaSocket::Fault fault;
        int result;
    } cases[] = {
        {AtaSocket::BAD_SECTOR, 0x5140}, {AtaSocket::HANGS, TIMEOUT}, {AtaSocket::LOST_INTERRUPT, TIMEOUT}};
    run_probed([&] {
        u32 first = 0;
        for (const auto& c : cases) {
            SCOPED_TRACE(c.fault);
            first += 10;
            fault = c.fault;
            // The pattern differs from the card's content, so old, new and failed data can be told
            // apart.
            Bytes two = pattern(2 * SECTOR_BYTES, first), into = two;
            bad_sector = first + 1;
            EXPECT_EQ(cache_read(&dev, first, into.data(), 2, false), c.result);
            // With the fault gone, the original content must come from the card; a block kept from
            // the failed read would show here.
            bad_sector = ~0u;
            EXPECT_EQ(read(first, 2), original(first, 2));

            bad_sector = first + 1;  // the last of the write; the one before it reaches the card
            EXPECT_EQ(write(first, two), c.result);
            bad_sector = ~0u;
            // Goes past the cache to learn what the card really holds after half a write. The
            // cache must then give the same, neither the old blocks nor the ones that failed.
            EXPECT_EQ(ata_read(&dev, first, into.data(), 2), 0);
            EXPECT_NE(into, original(first, 2));
            EXPECT_EQ(read(first, 2), into);
        }
        EXPECT_TRUE(read(SECTORS).empty());
        EXPECT_NE(write(SECTORS, original(0)), 0);
        EXPECT_EQ(read(SECTORS - 2), original(SECTORS - 2));

        socket->control(0x04);  // held in reset, it is busy and takes no command
        clear_console();
        EXPECT_EQ(write(0, original(0)), TIMEOUT);
        EXPECT_EQ(lines(), "ata_command_lba: failed, wait bsy\nata_write: error -1 writing data\n");
    });
}

}  // namespace
}  // namespace mv::local_ata

/*
 * Drives the ATA channel code against a simulated CompactFlash socket whose card is an image file.
 * A test inserts a card, waits until the device is reported present and then moves sectors with
 * ioxpt_execute through one shared buffer, comparing them with the pattern the image was made
 * from. Faults come from a hook that the socket asks at each sector and that stays in place until
 * it is replaced. The AtaTransfer tests run twice, once with a card that can do DMA and once with
 * one that can't.
 */
#include <filesystem>
#include <fstream>

#include "fs/ata/commands.h"
#include "fs/ata/sii0680.h"
#include "lib/util/bytes.h"
#include "tests/support/storage/compact_flash_test.h"
#include "tests/support/threads.h"
#include "zyk/clock.h"

namespace mv {
namespace {

using board::AtaSocket;

// The helpers and the buffer are static, so lambdas without captures can use them inside the
// simulated run.
class AtaChannel : public CompactFlashTest {
  protected:
    static constexpr u32 SECTORS = 600;
    // Shared by all tests and never changed; the constructor writes the image anew from it, so
    // what one test writes to its card doesn't reach the next.
    static inline const Bytes content = pattern(SECTORS * 512, 1);
    // A transfer from `place` on meets the end of a 64 KB region inside a sector.
    alignas(0x10000) static inline u8 memory[0x40000];
    // The region ends 100 * 512 + 32 bytes after this address, so the sector with index 100 has 32
    // bytes before the border and 480 behind it. Up to 100 sectors stay within the region; 256
    // sectors cross two such borders and still fit into the memory.
    static inline u8* const place = memory + 0x10000 - 100 * 512 - 32;

    AtaChannel() {
        std::ofstream(image).write(reinterpret_cast<const char*>(content.data()), content.size());
    }
    // Clears the target first, so that data left by an earlier read can't pass for this one's.
    static io_result read(u32 sector, u32 count) {
        memset(place, 0, count * 512);
        return ioxpt_execute(0, IO_READ, sector, count, place, count * 512);
    }
    // Sends whatever the buffer holds, mostly what the last read left there. That is how the tests
    // copy sectors.
    static io_result write(u32 sector, u32 count) {
        return ioxpt_execute(0, IO_WRITE, sector, count, place, count * 512);
    }
    // Compares the buffer with the original pattern, not with the card: after sectors 3 and up
    // were copied to 300, a read of 300 must satisfy has(3, count).
    static bool has(u32 sector, u32 count) { return !memcmp(place, &content[sector * 512], count * 512); }
    // Polls every 100 ms and asks once more at the end, so a change during the last sleep still
    // counts.
    static bool wait_for_device(bool there, u32 limit_s = 15) {
        for (u32 i = 0; i < limit_s * 10 && ata_device_present(0) != there; ++i) sleep_ms(100);
        return ata_device_present(0) == there;
    }
    // The next transfers fail like this, one after the other, at the second sector they move.
    static void fail(std::vector<AtaSocket::Fault> faults) {
        // The first sector seen fixes the place: with read(10, 20) the fault strikes at 11. A
        // second attempt from 10 meets the next fault there, and when all are used up the sectors
        // pass. As first is never reset, fail must be called again for a transfer that starts
        // elsewhere.
        socket().on_sector = [faults, first = ~0u, next = size_t(0)](u32 sector) mutable {
            if (next == faults.size()) return AtaSocket::NONE;
            if (first == ~0u) first = sector;
            return sector == first + 1 ? faults[next++] : AtaSocket::NONE;
        };
    }
};

TEST_F(AtaChannel, BringsTheCardUpInItsFastestMode) {
    struct {
        bool dma;
        const char* modes;
        u32 registers[5];  // of the controller: task file, PIO, DMA and Ultra DMA timings, modes
    } const cards[] = {
        {true, ", DMA mode 2, UltraDMA mode 4", {0x10C1, 0x10C110C1, 0x10C110C1, 0x40034003, 0x33}},
        {false, "", {0x10C1, 0x10C110C1, 0, 0, 0x11}},
    };
    socket().insert(image, false);
    run_attached([&] {
        PCI::tag_t tag;
        ASSERT_EQ(pci_find_device(&tag, 0x0680, 0x1095, 0), 0);
        // 0x24 is the configuration offset of the sixth base address register.
        const u32 chip = pci_map_bar(tag, 0x24);
        // PCI registers are little-endian; the swap gives the values as the table has them.
        auto reg = [chip](u32 offset) { return swap32(io_read32(chip + offset)); };
        for (const bool dma : {false, true}) {
            // The table has the DMA card first, so dma = false picks index 1.
            const auto& card = cards[!dma];
            socket().insert(image, dma);
            clear_console();
            ASSERT_TRUE(wait_for_device(true));
            EXPECT_TRUE(printed("ata0: using PIO mode 4" + std::string(card.modes) + "\r")) << lines();
            // A cylinder would have 16 * 63 = 1008 sectors, so 600 sectors make none.
            EXPECT_TRUE(printed("ata0: 600 sectors of 512 bytes, c/h/s is 0/16/63\r")) << lines();
            EXPECT_EQ(reg(0xE0) >> 16, card.registers[0]);
            EXPECT_EQ(reg(0xE4), card.registers[1]);
            EXPECT_EQ(reg(0xE8), card.registers[2]);
            EXPECT_EQ(reg(0xEC), card.registers[3]);
            EXPECT_EQ(reg(0xF4), card.registers[4]);
            socket().pull();
            ASSERT_TRUE(wait_for_device(false));
        }
    });
}

TEST_F(AtaChannel, TellsTheCapacityAtOnce) {
    socket().insert(image);
    run_attached([] {
        ASSERT_TRUE(wait_for_device(true));
        u8 answer[20] = {};
        // A caller with room for four words gets just these; the second call fills in the fifth.
        for (const u32 room : {16u, 20u})
            EXPECT_EQ(ioxpt_execute(0, IO_READ_CAPACITY, 0, 0, answer, room).actual, room);
        // The first word is the number of the last sector, 599, and not the count.
        const u32 expected[] = {SECTORS - 1, 512, 0, 16, 63};
        for (u32 i = 0; i < 5; ++i) EXPECT_EQ(load_be32(answer + 4 * i), expected[i]);
        EXPECT_EQ(ioxpt_execute(0, 0x12, 0, 0, answer, 20).request, IOXPT_UNKNOWN_COMMAND);
    });
}

TEST_F(AtaChannel, ReadsTheTextsOfTheCard) {
    socket().insert(image);
    run_attached([] {
        ASSERT_TRUE(wait_for_device(true));
        ata_identity id;
        // Unit 0 of the transfers is the card at channel 1 of the controller.
        ASSERT_EQ(ata_identify(sii0680_channel(1), &id), 0u);
        EXPECT_STREQ(id.serial, "0000000000001");
        EXPECT_STREQ(id.firmware, "1.0");
        EXPECT_STREQ(id.model, "CompactFlash card");
    });
}

TEST_F(AtaChannel, AnInterruptAtTheLastMomentLeavesNoSignalBehind) {
    run([] {
        static u32 expected;
        static ata_softc ch;
        static constexpr ata_controller_ops ops = {
            .intr_mask =
                [](ata_softc* ch) {  // which is called as soon as the time is up
                    // Clearing the flag as it is read allows one signal for each wait.
                    if (std::exchange(*ch->irq_expected, 0)) procure_signal_one(&ch->irq_event);
                },
            .intr_unmask = [](ata_softc*) {},
            .set_timing = nullptr,
            .card_present = nullptr,
            .device_enable = nullptr,
            .bus_reset = nullptr,
        };
        ch.ops = &ops;
        ch.irq_expected = &expected;
        procure_object_init(&ch.irq_event, 0);
        clear_console();
        ata_wait_intr(&ch, 100);
        EXPECT_EQ(ch.irq_event.count, 0);
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(AtaChannel, DumpsAFailedTransfer) {
    run_attached([] {
        clear_console();
        // Gives each byte its own offset as value, so the dump shows whether it starts at the
        // right place.
        for (u32 i = 0; i < 512; ++i) place[i] = u8(i);
        sii0680_dma_error_dump(sii0680_channel(1), place, 1);
        EXPECT_TRUE(
            lines().starts_with("SiI0680 DMA error:\n"
                                "  PCI status is: 00000007\n"
                                "memory space at 0x80000000, 30 bytes\n"
                                "00: 00000000 00000000 00000000 00000000"
                                " 00000000 00000000 00000000 00000000\n"
                                "20: 00000000 00000000 00000000 00000000\n"
                                "0000: 00 01 02 03 04 05 06 07 08 09 0a 0b 0c 0d 0e 0f\n"
                                "0010: 10 11"))
            << lines();
    });
}

// The parameter tells whether the inserted card can do DMA, which decides the way the sectors are
// moved.
class AtaTransfer : public AtaChannel, public testing::WithParamInterface<bool> {};
INSTANTIATE_TEST_SUITE_P(, AtaTransfer, testing::Bool(),
                         [](const auto& info) { return info.param ? "ByDma" : "WordByWord"; });

TEST_P(AtaTransfer, MovesSectors) {
    socket().insert(image, GetParam());
    run_attached([&] {
        ASSERT_TRUE(wait_for_device(true));
        clear_console();
        // 100 sectors end 32 bytes before the 64 KB border, 256 go across it.
        for (const u32 count : {1u, 100u, 256u}) {
            const io_result result = read(3, count);
            EXPECT_EQ(result.command, 0);
            EXPECT_EQ(result.actual, count);
            EXPECT_TRUE(has(3, count)) << count;
        }
        // The buffer still holds sectors 3 to 258 from the last read; they go to 300 to 555 and
        // are looked for there below.
        EXPECT_EQ(write(300, 256).command, 0);
        EXPECT_EQ(read(299, 257).command == 0, GetParam());  // more than 256 by DMA only
        EXPECT_EQ(read(300, 256).command, 0);
        EXPECT_TRUE(has(3, 256));
        EXPECT_NE(read(SECTORS - 1, 2).command, 0);
        EXPECT_NE(read(0, 0).command, 0);
        EXPECT_NE(write(0, 257).command, 0);
        // After all the refused requests the last sector can still be read.
        EXPECT_EQ(read(SECTORS - 1, 1).command, 0);
        EXPECT_EQ(lines(), GetParam() ? "ata0: HDMA0: ide interrupt (05)\n" : "");  // the one beyond the end
    });
}

TEST_P(AtaTransfer, ReachesAllOfALargeCard) {
    // Without its upper bits this would be sector 0x10. So sectors 100 to 108 are written here,
    // and 0x10 must still have its own content afterwards.
    constexpr u32 FAR = 0x3000010;  // the lowest 24 bits are those of another sector
    // The size is about 25.8 GB, so the product needs 64 bits.
    std::filesystem::resize_file(image, u64(FAR + 100) * 512);
    socket().insert(image, GetParam());
    run_attached([&] {
        ASSERT_TRUE(wait_for_device(true));
        EXPECT_EQ(read(100, 9).command, 0);
        EXPECT_EQ(write(FAR, 9).command, 0);
        EXPECT_EQ(read(0x10, 9).command, 0);
        EXPECT_TRUE(has(0x10, 9));
        EXPECT_EQ(read(FAR, 9).command, 0);
        EXPECT_TRUE(has(100, 9));
    });
}

TEST_P(AtaTransfer, GoesOnAfterAFault) {
    // Tells for each fault whether the transfer that meets it succeeds all the same. The one after
    // it must succeed in any case.
    struct {
        AtaSocket::Fault fault;
        bool read, written;
    } const cases[] = {
        {AtaSocket::BAD_SECTOR, false, false},
        {AtaSocket::LOST_INTERRUPT, true, true},
        {AtaSocket::HANGS, false, GetParam()},  // by DMA a write is tried again
    };
    socket().insert(image, GetParam());
    run_attached([&] {
        ASSERT_TRUE(wait_for_device(true));
        for (const auto& c : cases) {
            fail({c.fault});
            EXPECT_EQ(read(10, 20).command == 0, c.read) << c.fault;
            EXPECT_EQ(read(10, 20).command, 0) << c.fault;
            EXPECT_TRUE(has(10, 20));
            // The fault of the first call is used up by the reads. The buffer holds sectors 10 to
            // 29 again by now, so the writes leave the card's content as it was for the next case.
            fail({c.fault});
            EXPECT_EQ(write(10, 20).command == 0, c.written) << c.fault;
            EXPECT_EQ(write(10, 20).command, 0) << c.fault;
        }
        EXPECT_EQ(ata_device_present(0), 1);
    });
}

TEST_P(AtaTransfer, NeverGoesOnToAnotherCard) {
    const std::string other = image + "-other";
    std::filesystem::copy_file(image, other);
    socket().insert(image, GetParam());
    run_attached([&] {
        ASSERT_TRUE(wait_for_device(true));
        fail({AtaSocket::PULLED});
        static board::Event swap([&] { socket().insert(other, GetParam()); });
        swap.in(board::TICKS_PER_S / 2);  // the write still waits for its end
        // Zeros would be seen on the other card: it is a copy of the first, and its sectors 10 to
        // 29 are compared with the pattern at the end.
        memset(place, 0, 20 * 512);
        EXPECT_NE(write(10, 20).command, 0);
        // The new card may be in the socket already, but until the loss of the old one has been
        // handled, requests find no device.
        EXPECT_EQ(write(10, 20).request, IOXPT_NO_DEVICE);
        ASSERT_TRUE(wait_for_device(true));
        EXPECT_EQ(read(10, 20).command, 0);
        EXPECT_TRUE(has(10, 20));
    });
}

TEST_F(AtaChannel, WritesWordByWordWhenDmaKeepsHanging) {
    socket().insert(image);
    run_attached([&] {
        ASSERT_TRUE(wait_for_device(true));
        EXPECT_EQ(read(100, 9).command, 0);
        // Each DMA attempt uses up one fault at sector 201. A write word by word doesn't survive a
        // hang, so all five must be spent before it starts.
        fail(std::vector(5, AtaSocket::HANGS));
        EXPECT_EQ(write(200, 9).command, 0);
        EXPECT_TRUE(printed("retry 4 of write sector 200 count 9\r"));
        EXPECT_TRUE(printed("try PIO write sector 200 count 9\r"));
        EXPECT_EQ(read(200, 9).command, 0);
        EXPECT_TRUE(has(100, 9));
    });
}

TEST_F(AtaChannel, NoticesThatTheCardIsPulled) {
    run_attached([&] {
        EXPECT_EQ(read(0, 1).request, IOXPT_NO_DEVICE);
        // The loss must be noticed both by an idle channel and by one that is waiting for a
        // transfer.
        for (const bool in_a_transfer : {false, true}) {
            socket().insert(image);
            ASSERT_TRUE(wait_for_device(true));
            fail({AtaSocket::PULLED});
            if (in_a_transfer)
                EXPECT_NE(write(0, 100).command, 0);
            else
                socket().pull();
            EXPECT_TRUE(wait_for_device(false, 2));  // before anybody can insert another one
            EXPECT_TRUE(printed("channel_main: ata0: device detached\r"));
            EXPECT_EQ(read(0, 1).request, IOXPT_NO_DEVICE);
            clear_console();
        }
    });
}

TEST_F(AtaChannel, ServesManyAtOnce) {
    socket().insert(image);
    run_attached([&] {
        ASSERT_TRUE(wait_for_device(true));
        static u8 sectors[8][512];
        u32 done = 0;
        for (u32 i = 0; i < 8; ++i)
            start_thread("reader", 10, [i, &done] {
                // Reader i takes sectors i, i + 8, i + 16 and so on, 75 each, so together they
                // read all 600 once, each into its own buffer.
                for (u32 sector = i; sector < SECTORS; sector += 8) {
                    EXPECT_EQ(ioxpt_execute(0, IO_READ, sector, 1, sectors[i], 512).command, 0);
                    EXPECT_EQ(memcmp(sectors[i], &content[sector * 512], 512), 0);
                }
                // Counted after the last sector only, so 8 means that every reader got to its end
                // within the second.
                ++done;
            });
        sleep_s(1);
        EXPECT_EQ(done, 8u);
    });
}

}  // namespace
}  // namespace mv

/*
 * Checks the flash driver on simulated chips, from single blocks up to the bf_ descriptors that
 * read, write and erase across them. The chips are fitted before run starts the card, and
 * flash_init comes first in a body because the driver learns size, blocks and buffer from the
 * chips. Hooks on the chips' steps make a chosen step fail or cut the power in the middle of a
 * write. The last test needs no card and looks up names in a boot environment of its own.
 */
#include "fs/flash/flash.h"

#include <cstring>
#include <numeric>
#include <vector>

#include "board/chips/flash.h"
#include "board/door.h"
#include "bsp/boot_env.h"
#include "tests/support/storage/power.h"
#include "zyk/kernel.h"
#include "zyk/timebase.h"

namespace mv {

constexpr u32 BASE = 0xF0000000;
// The window handed to flash_init is 256 MB, more than the chips fill; flash_size has to report
// what the chips hold.
constexpr u32 WHOLE = 0x10000000;

// The values wrap after 255, so they repeat every 256 bytes: with first = 1, index 254 holds 255
// and index 255 holds 0.
static std::vector<u8> numbered(u32 n, u8 first = 1) {
    std::vector<u8> bytes(n);
    std::iota(bytes.begin(), bytes.end(), first);
    return bytes;
}

// ---- Each kind of chips

struct Pair {
    const char* name;
    board::FlashChips chips;
    // Each start is also the end of the block before it, so the last number serves only as an end.
    std::vector<u32> blocks;  // starts of the erase blocks around the settings
};
[[maybe_unused]] static void PrintTo(const Pair& pair, std::ostream* out) { *out << pair.name; }
static board::FlashChips swapped(board::FlashChips chips) {
    chips.swapped = true;
    return chips;
}
// These chips have blocks of 0x10000 up to 0x40000 and of 0x40000 from there on; the c3 ones have
// 0x4000 up to 0x20000 and then 0x20000. Both lists cross the point where the size changes.
static const std::vector<u32> p30_blocks = {0x10000, 0x20000, 0x30000, 0x40000, 0x80000};
static const std::vector<u32> c3_blocks = {0x1C000, 0x20000, 0x40000, 0x60000};
static const Pair pairs[] = {
    {"p30", board::P30_128M, p30_blocks},
    {"p30_small", board::P30_16M, p30_blocks},
    {"p30_swapped", swapped(board::P30_16M), p30_blocks},
    {"p30_other_buffer", {0x89, 0x881B, 0x02000000, 0x10000, 0x40000, 0x40000, 512}, p30_blocks},
    {"c3", board::C3_16M, c3_blocks},
    {"c3_swapped", swapped(board::C3_16M), c3_blocks},
    {"c3_partitioned", {0xB0, 0x00B3, 0x01000000, 0x4000, 0x20000, 0x20000}, c3_blocks},
};

class FlashChipsTest : public CardTest, public testing::WithParamInterface<Pair> {
  protected:
    FlashChipsTest() { board::flash_fit(GetParam().chips); }
};
INSTANTIATE_TEST_SUITE_P(, FlashChipsTest, testing::ValuesIn(pairs),
                         [](const auto& i) { return i.param.name; });

TEST_P(FlashChipsTest, ProgramsAnyRangeAndErasesWholeBlocks) {
    run([] {
        flash_init(BASE, WHOLE);
        EXPECT_EQ(flash_size(), GetParam().chips.bytes);
        EXPECT_EQ(flash_region_start(0x50000), 0u);
        EXPECT_EQ(flash_region_size(0x50000), flash_size());
        const auto& blocks = GetParam().blocks;
        for (size_t i = 0; i + 1 < blocks.size(); ++i) {
            EXPECT_EQ(flash_block_start(blocks[i + 1] - 1), blocks[i]);
            EXPECT_EQ(flash_block_size(blocks[i]), blocks[i + 1] - blocks[i]);
            EXPECT_EQ(flash_block_locked(blocks[i] + 100), 1);
        }

        // This is 0x30000 or 0x40000 depending on the chips. Either lies above the boot area,
        // which cannot be unlocked, and either block holds the 0x2000 bytes compared below.
        const u32 block = blocks[2];
        const auto data = numbered(700);
        EXPECT_LT(flash_program(block, data.data(), 4), 0) << "the block is locked";
        EXPECT_EQ(flash_unlock_block(block), 0);
        EXPECT_EQ(flash_block_locked(block), 0);
        const u8* flash = flash_map(0, 0);
        std::vector<u8> expected(0x2000, 0xFF);
        // The ranges do not overlap, so each can simply be copied into the expected bytes. They
        // begin and end at odd places: the third takes bytes 127 and 128, the fourth runs from
        // 1021 to 1720.
        for (const auto& [offset, n] :
             {std::pair{2u, 3u}, {5u, 1u}, {127u, 2u}, {1021u, 700u}, {4096u, 512u}}) {
            EXPECT_EQ(flash_program(block + offset, data.data(), n), 0);
            std::copy_n(data.begin(), n, expected.begin() + offset);
        }
        // Programming can only clear bits, so a second value is combined with the first: 0x7F &
        // 0xF7 = 0x77.
        EXPECT_EQ(flash_program_byte(block, 0x7F), 0);
        EXPECT_EQ(flash_program_byte(block, 0xF7), 0);
        expected[0] = 0x77;
        EXPECT_TRUE(!std::memcmp(flash + block, expected.data(), expected.size()));
        EXPECT_EQ(io_read8(BASE + block + 3), expected[3]) << "the chips show the array again";

        EXPECT_EQ(flash_erase_block(block), 0);
        EXPECT_EQ(flash[block + 2], 0xFF);
        EXPECT_EQ(flash_lock_block(block), 0);
        EXPECT_EQ(flash_block_locked(block), 1);
        // Unlocking works only from boot_end on. With boot_end at 0x10000, the blocks at 0 and
        // 0xFFFC stay locked and the one at 0x10000 opens.
        const u32 boot_end = GetParam().chips.small_block == 0x4000 ? 0x10000 : 0x20000;
        for (const u32 at : {0u, boot_end - 4, boot_end}) {
            flash_unlock_block(at);
            EXPECT_EQ(flash_block_locked(at), at < boot_end) << "the boot area is locked down";
        }
    });
}

class FlashTest : public PowerTest {};

TEST_F(FlashTest, PartitionedChipsBecomeOnePartition) {
    board::flash_fit({0xB0, 0x00B3, 0x01000000, 0x4000, 0x20000, 0x20000});
    run([] {
        io_write32(BASE, 0x90909090);
        EXPECT_EQ(io_read32(BASE + 0x18), 0x07000700u);
        flash_init(BASE, WHOLE);
        // flash_init leaves the chips showing their array, so the same write is needed again
        // before the register can be read.
        io_write32(BASE, 0x90909090);
        EXPECT_EQ(io_read32(BASE + 0x18), 0u);
    });
}

TEST_F(FlashTest, AnswersNothingWithoutChips) {
    // Sizes and blocks are those of an ordinary pair, so the device number is what makes the
    // driver turn these chips down.
    board::flash_fit({.maker = 0x89,
                      .device = 0x1234,
                      .bytes = 0x1000000,
                      .small_block = 0x10000,
                      .small_end = 0x40000,
                      .block = 0x40000});
    run([] {
        EXPECT_EQ(flash_size(), 0u);
        flash_init(BASE, WHOLE);
        EXPECT_EQ(flash_size(), 0u);
        // Without chips this still returns 0, so the result alone does not prove that a byte was
        // written.
        EXPECT_EQ(flash_program_byte(0, 0), 0);
        EXPECT_EQ(flash_map(0, 1), nullptr);
        EXPECT_EQ(flash_block_locked(0), -1);
        clear_console();
        flash_init(BASE, WHOLE);
        EXPECT_EQ(lines(), "");
    });
}

TEST_F(FlashTest, SaysWhatItFound) {
    run([] { flash_init(BASE, WHOLE); });
    EXPECT_TRUE(lines().ends_with("flash_init\nintel_p3x_attach: flash init done\n")) << lines();
}

TEST_F(FlashTest, SaysWhenTheChipsDoNotTellTheirBuffer) {
    board::FlashChips chips = board::P30_16M;
    chips.buffer = 0;
    board::flash_fit(chips);
    run([] { flash_init(BASE, WHOLE); });
    EXPECT_TRUE(lines().ends_with("CFI data not available\nintel_p3x_attach: flash init done\n")) << lines();
}

TEST_F(FlashTest, FailedStepsAreReportedAndTheBlockIsLockedAgain) {
    using namespace board;
    // The hook captures nothing and reaches these two only because they are static.
    static u32 errors = 0;
    static int steps = 0;
    // Only the second step after steps is set to 0 gets the error; those before and after it
    // succeed.
    flash_on_step([](FlashStep, uint32_t) { return ++steps == 2 ? errors : 0; });
    run([] {
        flash_init(BASE, WHOLE);
        bf_init();
        const auto data = numbered(300);
        const int d = bf_open("");
        // One chip of the two is enough; a pair that never gets ready is given up.
        for (const u32 e : {0x00100000u, 0x00000010u, u32(FLASH_STUCK)}) {
            errors = e;
            steps = 0;
            bf_seek(d, 0x2FFF0);
            const u64 start = tb_now();
            // The write starts 16 bytes before the block at 0x30000. These 16 bytes are the first
            // step and succeed, the rest fails in the next block, so the result is 0x10 and the
            // position stops at 0x30000.
            EXPECT_EQ(bf_write(d, data.data(), 300), 0x10) << "what fits the first block is good";
            EXPECT_EQ(bf_tell(d), 0x30000);
            EXPECT_LT(tb_elapsed_ms(start), 100);
            // A stuck pair answers nothing more, so the checks below cannot follow; this error has
            // to stay last in the list.
            if (e == FLASH_STUCK) break;
            EXPECT_EQ(flash_block_locked(0x30000), 1);
            errors = FLASH_ERASE_FAILED;
            steps = 0;
            // The range holds two blocks of 0x10000. The first is erased and the second fails, so
            // only the first is counted.
            EXPECT_EQ(bf_erase_at(d, 0x20000, 0x20000), 0x10000);
        }
    });
}

// ---- Descriptors

class BffsTest : public FlashTest {
  protected:
    void run_ready(Body body) {
        run([&] {
            flash_init(BASE, WHOLE);
            bf_init();
            body();
        });
    }
};

TEST_F(BffsTest, HasFourDescriptorsWithPositions) {
    run_ready([] {
        for (int d = 0; d < MAX_BF_FILE; ++d) EXPECT_EQ(bf_open("any"), d);
        EXPECT_EQ(bf_open("any"), -1);
        EXPECT_EQ(bf_close(2), 0);
        // A descriptor just closed, one below the range and one past its end are all refused.
        for (const int d : {2, -1, MAX_BF_FILE}) {
            EXPECT_EQ(bf_close(d), -1);
            EXPECT_EQ(bf_seek(d, 0), -1);
            EXPECT_EQ(bf_read(d, nullptr, 1), -1);
        }
        EXPECT_EQ(bf_size(2), -1);
        EXPECT_EQ(bf_size(1), int(flash_size()));
        // A freed descriptor is handed out again, and its position starts at 0.
        EXPECT_EQ(bf_open("any"), 2);

        const auto data = numbered(200);
        bf_seek(1, 0x3FFC0);  // the last bytes of a block
        // 64 bytes fit before the block ends at 0x40000 and the other 136 go into the next, which
        // has to be unlocked as well.
        EXPECT_EQ(bf_write(1, data.data(), 200), 200);
        EXPECT_EQ(bf_tell(1), 0x3FFC0 + 200);
        EXPECT_EQ(bf_tell(2), 0);
        u8 back[200];
        bf_seek(2, 0x3FFC0);
        EXPECT_EQ(bf_read(2, back, 200), 200);
        EXPECT_TRUE(!std::memcmp(back, data.data(), 200));

        bf_seek(2, flash_size() - 5);
        EXPECT_EQ(bf_read(2, back, 200), 5);
        EXPECT_EQ(bf_read(2, back, 200), 0);
        // 0xFFFFFFF0 + 200 wraps to 0xB8 in 32 bits, so the position itself must be checked
        // against the size, not just the end of the range.
        bf_seek(2, 0xFFFFFFF0);
        EXPECT_EQ(bf_read(2, back, 200), 0);
    });
}

TEST_F(BffsTest, ErasesOnlyBlocksThatBeginInTheRange) {
    run_ready([] {
        const int d = bf_open("");
        const u8 mark = 0x55;
        // The marks sit at the start of a small block, on the first and last byte of the large
        // block behind it, and at the start of the block after that.
        const u32 marks[] = {0x30000, 0x40000, 0x7FFFF, 0x80000};
        for (const u32 at : marks) EXPECT_EQ(bf_write_at(d, &mark, 1, at), 1);
        auto left = [&] {
            std::string found;
            for (const u32 at : marks) found += *flash_map(at, 1) == mark ? 'x' : '-';
            return found;
        };
        bf_seek(d, 0x50000);
        // No block begins between 0x50000 and 0x5FFFF, so nothing is erased. The whole length is
        // still returned, and the position stays where it was.
        EXPECT_EQ(bf_erase(d, 0x10000), 0x10000);
        EXPECT_EQ(left(), "xxxx");
        EXPECT_EQ(bf_tell(d), 0x50000);
        bf_seek(d, 0x30001);
        // bf_blank moves the position along: 0x30001 + 0xFFFF = 0x40000, so the second call meets
        // the mark there.
        EXPECT_EQ(bf_blank(d, 0xFFFF), 1);
        EXPECT_EQ(bf_blank(d, 1), 0);
        // The length comes before the offset. The range from 0x30001 to 0x40000 contains one block
        // start, 0x40000, and that whole block goes, including its mark at 0x7FFFF.
        EXPECT_EQ(bf_erase_at(d, 0x10000, 0x30001), 0x10000);
        EXPECT_EQ(left(), "x--x");
    });
}

TEST_F(BffsTest, UpdateErasesABlockWhenItComesToItsStart) {
    run_ready([] {
        const auto old = numbered(0x50000), data = numbered(0x20000, 77);
        ASSERT_EQ(bf_write_at(0, old.data(), 0x50000, 0x40000), 0x50000);
        // The update runs from 0x70000 to 0x8FFFF. Its first half lies inside the block that began
        // at 0x40000, which is not erased, so bits are only cleared: old 1 & new 77 = 1. At
        // 0x80000 a block begins and is erased, so the second half arrives unchanged.
        EXPECT_EQ(bf_update(0, data.data(), 0x20000, 0x70000, 0x40000), 0x20000);
        const u8* flash = flash_map(0, 0);
        EXPECT_EQ(flash[0x6FFFF], old[0x2FFFF]);
        EXPECT_EQ(flash[0x70000], u8(old[0x30000] & data[0])) << "this block is written as it is";
        EXPECT_TRUE(!std::memcmp(flash + 0x80000, data.data() + 0x10000, 0x10000));
        EXPECT_EQ(flash[0x90000], 0xFF);
    });
}

// ---- The power goes

TEST_F(FlashTest, KeepsWhatWasWrittenBeforeThePowerWasCut) {
    const auto data = numbered(256 * 3);
    const auto end = start([&] {
        static int steps = 0;
        board::flash_on_step([](board::FlashStep, uint32_t) -> uint32_t {
            // The card ends within the fourth step, before its bytes are stored. The three steps
            // before it wrote 128 bytes each, so 384 bytes remain and the next one is still 0xFF.
            if (++steps == 4) board::card_end(board::End::RESET);
            return 0;
        });
        flash_init(BASE, WHOLE);
        flash_unlock_block(0x400000);
        flash_program(0x400000, data.data(), 256 * 3);
        ADD_FAILURE() << "there was no power";
    });
    EXPECT_EQ(end, board::End::RESET);
    start([&] {
        flash_init(BASE, WHOLE);
        const u8* flash = flash_map(0x400000, 0);
        EXPECT_TRUE(!std::memcmp(flash, data.data(), 3 * 128));
        EXPECT_EQ(flash[3 * 128], 0xFF);
        // The unlocking does not outlast the reset.
        EXPECT_EQ(flash_block_locked(0x400000), 1);
    });
}

TEST(BootEnvironment, FindsWholeNames) {
    // BRDBLD stands first, so a search that compared only the beginning would stop there. Of the
    // two entries for BRD the first one wins.
    char entries[][16] = {"BRDBLD=12", "BRD=card", "EMPTY=", "BRD=second"};
    char* table[] = {entries[0], entries[1], entries[2], entries[3], nullptr};
    boot_envp = table;
    EXPECT_STREQ(boot_getenv("BRD"), "card");
    EXPECT_STREQ(boot_getenv("EMPTY"), "");
    EXPECT_EQ(boot_getenv("BR"), nullptr);
    // Three bytes hold two characters and the terminator, so the copy is cut to "ca".
    char text[3];
    EXPECT_STREQ(boot_getenv_copy("BRD", text, sizeof text), "ca");
    EXPECT_EQ(boot_getenv_copy("SN", text, sizeof text), nullptr);
    // Besides checking a missing table, this keeps the global from pointing at the local array
    // after the test.
    boot_envp = nullptr;
    EXPECT_EQ(boot_getenv("BRD"), nullptr);
}

}  // namespace mv

/*
 * Exercises the processor's data accesses: page table marks, block translations, the data
 * breakpoint and alignment. The io calls go through translation, while plain pointers reach memory
 * directly and serve to prepare or check it. Accesses that must fail end in a panic, whose printed
 * registers tell the cause and the address.
 */
#include "tests/support/card_test.h"
#include "zyk/memory/mm.h"
#include "zyk/memory/pmem.h"

namespace mv {

constexpr u32 REFERENCED = 0x100, CHANGED = 0x80;

// Who searches the page table: the processor, or the firmware for it.
class TranslationTest : public CardTest, public testing::WithParamInterface<u32> {
  protected:
    // Pages here have equal virtual and physical addresses, so an entry is known by its physical
    // page. The page number, mixed with the segment's number, picks a group of 8 entries of 8
    // bytes: hash 0x10 lies 0x400 into the table. A page without an entry gives 0.
    static u32 marks_of(u32 page) {
        const u32 hash = (page >> 12 & 0xFFFF) ^ (segment_read(page >> 28) & 0xFFFF);
        const u32* entry = to_pointer<u32>((spr_read(SPR_SDR1) & 0xFFFF0000) + hash * 64);
        for (int i = 0; i < 8; ++i, entry += 2)
            if (entry[0] && (entry[1] & 0xFFFFF000) == page) return entry[1] & (REFERENCED | CHANGED);
        return 0;
    }
};

TEST_P(TranslationTest, AccessesAreMarkedAndReadOnlyPagesAreKept) {
    static const u32 constant = 5;
    expect_panic("dsi", [] {
        spr_write(SPR_HID0, spr_read(SPR_HID0) | GetParam());
        const u32 page = pmem_alloc_page();
        *to_pointer<u32>(page) = 42;
        EXPECT_EQ(io_read32(page), 42u);
        // The store of 42 through the pointer left no mark; only the load did.
        EXPECT_EQ(marks_of(page), REFERENCED);
        io_write32(page, 43);
        EXPECT_EQ(marks_of(page), REFERENCED | CHANGED);
        EXPECT_EQ(*to_pointer<u32>(page), 43u);

        EXPECT_EQ(io_read32(to_address(&constant)), 5u);
        io_write32(to_address(&constant), 6);
    });
    char registers[40];
    // A forbidden store gives 0a000000; the forbidden load in the block test lacks the 02000000
    // that tells a store.
    std::snprintf(registers, sizeof registers, " DSISR=0a000000 DAR=%08x\r", to_address(&constant));
    EXPECT_TRUE(printed(registers)) << console();
}

INSTANTIATE_TEST_SUITE_P(, TranslationTest, testing::Values(0, HID0_STEN),
                         [](const auto& info) { return info.param ? "ByTheFirmware" : "ByTheProcessor"; });

TEST_F(CardTest, BlockTranslationsComeBeforePages) {
    constexpr u32 WINDOW = 0xD0012344, HIDDEN = 0x10000000;
    expect_panic("dsi", [] {
        io_write32(WINDOW, 0x01020304);
        // The window keeps the lowest byte last, unlike ordinary memory here, where the breakpoint
        // test finds the highest byte at offset 7.
        EXPECT_EQ(to_pointer<u8>(WINDOW)[3], 4);
        io_write32(0xE0001010, 77);
        // The lower half goes first, because the upper one makes the block valid. Then 0xC0001010
        // leads to 0xE0001010, where the 77 is.
        spr_write(SPR_DBAT0U + 1, 0xE0000001);  // a read-only block that leads elsewhere
        spr_write(SPR_DBAT0U, 0xC0000003);
        EXPECT_EQ(io_read32(0xC0001010), 77u);
        spr_write(575, HIDDEN | 0x10);  // nobody may touch this one
        spr_write(574, HIDDEN | 3);
        // The block is 0x20000 bytes long, so this is the first address after it and still
        // readable; the last word inside it panics.
        EXPECT_EQ(io_read32(HIDDEN + 0x20000), 0u);
        io_read32(HIDDEN + 0x1FFFC);
    });
    EXPECT_TRUE(printed(" DSISR=08000000 DAR=1001fffc\r")) << console();
}

using BreakpointTest = CardTest;

TEST_F(BreakpointTest, SeesLoadsOfItsDoublewordAndEndsWithOneThatCannotBeLogged) {
    run([] {
        // The alignment keeps the low three bits of the address free for the breakpoint's flags.
        alignas(8) static u64 watched[2];
        watched[0] = 0x1122334455667788;
        const u32 address = to_address(watched), loads = 1, translated = 4;
        spr_write(SPR_DABR, address | loads | translated);
        EXPECT_EQ(io_read8(address + 7), 0x11u);
        EXPECT_EQ(io_read16(address + 2), 0x5566u);
        EXPECT_EQ(io_read32(address + 4), 0x11223344u);
        EXPECT_TRUE(printed("lbz %r3,"));
        EXPECT_TRUE(printed("lhz %r3,"));
        EXPECT_TRUE(printed("lwz %r3,"));

        clear_console();
        // The next doubleword isn't watched, and stores aren't either, so these three leave the
        // console empty.
        io_read32(address + 8);
        io_write32(address + 8, 1);
        io_write32(address + 4, 2);
        EXPECT_EQ(console(), "");
        // The load still gives its value, with the 2 just stored in the upper half, but the
        // breakpoint is off afterwards.
        EXPECT_EQ(io_read64(address), 0x0000000255667788u);
        EXPECT_TRUE(printed("DABR DSISR=00400000 "));
        EXPECT_EQ(spr_read(SPR_DABR), 0u);
    });
}

TEST_F(BreakpointTest, AMisalignedDoublewordPanics) {
    expect_panic("alignment", [] { io_read64(0xE0003004 + 2); });
    EXPECT_TRUE(printed(" DAR=e0003006\r"));
}

}  // namespace mv

/*
 * Tests the allocator of physical pages on a small memory of known size. with_pages() initializes
 * it during boot, so that nothing else takes pages and addresses can be predicted. Single pages
 * come from the top of the free memory and blocks from the lowest place that fits. The tests free
 * in different orders and then ask for everything at once, which works only if the ranges have
 * merged.
 */
#include "zyk/memory/pmem.h"

#include <set>
#include <vector>

#include "board/door.h"
#include "tests/support/card_test.h"

namespace mv {

class PageMemory : public CardTest {
  protected:
    static constexpr u32 FIRST = 0x20002000;  // after the allocator's own page and the caller's reserve

    // Runs a body with so many free pages and nothing else in the machine.
    void with_pages(u32 pages, Body body) {
        const board::End end = end_of_boot([=] {
            // The 100 bytes reserved for the caller cost a whole page, 0x20001000, just below
            // FIRST.
            EXPECT_EQ(pmem_init(0, FIRST + pages * PAGE_BYTES, 100), FIRST - PAGE_BYTES);
            EXPECT_EQ(pmem_available(), pages * PAGE_BYTES);
            body();
        });
        EXPECT_EQ(end, board::End::FINISHED) << console();
    }
    // One block of the full size can be had only if the free pages form a single range. The block
    // is given back, so the check can be repeated.
    static void expect_one_range(u32 pages) {
        EXPECT_EQ(pmem_available(), pages * PAGE_BYTES);
        EXPECT_EQ(pmem_alloc(pages * PAGE_BYTES, PAGE_BYTES), FIRST);
        EXPECT_EQ(pmem_available(), 0u);
        pmem_free(FIRST, pages * PAGE_BYTES);
    }
};

TEST_F(PageMemory, HandsOutSinglePagesFromTheTopAndMergesThemAgain) {
    with_pages(10, [] {
        // Frees the two pages in both orders, as a page has to merge with a neighbour above it as
        // well as below.
        for (const bool upper_first : {true, false}) {
            const u32 upper = pmem_alloc_page(), lower = pmem_alloc_page();
            EXPECT_EQ(upper, FIRST + 9 * PAGE_BYTES);
            EXPECT_EQ(lower, upper - PAGE_BYTES);
            pmem_free_page(upper_first ? upper : lower);
            pmem_free_page(upper_first ? lower : upper);
            expect_one_range(10);
        }
    });
    EXPECT_TRUE(printed("available memory = 40960 bytes\r"));
}

TEST_F(PageMemory, PlacesBlocksAtTheLowestFit) {
    // The third block must start at a multiple of 0x40000, so 0x20042000 to 0x2007FFFF stays free
    // for later ones. There, 0x1001 bytes take two pages from 0x20051000, the first page boundary
    // after low. That leaves 0xE000 bytes from 0x20043000, which the last block fills exactly.
    struct {
        u32 size, align, low, high, place;
    } const blocks[] = {
        {0x20000, 4096, 0, 0xFFFFFFFF, 0x20002000},
        {0x20000, 4096, 0, 0xFFFFFFFF, 0x20022000},
        {0x3000, 0x40000, 0, 0xFFFFFFFF, 0x20080000},        // leaves a gap of its alignment
        {100, 32, 0, 0xFFFFFFFF, 0x20042000},                // a whole page
        {0x1001, 4096, 0x20050123, 0xFFFFFFFF, 0x20051000},  // splits the gap
        {0x2000, 4096, 0x2007E000, 0x2007FFFF, 0x2007E000},  // ends it
        {0x3E000, 4096, 0, 0xFFFFFFFF, 0x20083000},          // larger than what the gap has left
        {0xE000, 4096, 0x20010000, 0x20050FFF, 0x20043000},  // fills up to the split
    };
    with_pages(0x100, [&] {
        for (const auto& b : blocks) EXPECT_EQ(pmem_alloc_range(b.size, b.align, b.low, b.high), b.place);
        // Takes the sizes as they were asked for: 100 bytes free the whole page again.
        for (const auto& b : blocks) pmem_free(b.place, b.size);
        expect_one_range(0x100);
    });
}

TEST_F(PageMemory, KeepsCountOfMoreRangesThanItsFirstPageHasRecordsFor) {
    with_pages(300, [] {
        std::vector<u32> pages;
        while (const u32 page = pmem_alloc_page()) pages.push_back(page);
        EXPECT_EQ(pages.size(), 300u);
        // Every second page makes 150 ranges that don't touch each other, so none can merge and
        // each needs a record.
        for (size_t i = 0; i < 300; i += 2) pmem_free_page(pages[i]);
        EXPECT_EQ(pmem_available(), 149 * PAGE_BYTES);  // one holds further records
        for (size_t i = 1; i < 300; i += 2) pmem_free_page(pages[i]);
        std::set<u32> again;
        while (const u32 page = pmem_alloc_page()) again.insert(page);
        // The page taken for records isn't returned, even after the ranges have merged.
        EXPECT_EQ(again.size(), 299u);
    });
    EXPECT_TRUE(printed("pmem_alloc_page: out of memory"));
}

TEST_F(PageMemory, PanicsWhenNoRangeFits) {
    // All free memory lies above this range. Unlike pmem_alloc_page, which returns 0 when nothing
    // is left, this call panics.
    expect_panic("pmem", [] { pmem_alloc_range(PAGE_BYTES, PAGE_BYTES, 0, 0x1FFFFFFF); });
    EXPECT_TRUE(printed("pmem_alloc: out of memory"));
}

}  // namespace mv

/*
 * Tests address translation by touching memory and then searching the hashed page table for what
 * the touch left there. io_read32 and io_write32 go through translation and can fault a page in,
 * whereas plain C++ accesses through to_pointer leave the table alone. Mappings come from vm_map
 * and its relatives or from direct_map, and table entries are made from them on demand, so
 * removing an entry doesn't end its mapping. The fixture puts a block of registers above 4 GB as a
 * target for windows.
 */
#include "zyk/memory/mm.h"

#include <vector>

#include "board/processor/bus.h"
#include "tests/support/card_test.h"
#include "zyk/memory/pmem.h"

namespace mv {

class MemoryMap : public CardTest {
  protected:
    // Registers beyond the first 4 GB.
    static constexpr u64 FAR = 0x1'00001000;
    // The block spans four pages from 0x1'00001000, which the tests map as high word 1, low word
    // 0x1000.
    MemoryMap() { board::bus_attach(_far, FAR, sizeof _bytes); }

    // The upper half of SDR1 holds the physical address of the table.
    static pte* table() { return to_pointer<pte>(spr_read(SPR_SDR1) & 0xFFFF0000); }
    // The page table's valid entries for a physical page.
    static std::vector<pte*> entries_of(u64 physical) {
        // Packs a 36-bit physical address the way an entry's second word does: bit 32 goes to bit
        // 2, bits 33 to 35 to bits 9 to 11. FAR, 0x1'00001000, becomes 0x1004.
        const u32 wanted = u32(physical) | u32(physical >> 32 & 1) << 2 | u32(physical >> 32 & 0xE) << 8;
        std::vector<pte*> found;
        // 0x200000 entries are 0x40000 groups of 8, so this walks the whole table.
        for (pte* e = table(); e < table() + 0x200000; ++e)
            if (e->first & 0x80000000 && (e->second & 0xFFFFFE04) == wanted) found.push_back(e);
        return found;
    }

  private:
    uint8_t _bytes[0x4000] = {};
    board::PlainRegisters _far{_bytes, sizeof _bytes};
};

TEST_F(MemoryMap, FirstTouchEntersOnePage) {
    run([] {
        const u32 page = pmem_alloc_page();
        *to_pointer<u32>(page + 8) = 0x12345678;
        // The store above went past translation, so the table has nothing for the page yet.
        EXPECT_EQ(entries_of(page).size(), 0u);
        EXPECT_EQ(io_read32(page + 8), 0x12345678u);
        io_write32(page + 0xFFC, 1);
        ASSERT_EQ(entries_of(page).size(), 1u);
        // 0x7B keeps the protection and caching bits and leaves out bit 2, which belongs to the
        // address, and the used marks in 0x180.
        EXPECT_EQ(entries_of(page)[0]->second & 0x7B, MM_READ_WRITE);
        EXPECT_EQ(mm_top(), 0x80000000u);
    });
    EXPECT_TRUE(printed("total memory = 2147483648 bytes"));
}

TEST_F(MemoryMap, ProgramCodeCannotBeOverwritten) {
    expect_panic("dsi", [] { io_write32(to_address(reinterpret_cast<void*>(&mm_init)), 0); });
}

TEST_F(MemoryMap, WindowsReachPhysicalAddressesAboveFourGigabytes) {
    run([] {
        const u32 window = vm_map(1, 0x1234, 0x100, MM_IO);
        // The offset within the page survives the mapping: 0x1234 lies 0x234 into its page, and so
        // does the window.
        EXPECT_EQ(window, 0x80000234u);
        io_write32(window, 0xCAFE0001);
        ASSERT_EQ(entries_of(FAR).size(), 1u);
        // A second window on the same registers starts at the next free page, 0x80001000, and
        // reads what was written through the first.
        const u32 second = vm_map_io(1, 0x1234, 4);
        EXPECT_EQ(second, 0x80001234u);
        EXPECT_EQ(io_read32(second), 0xCAFE0001u);
    });
}

TEST_F(MemoryMap, WindowsNeverTakeTheLastPageOfASegment) {
    run([] {
        // A segment has 0x10000000 bytes. This request takes all but its last page, so the next
        // one, though a single page, has to move on to 0x90000000.
        EXPECT_EQ(vm_map_mem(0, 0, 0x0FFFF000), 0x80000000u);
        EXPECT_EQ(vm_map_mem(0, 0, 0x1000), 0x90000000u);
        // A full segment can't be had, as its last page stays free; the failure value is
        // 0xFFFFFFFF.
        EXPECT_EQ(vm_map_mem(0, 0, 0x10000000), 0xFFFFFFFFu);
        // Offset plus size exceeds 32 bits: 0x800 + 0xFFFFFFFF would wrap to 0x7FF and pass for a
        // small request.
        EXPECT_EQ(vm_map_mem(0, 0x800, 0xFFFFFFFF), 0xFFFFFFFFu);
    });
}

TEST_F(MemoryMap, DirectMapsDoNotOverlap) {
    expect_panic("direct map failed on a0002000 00001000 0000002a", [] {
        direct_map(0, 0xA0001000, 0x1800, MM_IO);  // up to 0xA0003000
        direct_map(0, 0xA0003000, 0x1000, MM_IO);
        // One byte rounds out to the page at 0xA0000000, which ends just where the first map
        // begins. Only the map after this one lies inside another.
        direct_map(0, 0xA0000800, 1, MM_IO);
        direct_map(0, 0xA0002000, 0x1000, MM_IO);
    });
}

TEST_F(MemoryMap, ProtectsOnePageOfAMapping) {
    expect_panic("dsi", [] {
        const u32 window = vm_map_io(1, 0x1000, 0x3000);
        for (u32 page = 0; page < 3; ++page) io_write32(window + page * PAGE_BYTES, page);
        // Protects the middle page alone, out of three that are already in the table.
        mm_protect(window + PAGE_BYTES, 1, MM_UNCACHED | MM_READ_ONLY);
        for (u32 page = 0; page < 3; ++page) {
            // With the entry gone, the read below enters the page again from the mapping, so the
            // new protection has to be recorded there and not just in the old entry.
            pte_remove_address(window + page * PAGE_BYTES);
            EXPECT_EQ(io_read32(window + page * PAGE_BYTES), page);
        }
        io_write32(window, 7);
        io_write32(window + 2 * PAGE_BYTES, 7);
        EXPECT_EQ(entries_of(FAR)[0]->second & 0x7B, MM_IO);
        EXPECT_EQ(entries_of(FAR + PAGE_BYTES)[0]->second & 0x7B, MM_UNCACHED | MM_READ_ONLY);
        io_write32(window + PAGE_BYTES, 7);
    });
    // The address shows that the panic came from the last write, to the middle page, and not from
    // one of the writes to its neighbours.
    EXPECT_TRUE(printed("DAR=80001000"));
}

TEST_F(MemoryMap, AccessWithoutAMappingPanics) {
    expect_panic("segmentation violation", [] { io_read32(0xC0001234); });
    EXPECT_TRUE(printed("page_fault at 0xc0001234\r"));
    EXPECT_TRUE(printed(": no mapping"));
}

TEST_F(MemoryMap, FaultInASegmentWithoutAnIdPanics) {
    exception_frame frame{};
    // Calls the fault handler directly, with an empty frame, during boot.
    end_of_boot([&] { page_fault(0xD0001234, &frame); });
    EXPECT_TRUE(printed(": not managed"));
    EXPECT_TRUE(printed("segmentation violation"));
}

// Fills both groups of a page with entries of other
// segments' ids: the page still gets in, at the cost of one.
TEST_F(MemoryMap, FullGroupsGiveUpAnEntryOfThePrimary) {
    run([] {
        const u32 page = pmem_alloc_page(), vsid = segment_read(page >> 28) & 0xFFFFFF;
        // The page's index in its segment, XORed with the segment's id, selects the primary group;
        // the secondary is its complement in 18 bits, hence the 0x3FFFF below.
        const u32 hash = (page >> 12 & 0xFFFF) ^ vsid;
        auto in_use = [](u32 group) {
            int count = 0;
            // The top bit of the first word marks a valid entry, so the shift yields 1 or 0.
            for (u32 i = 0; i < 8; ++i) count += table()[group * 8 + i].first >> 31;
            return count;
        };
        // Under the id other, the page index other ^ hash hashes to other ^ other ^ hash, which is
        // hash again. Each entry therefore lands in the same two groups, until all 16 places are
        // taken.
        for (u32 other = 0x100; in_use(hash) + in_use(hash ^ 0x3FFFF) < 16; ++other)
            pte_insert(other, (other ^ hash) << 12, 0x7'00000000 + other * PAGE_BYTES, MM_IO);
        *to_pointer<u32>(page) = 42;
        EXPECT_EQ(io_read32(page), 42u);
        ASSERT_EQ(entries_of(page).size(), 1u);
        EXPECT_EQ(u32(entries_of(page)[0] - table()) / 8, hash);
        // Still 16, so the new entry replaced an old one instead of finding room.
        EXPECT_EQ(in_use(hash) + in_use(hash ^ 0x3FFFF), 16);
    });
}

TEST_F(MemoryMap, EntriesCanBeRemovedInSeveralWays) {
    run([] {
        static std::vector<pte*> heard;
        // Registers a callback for segment 8, where the window will lie, that collects each entry
        // removed from it.
        segment_install(
            8, [](void* list, pte* e) { static_cast<std::vector<pte*>*>(list)->push_back(e); }, &heard);
        const u32 window = vm_map_io(1, 0x1000, 0x1000);
        const u32 segment = segment_read(8);
        // By segment and page index with the physical page, by effective address, and by physical
        // address alone.
        const std::function<void()> ways[] = {
            [=] { pte_remove(segment, 0, FAR); },
            [=] { pte_remove_address(window + 0x10); },
            [=] { pte_remove_physical(FAR); },
        };
        for (const auto& remove : ways) {
            io_read32(window);
            const auto entries = entries_of(FAR);
            ASSERT_EQ(entries.size(), 1u);
            heard.clear();
            remove();
            // The callback has to be told exactly once, and of the very entry that was found
            // before.
            EXPECT_EQ(heard, entries);
            EXPECT_EQ(entries_of(FAR).size(), 0u);
        }
        io_read32(window);
        pte_remove(segment, 0, FAR + PAGE_BYTES);  // another physical page
        EXPECT_EQ(entries_of(FAR).size(), 1u);
    });
}

TEST_F(MemoryMap, UseOfAPageIsSeenAfterItsMarksWereCleared) {
    run([] {
        const u32 window = vm_map_io(1, 0x1000, 0x1000);
        io_write32(window, 1);
        pte* e = entries_of(FAR).at(0);
        EXPECT_EQ(e->second & 0x180, 0x180u);
        // Clearing has to leave the entry in its place, since e is used again, and the next write
        // has to set both marks anew.
        pte_clear_used(segment_read(8), 0);
        EXPECT_EQ(e->second & 0x180, 0u);
        io_write32(window, 1);
        EXPECT_EQ(e->second & 0x180, 0x180u);
    });
}

TEST_F(MemoryMap, MappingIsEnteredAfresh) {
    run([] {
        const u32 code = page_down(to_address(reinterpret_cast<void*>(&mm_init)));
        io_read32(code);
        EXPECT_EQ(entries_of(code).size(), 1u);
        mm_reenter(0x1000);  // no mapping starts there
        EXPECT_EQ(entries_of(code).size(), 1u);
        // The mapping that starts at 0 covers the code page, so its entry goes; the read that
        // follows brings it back.
        mm_reenter(0);
        EXPECT_EQ(entries_of(code).size(), 0u);
        io_read32(code);
        EXPECT_EQ(entries_of(code).size(), 1u);
    });
}

TEST_F(MemoryMap, DumpNamesEachEntry) {
    run([] {
        const u32 window = vm_map_io(1, 0x1000, 0x1000);
        io_write32(window, 1);
        const pte* e = entries_of(FAR).at(0);
        char line[80];
        // The place is printed as group and slot: index 26 would be 00003.2. R and C appear
        // because the write above marked the page as referenced and changed.
        ksnprintf(line, sizeof line, "\n%05x.%x %08x %08x V - RC-I - G 10\r", u32(e - table()) / 8,
                  u32(e - table()) % 8, e->first, e->second);
        page_table_dump();
        EXPECT_TRUE(printed(line)) << line << console();
    });
    EXPECT_TRUE(printed("page table:\r\n00000\r"));
}

}  // namespace mv

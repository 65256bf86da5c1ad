#include "zyk/memory/pmem.h"

#include "lib/util/number.h"
#include "zyk/critical.h"
#include "zyk/kprintf.h"
#include "zyk/memory/mman_pool.h"
#include "zyk/minlist.h"
#include "zyk/panic.h"

namespace mv {

static minlist<pmem_range> free_ranges;  // the highest comes first
static mman_pool descriptors;

// May take a page of its own from the free ranges: call it before looking at them.
pmem_range* pmem_range_alloc() {
    critical_section guard;
    return static_cast<pmem_range*>(mman_pool_alloc(&descriptors));
}

void pmem_range_free(pmem_range* r) {
    critical_section guard;
    mman_pool_free(&descriptors, r);
}

static void range_insert_below(pmem_range* above, pmem_range* r, u32 start, u32 end) {
    r->start = start;
    r->end = end;
    minlist_insert_after(above, r);
}

static void range_remove(pmem_range* r) {
    minlist_remove(r);
    pmem_range_free(r);
}

u32 pmem_init(u32 base, u32 size, u32 reserve) {
    const u32 descriptor_page = page_up(image_end());
    const u32 managed = descriptor_page + PAGE_BYTES;
    minlist_init(&free_ranges);
    mman_pool_init(&descriptors, sizeof(pmem_range), MMAN_NO_LOCK);
    mman_pool_add(&descriptors, to_pointer(descriptor_page), PAGE_BYTES);
    range_insert_below(&free_ranges.head, pmem_range_alloc(), managed + page_up(reserve), base + size);
    kprintf("available memory = %u bytes\n", pmem_available());
    return managed;
}

static u32 take_highest_page() {
    critical_section guard;
    pmem_range* r = free_ranges.head.next;
    if (r == &free_ranges.tail) return 0;
    const u32 page = r->end -= PAGE_BYTES;
    if (r->start == r->end) range_remove(r);
    return page;
}

u32 pmem_alloc_page() {
    const u32 page = take_highest_page();
    if (!page) kprintf("pmem_alloc_page: out of memory\n");
    return page;
}

// Cuts [start, end) out of a free range; returns whether that took the spare descriptor.
static bool cut_out(pmem_range* r, u32 start, u32 end, pmem_range* spare) {
    const bool rest_below = r->start < start, rest_above = end < r->end;
    if (rest_below && rest_above) range_insert_below(r->prev, spare, end, r->end);
    if (rest_below)
        r->end = start;
    else if (rest_above)
        r->start = end;
    else
        range_remove(r);
    return rest_below && rest_above;
}

static u32 take_lowest_fit(u64 size, u64 align, u64 low, u64 high) {
    critical_section guard;
    pmem_range* spare = pmem_range_alloc();
    u32 found = 0;
    for (pmem_range* r = free_ranges.tail.prev; r != &free_ranges.head; r = r->prev) {
        const u64 start = round_up(max<u64>(r->start, low), align);
        const u64 end = page_up(start + size);
        if (end - 1 > high) break;
        if (end > r->end) continue;
        found = start;
        if (cut_out(r, start, end, spare)) return found;
        break;
    }
    pmem_range_free(spare);
    return found;
}

u32 pmem_alloc_range(u32 size, u32 align, u32 low, u32 high) {
    const u32 found = take_lowest_fit(size, max(align, PAGE_BYTES), low, high);
    if (!found) {
        kprintf("pmem_alloc: out of memory\n");
        panic("pmem");
    }
    return found;
}

u32 pmem_alloc(u32 size, u32 align) { return pmem_alloc_range(size, align, 0, 0xFFFFFFFF); }

u32 pmem_try_alloc(u32 size, u32 align) {
    return take_lowest_fit(size, max(align, PAGE_BYTES), 0, 0xFFFFFFFF);
}

void pmem_free(u32 addr, u32 size) {
    const u32 end = page_up(u64(addr) + size);
    if (end == addr) return;
    critical_section guard;
    pmem_range* spare = pmem_range_alloc();
    pmem_range* above = free_ranges.tail.prev;
    while (above != &free_ranges.head && above->end <= addr) above = above->prev;
    pmem_range* below = above->next;
    const bool joins_above = above != &free_ranges.head && above->start == end;
    const bool joins_below = below != &free_ranges.tail && below->end == addr;
    if (!joins_above && !joins_below) return range_insert_below(above, spare, addr, end);
    pmem_range_free(spare);
    if (!joins_below) {
        above->start = addr;
    } else if (!joins_above) {
        below->end = end;
    } else {
        below->end = above->end;
        range_remove(above);
    }
}

void pmem_free_page(u32 addr) { pmem_free(addr, PAGE_BYTES); }

u32 pmem_available() {
    critical_section guard;
    u32 sum = 0;
    for (const pmem_range* r = free_ranges.head.next; r != &free_ranges.tail; r = r->next)
        sum += r->end - r->start;
    return sum;
}

}  // namespace mv

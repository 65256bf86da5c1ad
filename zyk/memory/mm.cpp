/*
 * Keeps the mappings of each 256 MB segment in a list sorted by start, and enters pages into the
 * page table as they fault. direct_map and vm_map just link a record; the first access to a page
 * reaches page_fault, which finds the record and inserts one entry. Changing flags removes the
 * entries, so that the next access fetches new ones. Lists change in critical sections, but
 * records are allocated and freed outside them, since the pool may wait for its mutex.
 */
#include "zyk/memory/mm.h"

#include <assert.h>

#include "lib/util/number.h"
#include "zyk/critical.h"
#include "zyk/interrupts/exception.h"
#include "zyk/kprintf.h"
#include "zyk/memory/mman_pool.h"
#include "zyk/memory/pmem.h"
#include "zyk/minlist.h"

namespace mv {

constexpr u32 SEGMENT_BYTES = 0x10000000, SEGMENT_OFFSET = SEGMENT_BYTES - 1;
constexpr u32 SEGMENT_USER_KEY = 0x20000000;
constexpr u32 NO_ROOM = 0xFFFFFFFF;

struct mapping {
    mapping* prev;
    mapping* next;
    u32 start, end;  // offsets in the segment
    u64 physical;    // of start
    u32 flags;

    u64 physical_at(u32 offset) const { return physical + (offset - start); }
};

static struct segment {
    minlist<mapping> mappings;  // by their start; the sentinels lie at the segment's two ends
    u32 base;
    u32 value;  // of the segment register
} segments[16];
static mman_pool mapping_pool;
static u32 top_of_memory;

u32 mm_top() { return top_of_memory; }

// Records come uncleared from the pool: the caller has to set start and end before linking one.
static mapping* mapping_new(u32 pa_high, u32 pa_low, u32 flags) {
    auto* m = static_cast<mapping*>(mman_pool_alloc(&mapping_pool));
    m->physical = u64(pa_high) << 32 | page_down(pa_low);
    m->flags = flags;
    return m;
}

static bool link_in_place(segment& s, mapping* m) {
    critical_section guard;
    // The sentinels bound the segment, so an empty list and both ends need no cases of their own.
    // Neighbours may touch but not overlap.
    for (mapping* p = &s.mappings.head; p->next; p = p->next) {
        if (p->end > m->start || m->end > p->next->start) continue;
        minlist_insert_after(p, m);
        return true;
    }
    return false;
}

void direct_map(u32 pa_high, u32 va, u32 size, u32 flags) {
    mapping* m = mapping_new(pa_high, va, flags);
    // In 64 bits, so that a size near 4 GB can't wrap to a small end. A range that would cross
    // into the next segment ends in the panic below.
    const u64 end = page_up(u64(va & SEGMENT_OFFSET) + size);
    m->start = page_down(va & SEGMENT_OFFSET);
    m->end = end;
    if (end > SEGMENT_BYTES || !link_in_place(segments[va >> 28], m)) {
        mman_pool_free(&mapping_pool, m);
        panic("direct map failed on %08x %08x %08x", va, size, flags);
    }
}

// Links a mapping into the first gap that is larger than it; returns its address.
static u32 link_in_gap(mapping* m, u64 bytes) {
    critical_section guard;
    for (segment& s : segments) {
        for (mapping* p = &s.mappings.head; p->next; p = p->next) {
            // An exact fit is passed over, so at least one page stays free below the next mapping,
            // and a whole segment can't be had.
            if (p->next->start - p->end <= bytes) continue;
            m->start = p->end;
            m->end = p->end + bytes;
            minlist_insert_after(p, m);
            return s.base + m->start;
        }
    }
    return NO_ROOM;
}

u32 vm_map(u32 pa_high, u32 pa_low, u32 size, u32 flags) {
    // Whole pages are mapped: 0x1000 bytes from 0x1234 take 0x2000, and the address returned
    // points 0x234 into them.
    const u32 in_page = pa_low % PAGE_BYTES;
    mapping* m = mapping_new(pa_high, pa_low, flags);
    const u32 address = link_in_gap(m, page_up(u64(in_page) + size));
    if (address != NO_ROOM) return address + in_page;
    mman_pool_free(&mapping_pool, m);
    return NO_ROOM;
}

u32 vm_map_io(u32 pa_high, u32 pa_low, u32 size) { return vm_map(pa_high, pa_low, size, MM_IO); }
u32 vm_map_mem(u32 pa_high, u32 pa_low, u32 size) { return vm_map(pa_high, pa_low, size, MM_READ_WRITE); }

static mapping* mapping_at(segment& s, u32 offset) {
    for (mapping* m = s.mappings.head.next; m->next; m = m->next)
        if (m->start <= offset && offset < m->end) return m;
    return nullptr;
}

static void remove_entries(const segment& s, const mapping& m, u32 start, u32 end) {
    for (u32 page = start; page < end; page += PAGE_BYTES) pte_remove(s.value, page, m.physical_at(page));
}

// Cuts a mapping in two and returns the upper part, which takes the spare record.
static mapping* cut(mapping* m, u32 at, mapping*& spare) {
    mapping* upper = spare;
    spare = nullptr;
    *upper = {nullptr, nullptr, at, m->end, m->physical_at(at), m->flags};
    m->end = at;
    minlist_insert_after(m, upper);
    return upper;
}

void mm_protect(u32 va, u32 size, u32 flags) {
    // Taken before the critical section; a range inside one mapping needs two cuts at most.
    // Protecting 0x4000 to 0x6000 in a mapping from 0 to 0x100000 leaves three mappings, split at
    // these two offsets.
    mapping* spares[] = {mapping_new(0, 0, 0), mapping_new(0, 0, 0)};
    {
        critical_section guard;
        segment& s = segments[va >> 28];
        const u32 start = page_down(va & SEGMENT_OFFSET);
        const u64 end = start + page_up(size);
        // Without a mapping at the start nothing is changed or reported.
        if (mapping* m = mapping_at(s, start)) {
            assert(end <= m->end);
            remove_entries(s, *m, start, end);
            if (m->start < start) m = cut(m, start, spares[0]);
            if (end < m->end) cut(m, end, spares[1]);
            m->flags = flags;
        }
    }
    for (mapping* spare : spares)
        if (spare) mman_pool_free(&mapping_pool, spare);
}

void mm_reenter(u32 start) {
    critical_section guard;
    for (mapping* m = segments[0].mappings.head.next; m->next; m = m->next)
        if (m->start == start) remove_entries(segments[0], *m, m->start, m->end);
}

void segment_install(u32 n, pte_callback callback, void* argument) {
    critical_section guard;
    // Entries under the former VSID no longer match, so the pages fault in again under the new
    // one.
    segments[n].value = vsid_install(n, callback, argument) | SEGMENT_USER_KEY;
    segment_write(n, segments[n].value);
}

static void segments_init() {
    for (u32 n = 0; n < 16; ++n) {
        segment& s = segments[n];
        minlist_init(&s.mappings);
        s.mappings.head.start = s.mappings.head.end = 0;
        s.mappings.tail.start = s.mappings.tail.end = SEGMENT_BYTES;
        s.base = n * SEGMENT_BYTES;
        segment_install(n, nullptr, nullptr);
    }
}

static void map_memory(u32 start, u32 end, u32 flags) {
    for (u64 next; start < end; start = next) {
        // In 64 bits, since the last segment ends at 4 GB. A range from 0 to 0x18000000 is mapped
        // in two pieces, cut at 0x10000000.
        next = u64(start | SEGMENT_OFFSET) + 1;
        if (next > end) next = end;
        direct_map(0, start, next - start, flags);
    }
}

void mm_init(u32 base, u32 size, u32 page_memory_size) {
    kprintf("total memory = %u bytes\n", size);
    top_of_memory = size;
    for (u32 page = 0; page < 32; ++page) tlbie(page * PAGE_BYTES);
    for (u32 n = 0; n < 16; ++n) segment_write(n, 0);
    const u32 reserved = pmem_init(base, page_memory_size, PAGE_BYTES);

    // The processor wants at least 64 KB, aligned to the table's size; 512 MB of memory get 4 MB.
    const u32 table_bytes = max<u32>(size / 128, 0x10000);
    const u32 table = pmem_alloc(table_bytes, table_bytes);
    page_table_init(table, table_bytes);

    // Set up with its mutex and then told to do without it: a pool created with MMAN_NO_LOCK would
    // have none to use later.
    mman_pool_init(&mapping_pool, sizeof(mapping), 0);
    mapping_pool.flags |= MMAN_NO_LOCK;  // until translation is on
    mman_pool_add(&mapping_pool, to_pointer(reserved), PAGE_BYTES);

    segments_init();
    // Rounded down, because a page shared with writable data must stay writable.
    const u32 readonly_end = page_down(image_readonly_end());
    map_memory(0, readonly_end, MM_READ_ONLY);
    map_memory(readonly_end, size, MM_READ_WRITE);
    // Not by map_memory: the end of the upper range, 4 GB, doesn't fit its 32-bit parameter.
    direct_map(0, 0xE0000000, SEGMENT_BYTES, MM_IO);
    direct_map(0, 0xF0000000, SEGMENT_BYTES, MM_IO);
    cache_flush(to_pointer(table), table_bytes);
    mm_protect(table, table_bytes, MM_COHERENT | MM_READ_WRITE);

    msr_write(msr_read() & ~(MSR_IR | MSR_DR));
    // A valid BAT goes before the page table, so this one is cleared, while translation is off,
    // for the mappings to apply. Memory is mapped one to one, so the code runs on at the same
    // addresses.
    spr_write(SPR_DBAT0U + 2 * 3, 0);
    translation_on();
    mapping_pool.flags &= ~MMAN_NO_LOCK;
}

void page_fault_panic(u32 address, const exception_frame* frame, const char* why) {
    kprintf("page_fault: %p,%p,%p: %s\n", frame->srr0, frame->srr1, address, why);
    register_dump(frame);
    panic("segmentation violation");
}

void page_fault(u32 address, exception_frame* frame) {
    segment& s = segments[address >> 28];
    const u32 page = page_down(address & SEGMENT_OFFSET);
    // An installed segment's value contains SEGMENT_USER_KEY, so zero means that segments_init
    // hasn't reached it.
    const mapping* m = s.value ? mapping_at(s, page) : nullptr;
    if (m) return pte_insert(s.value, page, m->physical_at(page), m->flags);
    translation_on();
    if (!s.value) page_fault_panic(address, frame, "not managed");
    kprintf("page_fault at 0x%08x\n", address);
    page_fault_panic(address, frame, "no mapping");
}

}  // namespace mv
